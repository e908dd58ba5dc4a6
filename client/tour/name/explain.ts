// Why a tour has the title that it has, for whoever wants to change it.
import type { TitleParts, TourEnd } from './title.ts';

export interface TourTotals {
  /** Metres climbed on one's own legs, and by lift. */
  readonly own: number;
  readonly lift: number;
  /** Metres skied down on marked runs, and beside them. */
  readonly piste: number;
  readonly off: number;
  readonly runs: readonly { readonly name: string; readonly difficulty: string }[];
}

export interface NameReasons {
  readonly totals: TourTotals;
  /** Metres between start and end, and up to which they count as one place. */
  readonly chord: number;
  readonly tol: number;
  /** Shares, 0 to 1. */
  readonly retShare: number;
  readonly ownShare: number;
  readonly offShare: number;
  /** Judged from lengths: the ground has not loaded. */
  readonly approx: boolean;
}

const RUN_GRADE: Readonly<Record<string, string>> = {
  novice: 'blue',
  easy: 'blue',
  intermediate: 'red',
  advanced: 'black',
  expert: 'black',
  extreme: 'black',
};
const END_WORDS = {
  1: 'a point you marked on the route',
  2: 'a named place close by on the map',
  3: 'the lift or piste it starts or ends on',
};
const MOST_RUNS = 4;

const thousands = new Intl.NumberFormat('en', { maximumFractionDigits: 0 });
const metres = (m: number) => `${thousands.format(m)} m`;
const km = (m: number) => (m < 1000 ? metres(m) : `${(m / 1000).toFixed(1)} km`);
const percent = (share: number) => `${Math.round(100 * share)} %`;

function kindLine({ kind }: TitleParts, reasons: NameReasons): string {
  const { totals, ownShare, offShare } = reasons;
  const { own, lift, piste, off } = totals;
  switch (kind) {
    case 'tour': {
      const lifted =
        lift > 0 ? ` (${percent(ownShare)} of all the climbing; ${metres(lift)} is by lift)` : '';
      return `Ski tour: you climb ${metres(own)} on your own legs${lifted}.`;
    }
    case 'freeride':
      return `Freeride: ${metres(lift)} climbed by lift, only ${metres(own)} on your own legs, and ${metres(off)} of the ${metres(off + piste)} skied is off-piste (${percent(offShare)}).`;
    case 'piste':
      return `Piste day: ${metres(lift)} climbed by lift and ${metres(piste)} skied on marked runs${off > 0 ? `, ${metres(off)} off-piste` : ''}.`;
    case 'walk':
      return 'Walk: nothing but walking.';
    default:
      return 'Route: no skiing, skinning or lifts on it yet.';
  }
}

function shapeLine({ shape }: TitleParts, { chord, tol, retShare }: NameReasons): string {
  const apart = Math.round(chord);
  if (shape === 'loop') {
    return `Loop: it ends ${apart} m from where it starts (a loop is within ${Math.round(tol)} m for a route this long) and is not walked back along itself.`;
  }
  if (shape === 'back') {
    return `There and back: it ends ${apart} m from where it starts and ${percent(retShare)} of it retraces itself.`;
  }
  return `One way: it ends ${km(chord)} from where it starts.`;
}

function endsLine({ at, shape, start, finish }: TitleParts): string {
  if (at) {
    return `Placed by its ski area, ${at} (the lifts and runs it uses), as nothing nearer is named.`;
  }
  const told = (end: TourEnd | null) =>
    end ? `${end.label} (${END_WORDS[end.level]})` : 'nothing named close enough';
  return `Start: ${told(start)}. Finish: ${shape === 'oneway' ? told(finish) : 'where it started'}.`;
}

function difficultyLine({ level }: TitleParts): string {
  if (!level) return 'Difficulty: not rated yet (the ground under the route is not loaded).';
  const { word, sac, descent, ascent } = level;
  const down = Number.isFinite(descent)
    ? `${Math.round(descent)}° on the descent`
    : 'no descent yet';
  const up = Number.isFinite(ascent)
    ? `${Math.round(ascent)}° on the climb`
    : 'no climb on your own legs';
  return `Difficulty: ${word} (SAC slope class ${sac}). Steepest sustained pitch: ${down}, ${up}. Easy requires < 800 m ascent and <= 25° track without >= 30° terrain; extreme requires sustained >= 43° track (or >= 150 m vertical >= 40°) with tour scale or >= 2,200 m at >= 38°.`;
}

export function explain(parts: TitleParts, reasons: NameReasons): string {
  const { objective, near, area } = parts;
  const { runs } = reasons.totals;
  const estimated = reasons.approx
    ? ' (The ground is not loaded yet: this is judged from the lengths of the legs.)'
    : '';
  const lines = [
    'Named from the route as you draw it. Type a name here to keep your own; clear the box to be named by the route again.',
    kindLine(parts, reasons) + estimated,
    shapeLine(parts, reasons),
    endsLine(parts),
  ];
  if (objective) {
    const where = objective.via === 'node' ? 'on the route' : 'at its highest point';
    lines.push(`Objective: ${objective.label} (the ${objective.kind} ${where}).`);
  }
  if (near) lines.push(`Nearest named place: ${near.label} (${km(near.d)}).`);
  if (area) lines.push(`Ski area: ${area}.`);
  lines.push(difficultyLine(parts));
  if (runs.length) {
    const told = runs
      .slice(0, MOST_RUNS)
      .map(({ name, difficulty }) =>
        difficulty ? `${name} (${RUN_GRADE[difficulty] ?? difficulty})` : name,
      );
    lines.push(`Marked runs: ${told.join(', ')}.`);
  }
  return lines.join('\n');
}
