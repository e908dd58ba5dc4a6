// The four depths of a snow report, and how they make way for each other. Centimetres; null is blank. Pure.

export const MARKS = ['you', 'lo', 'hi', 'pow'] as const;
export type Mark = (typeof MARKS)[number];
export type SnowMarks = Readonly<Record<Mark, number | null>>;

/** Where the axis of depths ends. */
export const DEEPEST_CM = 400;
const DEEPEST_POW_CM = 150;
/** To either side of the forecast's own number. */
const SPREAD_CM = 10;
const FRESH_CM = 50;
const FRESH_POW_CM = 25;

export const maxV = (mark: Mark) => (mark === 'pow' ? DEEPEST_POW_CM : DEEPEST_CM);

const within = (value: number, top: number) => Math.min(top, Math.max(0, Math.round(value)));

/** Starts from the forecast: whoever only nudges one number still gives a full answer. */
export function seedSnow(modelCm: number | null): SnowMarks {
  if (modelCm === null) return { you: null, lo: null, hi: null, pow: null };
  const you = within(modelCm, DEEPEST_CM);
  const [lo, hi] = [you - SPREAD_CM, you + SPREAD_CM].map((cm) => within(cm, DEEPEST_CM));
  return { you, lo, hi, pow: null };
}

/** A mark, or where it starts from while it is blank. */
export function markOr(marks: SnowMarks, mark: Mark): number {
  const fresh = mark === 'pow' ? Math.min(FRESH_POW_CM, marks.you ?? FRESH_POW_CM) : FRESH_CM;
  return marks[mark] ?? fresh;
}

/** Least, here and most stay in order, with the loose snow no deeper than all: the changed mark prevails. */
function fixSnow(marks: SnowMarks, changed: Mark): SnowMarks {
  let { you, lo, hi, pow } = marks;
  if (you !== null) {
    if (changed === 'lo' && lo !== null) you = Math.max(you, lo);
    if (changed === 'hi' && hi !== null) you = Math.min(you, hi);
    if (pow !== null && pow > you) {
      if (changed === 'pow') you = pow;
      else pow = you;
    }
    if (lo !== null) lo = Math.min(lo, you);
    if (hi !== null) hi = Math.max(hi, you);
  }
  if (lo !== null && hi !== null) {
    if (changed === 'lo') hi = Math.max(hi, lo);
    else lo = Math.min(lo, hi);
  }
  return { you, lo, hi, pow };
}

export const setMark = (marks: SnowMarks, mark: Mark, cm: number): SnowMarks =>
  fixSnow({ ...marks, [mark]: within(cm, maxV(mark)) }, mark);
