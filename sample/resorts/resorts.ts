// The resorts that tell which of their lifts and runs are open, each in its own way.
import { featureKey } from '../pistes/piste-files.ts';
import { type MappedFeature, SKI_AREA_MAPS } from '../pistes/piste-map.ts';

export interface Resort {
  readonly slug: string;
  readonly name: string;
  /** The area on whose map its lifts and runs are. */
  readonly sid: string;
  /** Only these lifts and runs are its own; else all of the area. */
  readonly names?: readonly string[];
  readonly closed: readonly string[];
  /** It says neither open nor closed. */
  readonly unknown?: readonly string[];
  /** Nobody has said yet which lines on the map its feed means. */
  readonly isUnmapped?: true;
  /** Its feed is down: what is published of it must do. */
  readonly isDown?: true;
  /** Since its last word. */
  readonly daysOld?: number;
}

const HOCHGURGL = ['Wurmkoglbahn', 'Kirchenkarbahn', 'Kirchenjoch', 'Wurmkogl', 'Wurmkogl Steil'];

export const RESORTS: readonly Resort[] = [
  {
    slug: 'stubai',
    name: 'Stubaier Gletscher',
    sid: 'a10000000001',
    closed: ['Rotkarbahn', 'Eisboden', 'Rotkar', 'Daunhang', 'Wilde Grube'],
    unknown: ['Pfaffenbahn'],
  },
  {
    slug: 'soelden',
    name: 'Bergbahnen Sölden',
    sid: 'a10000000002',
    closed: ['Seiterkar', 'Talabfahrt', 'Wasserkar Steil', 'Schwarze Schneid'],
    isDown: true,
  },
  {
    slug: 'obergurgl',
    name: 'Liftgesellschaft Obergurgl',
    sid: 'a10000000003',
    closed: ['Rosskarbahn', 'Rosskar'],
    isUnmapped: true,
    daysOld: 9,
  },
  {
    slug: 'hochgurgl',
    name: 'Hochgurgler Lifte',
    sid: 'a10000000003',
    names: HOCHGURGL,
    closed: ['Kirchenjoch', 'Wurmkogl Steil'],
  },
];

export type State = 'open' | 'closed' | 'unknown';

/** A lift or run as the resort speaks of it. */
export interface ToldFeature {
  readonly id: string;
  readonly title: string;
  readonly kind: string;
  readonly state: State;
  /** The lines on the map that it is. */
  readonly keys: readonly string[];
}

const RUN_KINDS: Readonly<Record<string, string>> = {
  novice: 'blue slope',
  easy: 'blue slope',
  intermediate: 'red slope',
  skiroute: 'Ski route',
  freeride: 'Ski route',
};

export function toldBy(resort: Resort): {
  readonly lifts: readonly ToldFeature[];
  readonly runs: readonly ToldFeature[];
} {
  const { sid, names, closed, unknown = [] } = resort;
  const area = SKI_AREA_MAPS.find((map) => map.sid === sid);
  const told = (features: readonly MappedFeature[], kindOf: (kind: string) => string) =>
    features
      .filter(({ name }) => name && (names?.includes(name) ?? true))
      .map(({ name = '', kind, pieces }): ToldFeature => {
        const state = closed.includes(name)
          ? 'closed'
          : unknown.includes(name)
            ? 'unknown'
            : 'open';
        const keys = pieces.map((piece) => featureKey(sid, piece));
        return { id: String(pieces[0].id), title: name, kind: kindOf(kind), state, keys };
      });
  return {
    lifts: told(area?.lifts ?? [], (kind) => kind.replaceAll('_', ' ')),
    runs: told(area?.runs ?? [], (kind) => RUN_KINDS[kind] ?? 'black slope'),
  };
}

export const siteOf = ({ slug }: Resort) => `https://${slug}.example`;
