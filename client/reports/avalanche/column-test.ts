// What a column test of the snowpack showed, and the day's red flags.
import { h } from '../../core/dom.ts';
import type { TestAnswer } from '../record/field-report.ts';
import { chipRow, choices, createPages, hint, sendButton, stepper } from '../sheet/pieces.ts';
import { testChip } from '../sheet/test-chip.ts';
import type { Desk, Form, View } from '../sheet/view.ts';
import type { MeasuredSlope } from './slope-test.ts';

type Test = TestAnswer['test'];
type Result = NonNullable<TestAnswer['result']>;
type Flag = NonNullable<TestAnswer['flags']>[number];

const TEST = choices<Test>(['none', 'No test'], ['ect', 'ECT'], ['ct', 'CT']);
/**
 * The results each test can have. The first of a list is chosen when its test is picked, so the
 * order matters: ECT starts at 'ectp', CT at 'ctv'. The empty list of 'none' leaves the result
 * null.
 */
const RESULTS = {
  none: choices<Result>(),
  ect: choices<Result>(
    ['ectp', 'ECTP', 'propagated'],
    ['ectn', 'ECTN', 'no propagation'],
    ['ectx', 'ECTX', 'no fracture'],
  ),
  ct: choices<Result>(
    ['ctv', 'CTV', 'very easy'],
    ['cte', 'CTE', 'easy'],
    ['ctm', 'CTM', 'moderate'],
    ['cth', 'CTH', 'hard'],
    ['ctn', 'CTN', 'no result'],
  ),
};
const FLAG = choices<Flag>(
  ['whumpfing', 'Whumpfing'],
  ['shooting_cracks', 'Shooting cracks'],
  ['recent_avalanche', 'Recent avalanche'],
  ['none_seen', 'None seen'],
);

/** The column has not broken. */
const UNBROKEN: readonly (Result | null)[] = [null, 'ectx', 'ctn'];

/** A blank count starts here at its first step, and ends there. */
const TAPS = { first: 10, most: 60 };
/**
 * In centimetres. The lower end is not here: stepFrom stops every count at 1.
 */
const WEAK_LAYER = { first: 30, most: 400 };

/**
 * A blank count takes `first` whichever button was pressed, so null and -1 give 10 taps, not 9.
 * After that the sum is held between 1 and `most`: 60 and +1 stay 60, 1 and -1 stay 1.
 */
export const stepFrom = (value: number | null, by: number, { first, most }: typeof TAPS) =>
  value === null ? first : Math.min(most, Math.max(1, value + by));

/** Having seen none excludes the others; null leaves the question open. */
export function toggleFlag(flags: readonly Flag[] | null, flag: Flag): readonly Flag[] | null {
  // Makes a new list and leaves the given one as it was. An emptied list becomes null, so taking
  // back the last flag is the same as never having answered.
  const had = flags ?? [];
  if (flag === 'none_seen') return had.includes(flag) ? null : [flag];
  // Also drops the flag itself, so adding it cannot double it, and `others` is already the answer
  // when it is being taken off. From ['none_seen'], 'whumpfing' leaves ['whumpfing'].
  const others = had.filter((each) => each !== 'none_seen' && each !== flag);
  const has = had.includes(flag) ? others : [...others, flag];
  return has.length > 0 ? has : null;
}

/**
 * The second half of the slope test: a page for the column and one for the flags, with their
 * answers kept here between paints. `measured` is a function because the slope can still change
 * after this view was made; it is asked at the moment of answering.
 */
export function createColumnTest(
  desk: Desk,
  measured: () => MeasuredSlope | null,
  back: () => void,
): View {
  let test: Test = 'none';
  let result: Result | null = null;
  let taps: number | null = null;
  let weakLayerCm: number | null = null;
  let flags: readonly Flag[] | null = null;
  const pages = createPages(desk, back);

  const form: Form = {
    error: '',
    answer() {
      const slope = measured();
      if (!slope) {
        form.error = 'Take a slope reading first';
        return null;
      }
      // Taps and depth belong to a fracture, so they are sent as null without one. With 14 taps
      // counted, a switch to 'ectx' sends null, yet the 14 stays in `taps` and returns when the
      // result is 'ectp' again. No test means a null result, which counts as unbroken too.
      const isBroken = !UNBROKEN.includes(result);
      const fracture = {
        taps: isBroken ? taps : null,
        weak_layer_cm: isBroken ? weakLayerCm : null,
      };
      return { kind: 'avy_test', avy: { ...slope, test, result, ...fracture, flags } };
    },
  };

  // A step rewrites the text of the output in place and asks for no repaint, so the buttons under
  // the finger stay the same elements while a press is held. `text` is called again after each
  // step because the count lives with the caller.
  function counter(question: string, text: () => string, step: (by: number) => void): HTMLElement {
    const value = h('output', 'rp-count', text());
    const steps = stepper(['less', 'more'], value, (side, by) =>
      desk.hold(side, () => {
        step(by);
        value.textContent = text();
      }),
    );
    steps.role = 'group';
    steps.ariaLabel = question;
    return h('section', '', h('h3', '', question), steps);
  }

  const testPage = (): Node[] => [
    chipRow(
      'Column test · 30 cm girth',
      TEST,
      (word) => test === word,
      (word) => {
        test = word;
        // The results of one test mean nothing in the other, so changing the test replaces the
        // result at once. Taps and depth are kept.
        result = RESULTS[word][0]?.word ?? null;
        desk.repaint();
      },
    ),
    ...(test === 'none'
      ? []
      : [
          chipRow(
            'Result',
            RESULTS[test],
            (word) => result === word,
            (word) => {
              result = word;
              desk.repaint();
            },
          ),
          counter(
            'Taps to fracture',
            () => String(taps ?? '–'),
            (by) => {
              taps = stepFrom(taps, by, TAPS);
            },
          ),
          counter(
            'Weak layer depth',
            () => (weakLayerCm === null ? '–' : `${weakLayerCm} cm`),
            (by) => {
              weakLayerCm = stepFrom(weakLayerCm, by, WEAK_LAYER);
            },
          ),
        ]),
  ];

  const flagsPage = (): Node[] => [
    chipRow(
      'Red flags today',
      FLAG,
      (word) => flags?.includes(word) ?? false,
      (word) => {
        flags = toggleFlag(flags, word);
        desk.repaint();
      },
    ),
    testChip(desk),
    hint('For model training only. Not a safety assessment: read the official avalanche bulletin.'),
  ];

  return {
    build: () => ({
      title: 'Test it · snowpack',
      ...pages.frame(sendButton('Send observation', () => void desk.file(form))),
      page: pages.isFirst() ? testPage() : flagsPage(),
      error: form.error,
    }),
    // An error about a lacking slope is mended on the page before this one, so it must not still
    // be there on return.
    leave() {
      form.error = '';
    },
  };
}
