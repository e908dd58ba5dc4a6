// A ski pass, and what it says of ski areas, lifts and runs. Most passes list ski areas. A list of lifts without
// pass scanners is a pass of its own kind: it answers lift by lift.
import { fmtDate } from '../../core/days/dates.ts';
import { isDay } from '../../core/days/vienna-clock.ts';
import { labelled, number, t } from '../../core/language/i18n.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import type { LineFeature } from '../lines/line-feature.ts';

/** Also the order in which passes are listed for an area. */
export const ACCESS = ['included', 'limited', 'discount', 'partial', 'not_included'] as const;

interface AreaEntry {
  readonly sids?: readonly string[];
  /** Names of the areas, for those whose id has changed. */
  readonly osm?: readonly string[];
  readonly access: string;
  /** Where it comes from. */
  readonly basis?: string;
  readonly days?: number;
  readonly price_eur?: number;
  readonly note?: string;
}

export interface LiftEntry {
  readonly name?: string;
  readonly area?: string;
  readonly k?: string;
  readonly reported_by?: string;
  readonly reported?: string;
  readonly note?: string;
}

/** As published. */
export interface PassFile {
  readonly id: string;
  readonly name: string;
  readonly short?: string;
  readonly season?: string;
  readonly url?: string;
  /** When somebody last compared the list with its source, YYYY-MM-DD. */
  readonly checked?: string;
  readonly default_access?: string;
  readonly kind?: string;
  readonly areas?: readonly AreaEntry[];
  readonly lifts?: readonly LiftEntry[];
}

/** A line as passes know it. */
type PassLine = Pick<LineFeature, 'type' | 'name' | 'sid' | 'area' | 'k'>;

export interface Pass
  extends Required<Pick<PassFile, 'id' | 'name' | 'short' | 'season' | 'url' | 'checked'>> {
  /** It lists single lifts, and no ski areas. */
  readonly perLift: boolean;
  readonly lifts: readonly LiftEntry[];
  /** What it says of a ski area; null for one without id and name. */
  status(sid: string, name: string): PassVerdict | null;
  /** Null for lifts that the list does not name. */
  liftEntry(line: PassLine): LiftEntry | null;
  /** Null where it cannot tell, as for lifts of no ski area. */
  featureStatus(line: PassLine): PassVerdict | null;
  /** A line's colour under a verdict, and what to multiply its width by. */
  draw(color: number, access: string): { readonly color: number; readonly wmul: number };
  /** What the list holds, for lists of lifts; else empty. */
  note(): string;
}

const OFFICIAL = 'official list';
const NOT_COVERED_WIDTH = 0.8;

export function createPass(file: PassFile): Pass {
  const { id, name, short = name, season = '', url = '', checked = '', areas = [] } = file;
  const { default_access: usualAccess = 'not_included', lifts = [] } = file;
  const perLift = file.kind === 'lifts' || file.lifts !== undefined;
  const bySid = new Map(areas.flatMap((area) => (area.sids ?? []).map((sid) => [sid, area])));
  const byName = new Map(
    areas.flatMap((area) => (area.osm ?? []).map((osm) => [normalizeSearchText(osm), area])),
  );
  const byKey = new Map(lifts.flatMap((lift) => (lift.k ? [[lift.k.toLowerCase(), lift]] : [])));
  const byLift = new Map(lifts.flatMap((lift) => (liftKey(lift) ? [[liftKey(lift), lift]] : [])));

  const source = checked
    ? t('Pass list: {pass}, checked {date}', { pass: titleOf(file), date: dateText(checked) })
    : undefined;
  const uncovered = (text: string): PassVerdict => ({ access: usualAccess, text, source });

  /** Thousands of lines lie in a few dozen areas. */
  const verdicts = new Map<string, PassVerdict>();

  function status(sid: string, area: string): PassVerdict | null {
    if (!sid && !area) return null;
    const key = `${sid}|${area}`;
    const verdict = verdicts.get(key) ?? verdictOn(sid, area);
    verdicts.set(key, verdict);
    return verdict;
  }

  function verdictOn(sid: string, area: string): PassVerdict {
    if (perLift) {
      return uncovered(t('Not a ski-area pass: only the listed lifts are drawn normally'));
    }
    const entry = bySid.get(sid) ?? byName.get(normalizeSearchText(area));
    if (!entry) return uncovered(t('Not part of the {pass}', { pass: short }));
    const { access, basis, note } = entry;
    const isConfirmed = !basis || basis === OFFICIAL;
    return {
      access,
      text: accessText(entry, short),
      note,
      caution: isConfirmed
        ? undefined
        : t('Not confirmed on the official list: check with the resort.'),
      source,
    };
  }

  /** Two lifts of an area may share a name, but no key: one that the list doesn't have is another lift. */
  function liftEntry({ type, k, name: lift, area }: PassLine): LiftEntry | null {
    if (!perLift || type !== 'lift') return null;
    if (k) return byKey.get(k.toLowerCase()) ?? null;
    return byLift.get(liftKey({ name: lift, area })) ?? byLift.get(liftKey({ name: lift })) ?? null;
  }

  return {
    id,
    name,
    short,
    season,
    url,
    checked,
    perLift,
    lifts,
    status,
    liftEntry,

    featureStatus(line) {
      if (!perLift) return status(line.sid, line.area);
      const entry = liftEntry(line);
      if (!entry) {
        return uncovered(
          line.type === 'lift'
            ? t('Not on the list of lifts without a scanner')
            : t('Not on the list: it lists lifts, not pistes'),
        );
      }
      return {
        access: 'included',
        text: t('No pass scanner reported at this lift'),
        note: reportText(entry),
        caution: t(
          'Reported by a volunteer, not checked with the lift operator: a lift can start scanning at any time.',
        ),
        source,
      };
    },

    draw: (color, access) => ({
      color: tint(color, access),
      wmul: access === 'not_included' ? NOT_COVERED_WIDTH : 1,
    }),

    note: () => (perLift ? listNote(lifts) : ''),
  };
}

/** With its season. */
export const titleOf = ({ name, season = '' }: Pick<PassFile, 'name' | 'season'>): string =>
  `${name} ${season}`.trim();

/** Empty for a lift without a name. */
function liftKey({ name, area }: LiftEntry): string {
  const lift = normalizeSearchText(name);
  return lift && area ? `${lift}|${normalizeSearchText(area)}` : lift;
}

function accessText({ access, days = 0, price_eur: price = 0 }: AreaEntry, pass: string): string {
  switch (access) {
    case 'included':
      return t('Included with the {pass}', { pass });
    case 'limited':
      return days === 1
        ? t('{pass}: 1 day per season', { pass })
        : t('{pass}: {n} days per season', { pass, n: number(days) });
    case 'discount':
      return t('{pass}: day pass for €{price}', {
        pass,
        price: number(price, { minimumFractionDigits: price % 1 ? 2 : 0 }),
      });
    case 'partial':
      return t('{pass}: part of this area only', { pass });
    default:
      return t('Not part of the {pass}', { pass });
  }
}

/** A day written YYYY-MM-DD, as people read it; another text stays. */
export const dateText = (text = ''): string =>
  isDay(text) ? fmtDate(text, { day: 'numeric', month: 'short', year: 'numeric' }) : text;

function reportText({ reported_by: name, reported, note }: LiftEntry): string {
  const date = dateText(reported);
  const who = name ? t('reported by {name}', { name }) : t('reported');
  const report = date ? `${who}, ${date}` : who;
  return note ? labelled(report, note) : report;
}

function listNote(lifts: readonly LiftEntry[]): string {
  if (!lifts.length) {
    return t(
      'No lifts have been reported yet: nothing on the map is known to be ridable without a pass, so every lift, every piste and every ski-area name is drawn grey.',
    );
  }
  const counted =
    lifts.length === 1
      ? t('1 lift reported without a scanner')
      : t('{n} lifts reported without a scanner', { n: number(lifts.length) });
  const [newest] = lifts
    .flatMap(({ reported = [] }) => reported)
    .sort()
    .reverse();
  const age = newest ? ` (${t('newest report {date}', { date: dateText(newest) })})` : '';
  const meaning = t(
    'A lift on the list is drawn normally; every other lift, every piste and every ski-area name is not included.',
  );
  return `${counted}${age}. ${meaning}`;
}

/** Towards grey, the less the pass covers. */
function tint(color: number, access: string): number {
  if (access === 'included') return color;
  const [keep, dim] = access === 'not_included' ? [0.1, 0.78] : [0.55, 1];
  const channels = [color >> 16, (color >> 8) & 255, color & 255];
  const [red, green, blue] = channels;
  const grey = 0.3 * red + 0.59 * green + 0.11 * blue;
  return channels.reduce(
    (tinted, part) => (tinted << 8) | Math.round((grey + (part - grey) * keep) * dim),
    0,
  );
}
