// What is said of a hut. Pure.
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { Services } from '../../core/services.ts';
import { isWebAddress } from '../../core/source-links.ts';
import { aboutHeight, type Fact, said } from '../cards/card-parts.ts';
import type { Link, SignCardView } from '../cards/sign-card.ts';
import { osmCredit, type SourceCredit } from '../tour-sources.ts';
import { CLASSES, hutFace } from './hut-class.ts';
import { isClosed, seasonText } from './hut-season.ts';
import type { HutRecord } from './hut-tile.ts';

/** Nobody can sleep in a restaurant. */
export const kindWords = ({ k, d }: Pick<HutRecord, 'k' | 'd'>): string =>
  t(d ? 'Restaurant' : CLASSES[k].label);

/** In the order in which they are named. */
const FACILITIES: Readonly<Record<string, string>> = {
  water: 'Water',
  stove: 'Stove or fireplace',
  blanket: 'Blankets or mattresses',
  toilet: 'Toilet',
  shower: 'Shower',
  power: 'Electricity',
  food: 'Food',
};

const RESERVATIONS: Readonly<Record<string, string>> = {
  yes: 'yes',
  req: 'required',
  rec: 'recommended',
  members: 'members only',
  no: 'not needed',
};

/**
 * An amount such as "12 €" is not in here, so `wordOf` shows it unchanged.
 */
const FEES: Readonly<Record<string, string>> = { yes: 'yes', no: 'free' };

const CLUBS: Readonly<Record<string, string>> = {
  NF: 'Naturfreunde',
  DAV: 'German Alpine Club (DAV)',
  OeAV: 'Austrian Alpine Club (OeAV)',
  AVS: 'Alpenverein Südtirol (AVS)',
  SAC: 'Swiss Alpine Club (SAC)',
  CAI: 'Italian Alpine Club (CAI)',
  FFCAM: 'French Alpine Club (FFCAM)',
  PZS: 'Alpine Association of Slovenia (PZS)',
  CAS: 'Swiss Alpine Club',
  CAB: 'Belgian Alpine Club',
  CAAF: 'Alpine club',
};

/** What the table lacks is said as it was mapped. */
const wordOf = (table: Readonly<Record<string, string>>, value: string) =>
  Object.hasOwn(table, value) ? t(table[value] as string) : value;

/**
 * The club's code follows the operator unless the operator's text already contains it: "Sektion
 * Stubai" with AVS gives "Sektion Stubai (AVS)", while "DAV Dresden" with DAV stays as it is. Only
 * a club without an operator is written out in full. With neither, the text is empty and the card
 * has no such row.
 */
function runBy({ o, cl }: HutRecord): string {
  if (!o) return cl ? wordOf(CLUBS, cl) : '';
  return cl && !o.includes(cl) ? `${o} (${cl})` : o;
}

/**
 * Nothing mapped gives an empty text, which differs from 0, a mapped "no". Beds count only once
 * `w` tells of a room: `wb` without `w` says nothing, and a room with no number of beds, or with
 * 0, is just "yes".
 */
function winterRoom({ w, wb }: HutRecord): string {
  if (w === undefined) return '';
  if (!w) return t('no');
  if (wb === 1) return t('1 bed');
  return wb ? t('{n} beds', { n: wb }) : t('yes');
}

/**
 * The kind decides before the facilities do: a staffed hut or a restaurant needs no mapped food.
 * Elsewhere, food that is not listed reads as none.
 */
function meals({ k, d, f = [] }: HutRecord): string {
  if (k === 's' || d) return t('cooked while the hut is staffed');
  return f.includes('food') ? t('Food') : t('none: bring your own');
}

/** The height on the map stands in for one that nobody mapped. */
function elevation({ e }: HutRecord, groundM: number): string {
  // Compared with undefined, so that a height of 0 is shown as mapped and not replaced by the
  // map's.
  if (e !== undefined) return `${number(Math.round(e))} m`;
  return aboutHeight(groundM);
}

const LEAST_DIGITS = 6;
/** What stands between two phones in one text. Words may follow the first: "(Winter)". */
const NEXT_PHONE = /\s*[;,]\s*|(?<=\d[^;,+]*)[\s/(]+(?=\+)/;
/** As in +43 (0) 5226: not dialled after a country's code, but for Italy's. */
const HOME_ZERO = /((?:\+|\b00)(?!39)\d{2,3})\s*\(0\)/;

/**
 * Splits first and cleans each part by itself, so the text shown keeps its words while the link
 * has only digits and plus signs. "Tel. +43 (0)5226 1234" links to tel:+4352261234, but "+39
 * (0)472 1234" keeps its nought: tel:+3904721234. A part that is too short, such as "1234", gives
 * no row.
 */
function phones(text: string): Fact<Link>[] {
  // A comma or semicolon parts phones anywhere. A blank, slash or bracket does so only right
  // before a plus and with a digit somewhere ahead of it, so "Tel. +43" stays whole.
  return text.split(NEXT_PHONE).flatMap((phone) => {
    // The bracketed nought has to go first: once the brackets are stripped, it looks like any
    // other digit.
    const digits = phone.replace(HOME_ZERO, '$1').replace(/[^\d+]/g, '');
    return digits.length < LEAST_DIGITS
      ? []
      : [[t('phone'), { text: phone, href: `tel:${digits}` }] as const];
  });
}

function contacts({ ph = '', em }: HutRecord): Fact<Link>[] {
  return [
    ...phones(ph),
    ...(em ? [[t('email'), { text: em, href: `mailto:${em}` }] as const] : []),
  ];
}

/**
 * Mapped addresses become buttons only if `isWebAddress` accepts them: "hut.example" without its
 * scheme does not. One address mapped for both purposes gives the booking button alone.
 */
function buttons({ bk, u }: HutRecord): Link[] {
  return [
    ...(isWebAddress(bk) ? [{ text: t('Book or check availability'), href: bk }] : []),
    ...(isWebAddress(u) && u !== bk ? [{ text: t('Hut website'), href: u }] : []),
  ];
}

/**
 * Apart from Wikipedia, which needs an article to link to, a source is named for either of two
 * reasons: the hut refers to it, or `src` has its letter. In the second case it may stand without
 * a link. A hut without `src` counts as "or", so both the open map and the list of shelters are
 * named.
 */
function credits(
  { wp = '', wd = '', id, rf = '', src = 'or' }: HutRecord,
  { encyclopedia, shelters }: Services,
): SourceCredit[] {
  // "de:Neue Hütte" becomes "de" and "Neue Hütte", and its address ends in /wiki/Neue_H%C3%BCtte:
  // blanks turn into underscores before the encoding, which would make %20 of them. A text of
  // another form leaves `lang` undefined, and so there is no article.
  const [, lang, title = ''] = /^([a-z]{2,3}):(.+)$/.exec(wp) ?? [];
  const article =
    lang && encyclopedia
      ? `${encyclopedia.articles.replace('{lang}', lang)}/wiki/${encodeURIComponent(title.replaceAll(' ', '_'))}`
      : undefined;
  // The pattern has to fit the whole value, since it goes into the address unencoded.
  const item = /^Q\d+$/.test(wd) && encyclopedia ? `${encyclopedia.items}/wiki/${wd}` : undefined;
  const point = /^\d+$/.test(rf) && shelters ? `${shelters.site}/point/${rf}/` : undefined;
  return [
    ...(article ? [{ text: 'Wikipedia', href: article }] : []),
    ...(item || src === 'w' ? [{ text: 'Wikidata, CC0', href: item }] : []),
    ...(id || src.includes('o') ? [osmCredit(id)] : []),
    ...(point || src.includes('r')
      ? [{ text: `${shelters?.name ?? t('List of shelters')}, CC BY-SA 2.0`, href: point }]
      : []),
  ];
}

/**
 * Shared by the card and `hutFacts`, so that both say the same. Empty where no season is mapped.
 */
const season = ({ oh = '' }: HutRecord, today: string): Fact => [
  t('season'),
  oh && seasonText(oh, today),
];

/** Whether one can stay there, for whoever reads of the hut elsewhere. `today` is YYYY-MM-DD. */
export const hutFacts = (hut: HutRecord, today: string): Fact<string | Link>[] => [
  ...said([season(hut, today), [t('winter room'), winterRoom(hut)]]),
  ...phones(hut.ph ?? ''),
];

/** `groundM`: the map's height there, NaN for unknown. `today` is YYYY-MM-DD. */
export function hutCard(
  hut: HutRecord,
  groundM: number,
  services: Services,
  today: string,
): SignCardView {
  const { k, n, b, w, r, fee, ac, ds, f = [] } = hut;
  const label = kindWords(hut);
  // A hut without a name has its kind as the title. The tags follow the order of `FACILITIES`, not
  // that of the record, and skip what the table lacks: food and water come out as Water, Food.
  return {
    heading: t('Hut'),
    title: n ?? label,
    // Somebody plans lunch there.
    subtitle: joined(
      isClosed(hut.oh ?? '', today) ? t('closed today') : label,
      w === 1 && t('winter room'),
    ),
    face: hutFace(k, w === 1),
    numbers: said([
      [t('elevation'), elevation(hut, groundM)],
      [t('beds'), b ? String(b) : ''],
      [t('winter room'), winterRoom(hut)],
    ]),
    rows: [
      ...said([
        [t('meals'), meals(hut)],
        season(hut, today),
        [t('reservation'), r ? wordOf(RESERVATIONS, r) : ''],
        [t('fee'), fee ? wordOf(FEES, fee) : ''],
        [t('run by'), runBy(hut)],
      ]),
      ...contacts(hut),
    ],
    tags: Object.keys(FACILITIES)
      .filter((id) => f.includes(id))
      .map((id) => wordOf(FACILITIES, id)),
    texts: [ac, ds].filter((text) => text !== undefined),
    buttons: buttons(hut),
    warning: [
      [
        t('Check before you go.'),
        t(
          'Beds, season, winter room and phone are as mapped by volunteers and clubs and can be out of date; a hut may be closed, full or key-only in winter.',
        ),
      ],
    ],
    credits: credits(hut, services),
  };
}
