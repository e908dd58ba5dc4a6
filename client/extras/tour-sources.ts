// Who mapped a ski tour, and how hard its sources call it. Pure.
import { t } from '../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../core/source-links.ts';

/** Bits of a tour's `s`: several sources may have the same tour. */
export const SRC = {
  osm: 1,
  swisstopo: 2,
  camptocamp: 4,
  alpenvereinaktiv: 8,
  avNet: 16,
  petzl: 32,
} as const;

const OSM_BASE = 'https://www.openstreetmap.org';
const C2C_BASE = 'https://www.camptocamp.org';
const AVA_BASE = 'https://www.alpenvereinaktiv.com';
const SKITOUR_BASE = 'https://skitour.fr';

/** As data files have it. What is missing or 0 is unknown. */
export interface TourSource {
  readonly s?: number;
  /** Its ids at three of the sources. */
  readonly c?: number | string;
  readonly av?: number | string;
  readonly skitour?: number | string;
  /** Such as "way/12". */
  readonly osm?: string;
  readonly sac_url?: string;
  readonly url?: string;
  /** From 1, easy, to 4; and in the source's own words. */
  readonly d?: number;
  readonly dl?: string;
  /** For whom swisstopo publishes it. */
  readonly sw?: number;
}

export interface SourceCredit {
  readonly text: string;
  /** The page of this very tour. */
  readonly href?: string;
}

const osmWords = () => t('© OpenStreetMap contributors, ODbL');

const isId = (id: unknown): boolean => /^[1-9]\d*$/.test(String(id));

const SW_PUBLISHERS = ['SAC', 'Petzl Foundation / Skitourenguru', 'DAV, ÖAV, AVS', 'topo.verlag'];

function swisstopoCredit({ sw = 0, sac_url, url }: TourSource): SourceCredit {
  const publisher = SW_PUBLISHERS[sw];
  return {
    text: publisher ? `© swisstopo (${publisher})` : '© swisstopo',
    href: [sac_url, url].find(isSpecificSourceUrl),
  };
}

/** In the order in which they are named. */
const CREDITS: readonly (readonly [bit: number, credit: (tour: TourSource) => SourceCredit])[] = [
  [
    SRC.osm,
    ({ osm = '' }) => ({
      text: `OpenSkiData / ${osmWords()}`,
      href: /^(node|way|relation)\/\d+$/.test(osm) ? `${OSM_BASE}/${osm}` : undefined,
    }),
  ],
  [SRC.swisstopo, swisstopoCredit],
  [
    SRC.alpenvereinaktiv,
    ({ av }) => ({
      text: '© Alpenverein / alpenvereinaktiv',
      href: isId(av) ? `${AVA_BASE}/de/tour/${av}/` : undefined,
    }),
  ],
  [SRC.avNet, () => ({ text: '© ÖAV, DAV, AVS (CC BY-ND 4.0)' })],
  [
    SRC.camptocamp,
    ({ c }) => ({
      text: 'Camptocamp, CC BY-SA 3.0',
      href: isId(c) ? `${C2C_BASE}/routes/${c}` : undefined,
    }),
  ],
  [
    SRC.petzl,
    ({ skitour }) => ({
      text: 'Petzl Foundation / Skitourenguru (CC BY-ND 4.0)',
      href: isId(skitour) ? `${SKITOUR_BASE}/topos/${skitour}` : undefined,
    }),
  ],
];

/** A tour of unknown origin comes from the open map. */
export function credits(tour: TourSource): SourceCredit[] {
  const bits = tour.s || SRC.osm;
  return CREDITS.filter(([bit]) => bits & bit).map(([, credit]) => credit(tour));
}

const OSM_KINDS: Readonly<Record<string, string>> = { n: 'node', w: 'way', r: 'relation' };

/** The open map's page of one thing: its number, after the first letter of its kind there. */
export function osmCredit(id = ''): SourceCredit {
  const [, kind = '', number] = /^([nwr])(\d+)$/.exec(id) ?? [];
  return {
    text: osmWords(),
    href: number && `${OSM_BASE}/${OSM_KINDS[kind]}/${number}`,
  };
}

const DIFFICULTIES = ['', 'easy', 'moderate', 'difficult', 'very difficult'];

/** The hardest tours of the last grade, by the scales of several countries. */
const EXTREME = /^(SS|AS|EX|ED|extreme)/;

/** English; empty for a tour that nobody graded. */
export const difficultyWord = ({ d = 0, dl = '' }: TourSource): string =>
  d === DIFFICULTIES.length - 1 && EXTREME.test(dl) ? 'extreme' : (DIFFICULTIES[d] ?? '');

/** The same word wherever the tour is told of, and after it the source's own: "difficult (ZS)". */
export function difficultyLabel(tour: TourSource): string {
  const { dl = '' } = tour;
  const word = difficultyWord(tour);
  if (!word || !dl || dl === word) return word ? t(word) : dl;
  return `${t(word)} (${dl})`;
}
