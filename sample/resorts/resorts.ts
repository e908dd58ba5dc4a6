// The resorts that tell which of their lifts and runs are open, each in its own way.
import type { LiveStatusMapping } from '../../client/extras/status/build-live-status.ts';
import { featureKey } from '../pistes/piste-files.ts';
import { type MappedFeature, SKI_AREA_MAPS } from '../pistes/piste-map.ts';

/** What resorts say of a lift or run. */
type StateWord =
  | 'open'
  | 'open_groomed'
  | 'open_ungroomed'
  | 'open_waitingtimes'
  | 'partially_open'
  | 'in_preparation'
  | 'unknown'
  | 'closed'
  | 'closed_atmos'
  | 'closed_avalanche'
  | 'closed_outoforder';

export interface Resort {
  readonly slug: string;
  readonly name: string;
  /** The area on whose map its lifts and runs are. */
  readonly sid: string;
  /** Only these lifts and runs are its own; else all of the area. */
  readonly names?: readonly string[];
  /** Lifts and runs by the resort's word for their state; all others are simply open. */
  readonly told: Readonly<Partial<Record<StateWord, readonly string[]>>>;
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
    told: {
      open_groomed: ['Schaufelferner I', 'Schaufelferner'],
      open_ungroomed: ['Daunferner'],
      open_waitingtimes: ['Gamsgartenbahn', 'Gamsgarten'],
      partially_open: ['Gamsgartenlift', 'Daunabfahrt'],
      in_preparation: ['Fernaubahn', 'Fernauabfahrt'],
      unknown: ['Pfaffenbahn', 'Pfaffenabfahrt'],
      closed: ['Eisboden'],
      closed_atmos: ['Daunjochbahn', 'Daunjoch Nord'],
      closed_avalanche: ['Rotkarbahn', 'Rotkar', 'Daunhang', 'Wilde Grube'],
      closed_outoforder: ['Zwergenteppich', 'Daunboden'],
    },
  },
  {
    slug: 'soelden',
    name: 'Bergbahnen Sölden',
    sid: 'a10000000002',
    told: {
      closed: ['Seiterkar', 'Talabfahrt'],
      closed_atmos: ['Schwarze Schneid'],
      closed_avalanche: ['Wasserkar Steil'],
    },
    isDown: true,
  },
  {
    slug: 'obergurgl',
    name: 'Liftgesellschaft Obergurgl',
    sid: 'a10000000003',
    told: { closed: ['Rosskarbahn', 'Rosskar'] },
    isUnmapped: true,
    daysOld: 9,
  },
  {
    slug: 'hochgurgl',
    name: 'Hochgurgler Lifte',
    sid: 'a10000000003',
    names: HOCHGURGL,
    told: { closed: ['Kirchenjoch'], closed_avalanche: ['Wurmkogl Steil'] },
  },
];

/** A lift or run as the resort speaks of it. */
interface ToldFeature {
  readonly id: string;
  readonly title: string;
  readonly kind: string;
  readonly state: string;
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

function toldBy({ sid, names, told }: Resort) {
  const area = SKI_AREA_MAPS.find((map) => map.sid === sid);
  const words = Object.entries(told);
  const listed = (features: readonly MappedFeature[], kindOf: (kind: string) => string) =>
    features
      .filter(({ name }) => name && (names?.includes(name) ?? true))
      .map(({ name = '', kind, pieces }): ToldFeature => {
        const [state = 'open'] = words.find(([, alike]) => alike.includes(name)) ?? [];
        const keys = pieces.map((piece) => featureKey(sid, piece));
        return { id: String(pieces[0].id), title: name, kind: kindOf(kind), state, keys };
      });
  return {
    lifts: listed(area?.lifts ?? [], (kind) => kind.replaceAll('_', ' ')),
    runs: listed(area?.runs ?? [], (kind) => RUN_KINDS[kind] ?? 'black slope'),
  };
}

const itemOf = (group: string) => (feature: ToldFeature) => ({
  id: `${group}_${feature.id}`,
  status: feature.state,
  subtitle: feature.kind,
  popup: { title: `${feature.title.replaceAll('ß', '&#223;')}&nbsp;` },
});

/** `lastUpdate` is a time on the clock of Vienna, as in 2027-01-20T09:30:00. */
export function feedOf(resort: Resort, lastUpdate: string) {
  const { lifts, runs } = toldBy(resort);
  return {
    lastUpdate,
    lifts: lifts.map(itemOf('lift')),
    slopes: runs.map(itemOf('slope')),
    pois: {},
  };
}

const mapped = (features: readonly ToldFeature[]) =>
  Object.fromEntries(features.map(({ id, keys }) => [id, { k: keys }]));

/** Which lines on the map the items of its feed are. */
export function mappingOf(resort: Resort): LiveStatusMapping {
  const { slug, name, sid } = resort;
  const { lifts, runs } = toldBy(resort);
  return {
    v: 1,
    slug,
    name,
    site: `https://${slug}.example`,
    sids: [sid],
    lifts: mapped(lifts),
    pistes: mapped(runs),
    pois: {},
  };
}
