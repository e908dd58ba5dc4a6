// Whether a statement of the bulletin holds at a place. Only what was measured here can rule the place
// out: where a measurement is missing, the statement stays open.

import type { ElevationBound } from '../day-file.ts';
import { holdsElevation } from '../elevation-range.ts';
import { isInPeriod, periodKey, periodOfTime, TIME_ORDINAL } from '../issue/period.ts';
import {
  type BulletinStatement,
  DIMENSIONS,
  type Dimension,
  type DimensionAnswer,
  type EvaluatorSite,
  type MatchState,
  type Missing,
  type StatementEvaluation,
} from '../statement.ts';
import {
  altitudeOf,
  aspectsOf,
  boundsOf,
  steepnessOf,
  sunWord,
  terrainAny,
} from '../statements/statement-fields.ts';

/** Land-cover classes that are themselves the ground a bulletin names. */
const LANDCOVER_TAGS: Readonly<Record<string, number>> = {
  grassy: 30,
  grassy_slope: 30,
  smooth_grass: 30,
  forest: 10,
  glacier: 70,
};

/** By so much a slope may be steeper than heights 30 m apart have it. */
const FLATTENED_DEG = 10;

type Answer = Omit<DimensionAnswer, 'dim'>;
type Question = (statement: BulletinStatement, site: EvaluatorSite) => Answer | null;

const decided = (applies: boolean, inside: string, outside: string): Answer =>
  applies ? { state: 'applies', why: inside } : { state: 'outside', why: outside };

const open = (missing: Missing, why: string): Answer => ({ state: 'unresolved', why, missing });

const NO_ELEVATION = open('elevation', 'no elevation was read here');
const NO_TREELINE = open('treeline', 'no local treeline was measured');

/** Null for what the statement does not name. */
const QUESTIONS: Readonly<Record<Dimension, Question>> = {
  period: (statement, site) => {
    const period = periodKey(statement.period);
    if (!period || period === 'all_day') return null;
    const half = period === 'earlier' ? 'morning' : 'afternoon';
    return decided(
      isInPeriod(period, site.period),
      `for the ${half}`,
      `the bulletin gives this for the ${half}`,
    );
  },

  time: ({ time = '' }, site) => {
    if (TIME_ORDINAL.includes(time)) {
      return open('clock', 'the bulletin gives an order in its sentence, not a clock time');
    }
    const period = periodOfTime(time);
    if (!period) return null;
    const part = period === 'earlier' ? 'the morning' : 'the course of the day';
    return decided(
      isInPeriod(period, site.period),
      `tied to ${part}`,
      `the bulletin ties this to ${part}`,
    );
  },

  elevation: (statement, site) => {
    const { lo, hi } = boundsOf(statement);
    if (lo == null && hi == null) return null;
    if (!Number.isFinite(site.z)) return NO_ELEVATION;
    const metres = (bound?: ElevationBound) => (bound === 'treeline' ? undefined : bound);
    const isRuledOut = !holdsElevation({ lo: metres(lo), hi: metres(hi) }, site.z, Number.NaN);
    if (!isRuledOut && (lo === 'treeline' || hi === 'treeline')) {
      if (!site.treeline) return NO_TREELINE;
      if (isNearTreeline(site)) return nearTreeline(site);
    }
    return decided(
      !isRuledOut && holdsElevation({ lo, hi }, site.z, site.treeline?.z ?? Number.NaN),
      'inside the elevation band',
      'outside the elevation band',
    );
  },

  altitude: (statement, site) => {
    const altitude = altitudeOf(statement);
    if (!altitude) return null;
    if (altitude !== 'above_treeline' && altitude !== 'near_treeline') {
      const name = altitude.replaceAll('_', ' ');
      return open('metres', `"${name}" has no metre definition in the bulletin`);
    }
    if (!Number.isFinite(site.z)) return NO_ELEVATION;
    if (!site.treeline) return NO_TREELINE;
    if (altitude === 'near_treeline') {
      if (site.treeline.band === null) {
        return open('treeline', 'the treeline transition has no agreed width');
      }
      return decided(isNearTreeline(site), 'around the treeline', 'outside the treeline band');
    }
    if (isNearTreeline(site)) return nearTreeline(site);
    return decided(site.z >= site.treeline.z, 'above the treeline', 'below the treeline');
  },

  aspect: (statement, { mask }) => {
    const asked = aspectsOf(statement);
    if (asked === null) return null;
    if (mask === null) return open('aspect', 'no measured aspect here');
    return decided(
      Boolean(asked & mask),
      'a steep slope here faces those aspects',
      'no steep slope here faces those aspects',
    );
  },

  sun: (statement, { mask, sun }) => {
    const asked = sunWord(statement);
    if (!asked) return null;
    if (sun) {
      const why = `the slope is ${sun} (from its aspect)`;
      return decided(sun === asked, why, why);
    }
    if (mask === null) return open('aspect', 'no measured aspect here');
    return mask
      ? open('sunSide', 'the steep ground here does not face one side of the sky')
      : decided(false, '', `no steep ${asked} aspect here`);
  },

  slope: (statement, { msa, isCoarse }) => {
    const steepness = steepnessOf(statement);
    if (steepness === null) return null;
    if (!Number.isFinite(msa)) return open('steepness', 'no slope was measured here');
    if (isCoarse && msa < steepness && msa > steepness - FLATTENED_DEG) {
      return open('steepness', 'coarse heights may hide a slope that is steep enough');
    }
    return decided(
      msa >= steepness,
      `steeper than ${steepness} degrees`,
      `gentler than ${steepness} degrees`,
    );
  },

  terrain: (statement, { terrain, landcover }) => {
    const asked = terrainAny(statement);
    if (!asked.length) return null;
    const detected = asked.filter((tag) => terrain?.has(tag));
    const covered = asked.filter((tag) => landcover && LANDCOVER_TAGS[tag] === landcover.code);
    const tags = [...new Set([...detected, ...covered])];
    if (tags.length) {
      const via = detected.length ? 'detector' : 'landcover';
      const what = via === 'detector' ? 'terrain' : 'land cover';
      return { state: 'applies', why: `the ${what} the bulletin names`, tags, via };
    }
    return terrain
      ? { state: 'outside', why: 'not the terrain the bulletin names' }
      : open('terrain', 'no terrain assessment here');
  },

  also: ({ also_requires }, { terrain }) => {
    if (!also_requires) return null;
    const name = also_requires.replaceAll('_', ' ');
    if (!terrain) return open('terrain', `also needs ${name}: no terrain assessment here`);
    return decided(terrain.has(also_requires), name, `not ${name}`);
  },
};

/** So near that the estimate cannot tell which side of it this is. */
const isNearTreeline = ({ z, treeline }: EvaluatorSite) =>
  treeline !== null && treeline.band !== null && Math.abs(z - treeline.z) <= treeline.band;

const nearTreeline = ({ treeline }: EvaluatorSite) =>
  open(
    'treeline',
    `within about ${treeline?.band} m of the treeline estimate, which is not precise enough`,
  );

export function evaluate(statement: BulletinStatement, site: EvaluatorSite): StatementEvaluation {
  // Much faster than `flatMap`, and the pointer asks for all statements as it moves.
  const dims: DimensionAnswer[] = [];
  for (const dim of DIMENSIONS) {
    const answer = QUESTIONS[dim](statement, site);
    if (answer) dims.push({ dim, ...answer });
  }
  const has = (state: MatchState) => dims.some((answer) => answer.state === state);
  const state = has('outside') ? 'outside' : has('unresolved') ? 'unresolved' : 'applies';
  const why = dims.filter((answer) => answer.state === state).map((answer) => answer.why);
  return { state, dims, why, site };
}
