// Which connections of the tours' network a leg runs over. Pure.
import type { ConnectionRecord } from '../../extras/graph/graph-files.ts';
import { apart } from '../../geo/segment.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { boxOf, densifyFlat, type FlatPoint, isNear, mayMeet, shareNear } from './flat-lines.ts';
import type { NetworkRules } from './network-rules.ts';

/** A connection with its lines on the plane of the tour. */
export interface FlatConnection extends Pick<ConnectionRecord, 'id' | 'a' | 'b' | 'ref'> {
  readonly lines: readonly (readonly FlatPoint[])[];
}

export interface FlatLeg {
  readonly line: readonly FlatPoint[];
  readonly properties: Pick<TourLeg['properties'], 'mode' | 'ref'>;
  /** Ids of the places at its ends, where they are known. */
  readonly from?: string;
  readonly to?: string;
}

export type RunOver = NonNullable<TourLeg['properties']['conn']>;

interface Match {
  readonly connection: FlatConnection;
  readonly line: number;
  readonly share: number;
}

/** The map's lifts have a word before their number, those of the network have none. */
export const digitsOf = (id: unknown) => String(id ?? '').replace(/^\D+/, '');

/** By its ends alone, so that a loop has a direction too. */
function directionOf(leg: readonly FlatPoint[], line: readonly FlatPoint[]): 'up' | 'down' {
  const [first, last] = [leg[0], leg[leg.length - 1]];
  const [a, b] = [line[0], line[line.length - 1]];
  return apart(first, a) + apart(last, b) <= apart(first, b) + apart(last, a) ? 'up' : 'down';
}

function best(connection: FlatConnection, shareOf: (line: readonly FlatPoint[]) => number): Match {
  const shares = connection.lines.map(shareOf);
  const share = Math.max(...shares);
  return { connection, share, line: shares.indexOf(share) };
}

export function connectionsOf(
  leg: FlatLeg,
  connections: readonly FlatConnection[],
  { within_m, min_share, step_m }: NetworkRules['leg_match'],
): RunOver {
  const told = ({ connection, line }: Pick<Match, 'connection' | 'line'>) => ({
    id: connection.id,
    line,
    dir: directionOf(leg.line, connection.lines[line]),
  });
  const { mode, ref } = leg.properties;
  const lift = mode === 'lift' && ref && 'id' in ref ? digitsOf(ref.id) : '';
  const known = connections.find(({ ref: id, lines }) => lift && digitsOf(id) === lift && lines[0]);
  if (known) return [told({ connection: known, line: 0 })];

  const samples = densifyFlat(leg.line, step_m);
  const around = boxOf(leg.line);
  const near = connections.filter(({ lines }) =>
    lines.some((line) => mayMeet(boxOf(line), around, within_m)),
  );
  const between = near
    .filter(({ a, b }) => leg.from && leg.to && isPair([a, b], [leg.from, leg.to]))
    .map((connection) => best(connection, (line) => shareNear(samples, line, within_m)))
    .filter(({ share }) => share >= min_share);
  if (between.length) {
    return [told(between.reduce((top, next) => (next.share > top.share ? next : top)))];
  }
  return near
    .filter(({ lines: [first] }) =>
      [first[0], first[first.length - 1]].every((end) => isNear(end, leg.line, within_m)),
    )
    .map((connection) =>
      best(connection, (line) => shareNear(densifyFlat(line, step_m), leg.line, within_m)),
    )
    .filter(({ share }) => share >= min_share)
    .map((match) => {
      const line = match.connection.lines[match.line];
      return { match, at: samples.findIndex((point) => isNear(point, line, within_m)) };
    })
    .sort((a, b) => a.at - b.at)
    .map(({ match }) => told(match));
}

const isPair = ([a, b]: readonly [string, string], [from, to]: readonly [string, string]) =>
  (a === from && b === to) || (a === to && b === from);
