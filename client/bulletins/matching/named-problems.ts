// The avalanche problems that a region's bulletin names, as whoever follows a line is told of them.
import { ALL_ASPECTS, aspectsOfMask } from '../aspects.ts';
import type { ProblemZone } from '../day-file.ts';
import { facedAspects } from '../sentences/place-words.ts';
import { kindOf, reassures } from '../sentences/rule-line.ts';
import type { BulletinStatement } from '../statement.ts';
import { structureZones } from '../statements/prose-gate.ts';
import { regionStatements } from '../statements/region-statements.ts';
import {
  altitudeOf,
  boundsOf,
  halfOf,
  isLocated,
  namesProblem,
  problemOf,
  terrainAny,
} from '../statements/statement-fields.ts';
import type { ShownIssue } from './bulletin-says.ts';

/**
 * Those that the service lists, and then those that its prose alone brings up, such as the afternoon's wet snow. Of a
 * listed problem, the prose has only details.
 */
export function namedProblems(
  { daily, advice, conditions }: Pick<ShownIssue, 'daily' | 'advice' | 'conditions'>,
  regionId: string,
): readonly ProblemZone[] {
  const zones = structureZones(daily, regionId);
  const listed = new Set(zones.map(problemOf));
  const { prose } = regionStatements(daily, advice, conditions, regionId);
  const others = prose.filter((line) => !listed.has(problemOf(line)) && isThreat(line));
  return [...zones, ...others.map(zoneOf)];
}

/** With a place or a time that a zone can hold: gullies, say, can only be judged on the spot. */
const isThreat = (line: BulletinStatement) =>
  namesProblem(problemOf(line)) &&
  kindOf(line) !== 'info' &&
  !reassures(line) &&
  isLocated(zoneOf(line)) &&
  [undefined, 'above_treeline'].includes(altitudeOf(line)) &&
  !terrainAny(line).length &&
  !line.also_requires;

function zoneOf(line: BulletinStatement): ProblemZone {
  const { lo, hi } = boundsOf(line);
  return {
    type: problemOf(line),
    per: halfOf(line) ?? undefined,
    asp: aspectsOfMask(facedAspects(line, { mask: ALL_ASPECTS })),
    lo: lo ?? (altitudeOf(line) ? 'treeline' : undefined),
    hi,
  };
}
