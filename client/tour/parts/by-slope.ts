// Splits a published tour by the ground: into its climbs and descents, and these by their slope, where skis are carried,
// where they glide, and where it is flat.
import { joinLegs } from '../../route/document/edit.ts';
import { legs, nodes } from '../../route/document/read.ts';
import type { TourDocument, TourFeature, TourLeg, TourNode } from '../../route/document/types.ts';
import { TURN_M } from '../../route/stats/auto-legs.ts';
import { segmentUpDown } from '../../route/stats/up-down.ts';
import type { Part } from './part.ts';
import { densifyCoords, type SteppedLine, smoothHeights } from './resample.ts';

/** Metres and degrees. */
const SPLIT = {
  stepM: 15,
  /** Skis are carried up from here. */
  bootDeg: 38,
  bootMinM: 40,
  slogDeg: 5,
  glideDeg: 10,
  minRunM: 80,
};
type SplitOptions = typeof SPLIT;

const SMOOTH_M = 25;
/** A shorter piece of the leg's own part between two equal ones joins them. */
const LEAST_BASE_M = 40;
const LEVEL_M = 0.1;
const DEG = 180 / Math.PI;

/** Points `i0` to `i1` of a line, a climb on skins or a descent on skis. */
interface Way {
  readonly mode: 'skin' | 'ski';
  readonly i0: number;
  readonly i1: number;
}

interface Run extends Way {
  readonly part: Part;
}

function stepPart(angle: number, isClimb: boolean, options: SplitOptions): Part {
  if (isClimb && angle >= options.bootDeg) return 'boot';
  if (Math.abs(angle) < options.slogDeg) return 'slog';
  if (isClimb) return 'climb';
  return Math.abs(angle) < options.glideDeg ? 'glide' : 'descent';
}

function merged(runs: readonly Run[]): Run[] {
  const joined: Run[] = [];
  for (const run of runs) {
    const before = joined.at(-1);
    if (before?.part === run.part) joined[joined.length - 1] = { ...before, i1: run.i1 };
    else joined.push(run);
  }
  return joined;
}

function runsOf(
  { s }: SteppedLine,
  h: readonly number[],
  { mode, i0, i1 }: Way,
  options: SplitOptions,
): Run[] {
  const isClimb = mode === 'skin';
  const base: Part = isClimb ? 'climb' : 'descent';
  const lengthOf = ({ i0, i1 }: Way) => s[i1]! - s[i0]!;
  const steps: Run[] = [];
  for (let i = i0; i < i1; i++) {
    const run = s[i + 1]! - s[i]!;
    const angle = run > LEVEL_M ? Math.atan2(h[i + 1]! - h[i]!, run) * DEG : 0;
    steps.push({ mode, part: stepPart(angle, isClimb, options), i0: i, i1: i + 1 });
  }
  const calm = merged(steps).map((run) => {
    const least = run.part === 'boot' ? options.bootMinM : options.minRunM;
    return run.part !== base && lengthOf(run) < least ? { ...run, part: base } : run;
  });
  const runs = merged(calm);
  for (let i = 1; i < runs.length - 1; i++) {
    const [before, run, after] = [runs[i - 1]!, runs[i]!, runs[i + 1]!];
    const isBetween = run.part === base && before.part === after.part;
    if (isBetween && lengthOf(run) < LEAST_BASE_M) runs[i] = { ...run, part: before.part };
  }
  return merged(runs);
}

/** Counts on from the greatest number in use. */
function counter(features: readonly TourFeature[], prefix: 'n' | 'l'): () => string {
  const pattern = new RegExp(`^${prefix}(\\d+)$`);
  const numbers = features.map(({ id }) => Number(pattern.exec(String(id))?.[1] ?? 0));
  let last = Math.max(0, ...numbers);
  return () => `${prefix}${++last}`;
}

/** In place. Legs with a part, those there and back, and those on unknown ground stay as they are. */
export function classifyGraphParts(
  document: TourDocument,
  heightAt: (lon: number, lat: number) => number,
  options: Partial<SplitOptions> = {},
): TourDocument {
  const limits = { ...SPLIT, ...options };
  const nextNode = counter(document.features, 'n');
  const nextLeg = counter(document.features, 'l');

  function split(leg: TourLeg): TourFeature[] {
    const { mode, part, back, from, to } = leg.properties;
    if ((mode !== 'skin' && mode !== 'ski') || part || back) return [leg];
    const line = densifyCoords(leg.geometry.coordinates, limits.stepM);
    if (line.points.length < 3) return [leg];
    const known = line.points.map((point) => heightAt(...point));
    if (!known.every(Number.isFinite)) return [leg];
    const h = smoothHeights(known, line.s, SMOOTH_M);
    // The network knows a way up and a way home, either of which may lead over a ridge. Level ground is as it says.
    const runs = segmentUpDown(known, TURN_M).flatMap(({ dir, i0, i1 }) => {
      const turned = dir > 0 ? 'skin' : 'ski';
      return runsOf(line, h, { mode: dir ? turned : mode, i0, i1 }, limits);
    });
    const dress = ({ mode: own, part: of }: Run) => ({
      mode: of === 'boot' ? of : own,
      part: of as NonNullable<typeof part>,
    });
    if (runs.length === 1) {
      Object.assign(leg.properties, dress(runs[0]!));
      return [leg];
    }
    let start = from;
    return runs.flatMap((run, i): TourFeature[] => {
      const isLast = i === runs.length - 1;
      const end = isLast ? to : nextNode();
      const piece: TourLeg = {
        ...leg,
        id: i ? nextLeg() : leg.id,
        geometry: { type: 'LineString', coordinates: line.points.slice(run.i0, run.i1 + 1) },
        properties: { ...leg.properties, from: start, to: end, ...dress(run) },
      };
      start = end;
      if (isLast) return [piece];
      const isTurn = runs[i + 1]!.mode !== run.mode;
      const node: TourNode = {
        type: 'Feature',
        id: end,
        geometry: { type: 'Point', coordinates: line.points[run.i1]! },
        properties: { velmora: 'node', kind: isTurn ? 'via' : 'transition' },
      };
      return [node, piece];
    });
  }

  document.features = document.features.flatMap((feature) =>
    feature.properties?.velmora === 'leg' ? split(feature as TourLeg) : [feature],
  );
  return document;
}

/** The pieces of one leg share all that is told here, such as the mapped ways that it follows. */
const rest = ({ from, to, part, ...shared }: TourLeg['properties']) => JSON.stringify(shared);

/** Joins again what `classifyGraphParts` has split, for an editor, in which only the way of travel counts. */
export function joinGraphParts(document: TourDocument): void {
  const joints = new Set(
    nodes(document).flatMap(({ id, properties: { kind, name } }) =>
      kind === 'transition' && !name ? [id] : [],
    ),
  );
  const all = legs(document);
  for (let i = all.length - 1; i > 0; i--) {
    const [a, b] = [all[i - 1]!, all[i]!];
    const [own, next] = [a.properties, b.properties];
    const isOne =
      own.part &&
      next.part &&
      own.to === next.from &&
      joints.has(own.to) &&
      rest(own) === rest(next);
    if (isOne) joinLegs(document, a.id, b.id);
  }
  for (const { properties } of legs(document)) delete properties.part;
}
