// Why a tour has the title that it has, for whoever wants to change it.
import { number, t } from '../../core/language/i18n.ts';
import { reasonText } from './difficulty.ts';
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
  /** Metres between start and end. */
  readonly chord: number;
  /** Shares, 0 to 1. */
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
const endWords = (level: TourEnd['level']) =>
  ({
    1: t('on the route'),
    2: t('close by'),
    3: t('the lift or piste it starts or ends on'),
  })[level];
const MOST_RUNS = 4;

const ONE_DIGIT = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
const metres = (m: number) => `${number(Math.round(m))} m`;
const km = (m: number) => (m < 1000 ? metres(m) : `${number(m / 1000, ONE_DIGIT)} km`);
const percent = (share: number) => `${Math.round(100 * share)} %`;

function kindLine({ kind }: TitleParts, reasons: NameReasons): string {
  const { totals, ownShare, offShare } = reasons;
  const { own, lift, piste, off } = totals;
  switch (kind) {
    case 'tour':
      return lift > 0
        ? t(
            'Ski tour: you climb {own} on your own legs ({share} of all the climbing; {lift} is by lift).',
            { own: metres(own), share: percent(ownShare), lift: metres(lift) },
          )
        : t('Ski tour: you climb {own} on your own legs.', { own: metres(own) });
    case 'freeride':
      return t(
        'Freeride: {lift} climbed by lift, only {own} on your own legs, and {off} of the {all} skied is off-piste ({share}).',
        {
          lift: metres(lift),
          own: metres(own),
          off: metres(off),
          all: metres(off + piste),
          share: percent(offShare),
        },
      );
    case 'piste': {
      const beside = off > 0 ? t(', {off} off-piste', { off: metres(off) }) : '';
      return t('Piste day: {lift} climbed by lift and {piste} skied on marked runs{beside}.', {
        lift: metres(lift),
        piste: metres(piste),
        beside,
      });
    }
    case 'walk':
      return t('Walk: nothing but walking.');
    default:
      return t('Route: no skiing, skinning or lifts on it yet.');
  }
}

function shapeLine({ shape }: TitleParts, { chord }: NameReasons): string {
  if (shape === 'loop') return t('Loop: it comes back to its start another way.');
  if (shape === 'back') return t('There and back: it returns the way it came.');
  return t('One way: it ends {length} from where it starts.', { length: km(chord) });
}

function endsLine({ at, shape, start, finish }: TitleParts): string {
  if (at) {
    return t(
      'Placed by its ski area, {area} (the lifts and runs it uses), as nothing nearer is named.',
      { area: at },
    );
  }
  const told = (end: TourEnd | null) =>
    end ? `${end.label} (${endWords(end.level)})` : t('nothing named close enough');
  const last = shape === 'oneway' ? told(finish) : t('where it started');
  return t('Start: {start}. Finish: {finish}.', { start: told(start), finish: last });
}

function difficultyLine({ level }: TitleParts): string {
  if (!level) return t('Difficulty: not rated yet.');
  const word = t(level.word) + reasonText(level);
  return t('Difficulty: {word} (SAC scale {sac}).', { word, sac: t(level.sac) });
}

export function explain(parts: TitleParts, reasons: NameReasons): string {
  const { objective, near, area } = parts;
  const { runs } = reasons.totals;
  const estimated = reasons.approx
    ? ` ${t('(The ground is not loaded yet: this is judged from the lengths of the legs.)')}`
    : '';
  const lines = [
    t(
      'Named from the route as you draw it. Type a name here to keep your own; clear the box to be named by the route again.',
    ),
    kindLine(parts, reasons) + estimated,
    shapeLine(parts, reasons),
    endsLine(parts),
  ];
  if (objective) {
    const told = { place: objective.label, kind: t(objective.kind) };
    lines.push(
      objective.via === 'node'
        ? t('Objective: {place} (the {kind} on the route).', told)
        : t('Objective: {place} (the {kind} at its highest point).', told),
    );
  }
  if (near) {
    lines.push(
      t('Nearest named place: {place} ({length}).', { place: near.label, length: km(near.d) }),
    );
  }
  if (area) lines.push(t('Ski area: {area}.', { area }));
  lines.push(difficultyLine(parts));
  if (runs.length) {
    const told = runs
      .slice(0, MOST_RUNS)
      .map(({ name, difficulty }) =>
        difficulty ? `${name} (${t(RUN_GRADE[difficulty] ?? difficulty)})` : name,
      );
    lines.push(t('Marked runs: {runs}.', { runs: told.join(', ') }));
  }
  return lines.join('\n');
}
