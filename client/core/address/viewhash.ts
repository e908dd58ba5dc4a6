// The map's view as short tokens in the address hash, such as "snow,@46.9963_11.1195,d15k,t57,v2".
// Pure: text in, parameters out, and back.
import { COVER_IDS, isCover, SNOW_IDS } from '../map-layers.ts';
import { decodeText } from './place-slug.ts';

/** In the order in which they are written; true where the overlay is on by default. */
export const OV_DEFAULT = {
  pistes: true,
  tours: true,
  traverses: false,
  winter: true,
  webcams: true,
  huts: true,
  roads: false,
  paths: false,
  transit: true,
  wc: false,
  stations: true,
  shadows: false,
  suggest: false,
} as const;

export type OverlayId = keyof typeof OV_DEFAULT;

/** What links without `VIEW_TOKEN` were written against, where it differed. */
export const LEGACY_OV_DEFAULT: Readonly<Partial<Record<OverlayId, boolean>>> = {
  tours: false,
  huts: false,
  transit: false,
  stations: false,
};

export const OVERLAY_IDS: readonly string[] = Object.keys(OV_DEFAULT);
export const LABEL_IDS = ['peaks', 'towns', 'ski'] as const;
export const CAMERA_KEYS = ['lon', 'lat', 'd', 'az', 'tilt'] as const;
const VIEW_TOKEN = 'v2';

const LABEL_KEYS = LABEL_IDS.map((id) => `lbl-${id}`);
export const LAYERS: readonly string[] = [...SNOW_IDS, 'off'];
const BACKGROUNDS = ['topo', 'satellite', 'summer', 'winter'];
const RANGES = ['alps', 'pyrenees'];
const DAY = /^\d{4}-\d{2}-\d{2}$/;
const USUAL_SINCE = '3';
/** Whoever looks from so far away sees no difference between a place and what lies 400 m beside it. */
const FROM_AFAR_M = 8000;
const SWITCH: ReadonlyMap<string, string> = new Map([
  ['1', '1'],
  ['true', '1'],
  ['0', '0'],
  ['false', '0'],
]);

export const VIEW_KEYS: readonly string[] = [
  'layer',
  'terr',
  'mode',
  'opacity',
  'since',
  'date',
  'bg',
  'imagery',
  'region',
  'lifts',
  ...CAMERA_KEYS,
  ...OVERLAY_IDS,
  ...LABEL_KEYS,
];

const viewKeys = new Set(VIEW_KEYS);
const isViewKey = (key: string) => viewKeys.has(key);

/** The place that the path names; a camera that looks there need not say where. */
export interface Anchor {
  lat: number;
  lon: number;
}

export function splitQuery(query: URLSearchParams): [view: URLSearchParams, rest: URLSearchParams] {
  const view = new URLSearchParams();
  const rest = new URLSearchParams();
  for (const [key, value] of query) (isViewKey(key) ? view : rest).append(key, value);
  return [view, rest];
}

const pieces = (hash: string) =>
  hash
    .replace(/^#/, '')
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);

/** Whether the address's view was written against the older overlay defaults. */
export function isLegacyView(hash: string, hasLegacyQuery: boolean): boolean {
  const tokens = pieces(hash);
  return tokens.length ? !tokens.includes(VIEW_TOKEN) : hasLegacyQuery;
}

export function decodeHash(hash: string): URLSearchParams {
  const params = new URLSearchParams();
  for (const piece of pieces(hash)) {
    for (const [key, value] of readToken(decodeText(piece))) params.set(key, value);
  }
  return normalizeParams(params);
}

type Param = [key: string, value: string];

const asWord = (key: string, words: readonly string[]): [RegExp, (word: string) => Param[]] => [
  new RegExp(`^(${words.join('|')})$`),
  (word) => [[key, word]],
];

/** The first form that fits decides; what fits none comes from a later version and is passed over. */
const FORMS: readonly [form: RegExp, read: (...parts: string[]) => Param[]][] = [
  [/^(\d{4}-\d{2}-\d{2})$/, (day) => [['date', day]]],
  [/^([+-].*)$/, readSwitches],
  [
    /^@(-?\d+(?:\.\d+)?)_(-?\d+(?:\.\d+)?)$/,
    (lat, lon) => [
      ['lat', lat],
      ['lon', lon],
    ],
  ],
  [
    /^d(\d+(?:\.\d+)?)(k?)$/,
    (length, kilo) => [['d', String(Math.round(Number(length) * (kilo ? 1000 : 1)))]],
  ],
  [/^az(-?\d+(?:\.\d+)?)$/, (deg) => [['az', deg]]],
  [/^t(\d+(?:\.\d+)?)$/, (deg) => [['tilt', deg]]],
  [/^o(\d+)$/, (percent) => [['opacity', percent]]],
  [/^p([1-5])$/, (days) => [['since', days]]],
  [/^tm$/, () => [['mode', 'terrain']]],
  asWord('layer', LAYERS),
  asWord('terr', COVER_IDS),
  asWord('bg', BACKGROUNDS),
  asWord('region', RANGES),
];

function readToken(token: string): Param[] {
  for (const [form, read] of FORMS) {
    const match = form.exec(token);
    if (match) return read(...match.slice(1));
  }
  return [];
}

/** "+pistes-webcams": overlays and label groups switched on and off. */
function readSwitches(token: string): Param[] {
  return [...token.matchAll(/([+-])([a-z0-9]+)/g)]
    .map(([, sign, name]): Param => {
      const key = OVERLAY_IDS.includes(name) ? name : `lbl-${name}`;
      return [key, sign === '+' ? '1' : '0'];
    })
    .filter(([key]) => isViewKey(key));
}

const isIn = (words: readonly string[]) => (value: string) => words.includes(value);

/** Brings the names and values of older links to their present form, in place. */
export function normalizeParams(params: URLSearchParams): URLSearchParams {
  const rename = (from: string, to: string) => {
    const value = params.get(from);
    if (value !== null && !params.has(to)) params.set(to, value);
    params.delete(from);
  };
  const replace = (key: string, value: string | undefined) => {
    if (value === undefined) params.delete(key);
    else if (params.get(key) !== value) params.set(key, value);
  };
  const keep = (key: string, isValid: (value: string) => boolean) => {
    const value = params.get(key);
    if (value !== null && !isValid(value)) params.delete(key);
  };

  rename('lifts', 'pistes');
  rename('lbl-ski', 'pistes');
  const layer = params.get('layer');
  if (layer === 'slope') rename('layer', 'terr');
  if (layer === 'topo') rename('layer', 'bg');
  if (layer === 'topo' || layer === 'photo') params.set('layer', 'off');
  rename('imagery', 'bg');

  keep('layer', isIn(LAYERS));
  keep('terr', isCover);
  keep('bg', isIn(BACKGROUNDS));
  keep('region', isIn(RANGES));
  keep('mode', (value) => value === 'terrain');
  keep('date', (value) => DAY.test(value));
  for (const key of [...CAMERA_KEYS, 'opacity']) {
    const value = params.get(key);
    if (value === null) continue;
    const read = Number.parseFloat(value);
    replace(key, Number.isFinite(read) ? String(read) : undefined);
  }
  const since = params.get('since');
  if (since !== null) {
    const days = Math.round(Number.parseFloat(since));
    replace('since', days >= 1 && days <= 5 ? String(days) : undefined);
  }
  for (const key of [...OVERLAY_IDS, ...LABEL_KEYS]) {
    const value = params.get(key);
    if (value === null) continue;
    replace(key, SWITCH.get(value));
  }
  return params;
}

/** The hash text without "#"; empty when nothing is set. */
export function encodeParams(
  given: URLSearchParams,
  { anchor }: { anchor?: Anchor | null } = {},
): string {
  const params = normalizeParams(new URLSearchParams(given));
  const prefixed = (prefix: string, key: string) => {
    const value = params.get(key);
    return value === null ? '' : `${prefix}${noMinusZero(Math.round(Number(value)))}`;
  };
  const since = params.get('since');
  const tokens = [
    params.get('terr') ?? params.get('layer'),
    params.has('mode') && !params.has('terr') ? 'tm' : '',
    params.get('region'),
    params.get('bg'),
    pointToken(params, anchor),
    distanceToken(params.get('d')),
    prefixed('az', 'az'),
    prefixed('t', 'tilt'),
    prefixed('o', 'opacity'),
    since && since !== USUAL_SINCE ? `p${since}` : '',
    switchToken(params, '+', '1'),
    switchToken(params, '-', '0'),
    params.get('date'),
  ].filter(Boolean);
  return tokens.length ? [...tokens, VIEW_TOKEN].join(',') : '';
}

const noMinusZero = (value: number) => value || 0;

/** Halves away from zero, as `toFixed` has them, without idle zeros. */
const decimals = (value: number, places: number) =>
  String(noMinusZero(Number(value.toFixed(places))));

function pointToken(params: URLSearchParams, anchor: Anchor | null | undefined): string {
  if (!params.has('lat') || !params.has('lon')) return '';
  const lat = Number(params.get('lat'));
  const lon = Number(params.get('lon'));
  // About 400 m both ways, and from near by so little that it doesn't show.
  const share = Math.min(1, Number(params.get('d') ?? FROM_AFAR_M) / FROM_AFAR_M);
  const isAtAnchor =
    anchor &&
    Math.abs(lat - anchor.lat) < 0.0036 * share &&
    Math.abs(lon - anchor.lon) < 0.0052 * share;
  return isAtAnchor ? '' : `@${decimals(lat, 4)}_${decimals(lon, 4)}`;
}

function distanceToken(text: string | null): string {
  if (text === null) return '';
  const metres = Number(text);
  if (metres < 1000) return `d${noMinusZero(Math.round(metres))}`;
  const km = metres / 1000;
  return `d${decimals(km, km < 10 ? 2 : km < 100 ? 1 : 0)}k`;
}

function switchToken(params: URLSearchParams, sign: string, value: string): string {
  const names = [
    ...OVERLAY_IDS.filter((id) => params.get(id) === value),
    ...LABEL_IDS.filter((id) => params.get(`lbl-${id}`) === value),
  ];
  return names.map((name) => sign + name).join('');
}
