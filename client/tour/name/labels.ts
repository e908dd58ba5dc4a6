// Names of places as a tour's title has them.
import { t } from '../../core/language/i18n.ts';

const RE_BUS = /haltestelle|bushalt|\bbus\b|\bstop\b|parkplatz|talstation|seilbahn|bahn\b/i;
const RE_TRAIN = /bahnhof|\bbhf\b|\bhbf\b|station|\bgare\b|stazione|estaci/i;
/** What every town has: such a stop is called by its town. */
const RE_GENERAL =
  /^(?:(?:haupt|bus)?bahnhof|post|dorf|dorfplatz|ort|ortsmitte|zentrum|kirche|gemeinde(?:amt|haus)|schule|talstation|parkplatz|gare|poste|centre|village|église|mairie|stazione|posta|centro|paese|chiesa|municipio|piazza|estació|estación|iglesia|església|plaza|plaça|ayuntamiento|ajuntament)$/i;

/** Without the height that the editor adds to summits and huts. */
export const cleanName = (name?: string | null): string =>
  (name ?? '')
    .replace(/\s+\d{3,4}\s*m$/, '')
    .replace(/\s+/g, ' ')
    .trim();

/** That height in metres, or NaN. */
export function eleOf(name?: string | null): number {
  const [, metres] = /(?<!\d)(\d{3,4})\s*m$/.exec(name ?? '') ?? [];
  return metres ? Number(metres) : Number.NaN;
}

/** Of a bus or train stop, without its town where it has a name of its own; empty for one without a name. */
export function stopLabel(kind: string, name?: string | null): string {
  const clean = cleanName(name);
  const [, town = '', stop = ''] = /^(.*?),(.*)$/.exec(clean)?.map((part) => part.trim()) ?? [];
  const own = (RE_GENERAL.test(stop) && town) || stop || clean;
  if (!own) return '';
  if (kind === 'train') return RE_TRAIN.test(own) ? own : t('{stop} station', { stop: own });
  return RE_BUS.test(own) ? own : t('{stop} bus stop', { stop: own });
}

export interface NamedPlace {
  readonly name: string;
  readonly kind: string;
  readonly lon: number;
  readonly lat: number;
  /** Metres. */
  readonly ele?: number | null;
}

export const isStop = (kind: string): boolean => kind === 'bus' || kind === 'train';

/** As a tour's own point bears it. */
export const nodeName = ({ kind, name, ele }: Pick<NamedPlace, 'kind' | 'name' | 'ele'>): string =>
  name && ele && !isStop(kind) ? `${name} ${Math.round(ele)} m` : name;

export const placeLabel = ({ kind, name }: Pick<NamedPlace, 'kind' | 'name'>): string =>
  isStop(kind) ? stopLabel(kind, name) : cleanName(name);

export function shortStop(label: string): string {
  for (const of of [t('{stop} bus stop'), t('{stop} station')]) {
    const [before, after] = of.split('{stop}');
    if (label.startsWith(before) && label.endsWith(after)) {
      return label.slice(before.length, label.length - after.length);
    }
  }
  return label;
}

/** Abbreviated, short and holy words are no names alone: "St. Leonhard", "La Thuile", "Sankt Anton". */
const FIRST_NAME = /^(?:\S+\. ?|(?:\S{1,3}|San(?:kt|t[ao]?)|Sainte?|H[oô]tel) )*\S*/;

/** "Gries" of "Gries im Sulztal", and "St. Leonhard" of "St. Leonhard Gemeindeamt". */
export const firstName = (label: string): string => FIRST_NAME.exec(label)![0].trim();

/** A town's name often ends with a full stop, as in "St. Anton a.A. Galzigbahn". */
export function stripTown(label: string): string {
  const rest = label.slice(firstName(label).length).trim();
  if (!rest.includes(' ')) return label;
  const stop = rest.replace(/^(?:\S+\. )+/, '');
  // No name begins with "im" or "am".
  return /^\p{Ll}/u.test(stop) ? label : stop;
}

/** Ends at a word where that keeps more than half, and not at the dash between two names. */
export function cut(text: string, most: number): string {
  if (text.length <= most) return text;
  const space = text.lastIndexOf(' ', most - 1);
  const kept = text.slice(0, space > most / 2 ? space : most - 1);
  return `${kept.replace(/[\s\-–/(,·]+$/, '')}…`;
}
