// How near a tour must come to the places and connections of the tours' network to be told by them.
import { isRecord } from '../../core/foreign-json.ts';

export const DEFAULT_RULES = {
  /** When the network was built. */
  build: null as string | null,
  /** Metres from a stop of the tour to a place of its own kind. */
  node_radius_m: { stop: 150, hut: 150, summit: 120, pass: 200, lift: 150, area: 800 },
  /** Metres within which a stop stands on a place, of whatever kind. */
  node_snap_m: 1,
  /** Metres between a leg and a connection, the share that must lie so near, and metres from look to look. */
  leg_match: { within_m: 60, min_share: 0.6, step_m: 10 },
};

export type NetworkRules = typeof DEFAULT_RULES;

/** Names that older files have for the same. */
const OTHER_NAMES: Readonly<Record<string, string>> = {
  stop_or_parking: 'stop',
  lift_station: 'lift',
  village: 'area',
  share: 'min_share',
};

function withNumbers<Group extends Record<string, number>>(defaults: Group, file: unknown): Group {
  const numbers = Object.entries(isRecord(file) ? file : {})
    .map(([name, value]) => [OTHER_NAMES[name] ?? name, value] as const)
    .filter(([name, value]) => Object.hasOwn(defaults, name) && Number.isFinite(value));
  return { ...defaults, ...Object.fromEntries(numbers) };
}

/** From the file that is published with a network; what it does not say is as by default. */
export function rulesFrom(file: unknown): NetworkRules {
  const { build, node_radius_m, node_snap_m, leg_match } = isRecord(file) ? file : {};
  return {
    build: typeof build === 'string' ? build : DEFAULT_RULES.build,
    node_radius_m: withNumbers(DEFAULT_RULES.node_radius_m, node_radius_m),
    ...withNumbers({ node_snap_m: DEFAULT_RULES.node_snap_m }, { node_snap_m }),
    leg_match: withNumbers(DEFAULT_RULES.leg_match, leg_match),
  };
}
