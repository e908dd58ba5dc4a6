// Asks how deep the snow is: where the person stands, and across the square.
import { button, h } from '../../core/dom.ts';
import type { Payload } from '../record/field-report.ts';
import { chip, hint, note, sendButton, stepper } from '../sheet/pieces.ts';
import { testChip } from '../sheet/test-chip.ts';
import type { Desk, Form, Screen, View } from '../sheet/view.ts';
import { MARKS, type Mark, markOr, maxV, seedSnow, setMark } from './snow-marks.ts';
import { boxSVG, MARK_COLOURS } from './snow-plot.ts';

const LABELS: Readonly<Record<Mark, string>> = {
  you: 'Here',
  lo: 'Min',
  hi: 'Max',
  pow: 'Pow here',
};

/**
 * The marks start from the forecast and follow the ground under the cross until the first edit.
 * From then on they belong to the person: a new reading no longer replaces them, and the form may
 * be sent.
 */
export function createSnowForm(desk: Desk, back: () => void): View {
  let marks = seedSnow(desk.ground.model.depthCm);
  let active: Mark = 'you';
  let hasReached = true;
  let isEdited = false;
  let page = 1;

  const form: Form = {
    error: '',
    answer(): Payload | null {
      // Min and max alone are not enough: one of the two depths at the person's own place must be
      // there. This test comes before the one for edits, so a blank form asks for a depth and does
      // not speak of starting numbers.
      if (marks.you === null && marks.pow === null) {
        form.error = 'Give at least the depth where you stand, or the pow depth';
      } else if (!isEdited) {
        form.error = 'Change at least one value first: these are only the starting numbers';
      } else {
        const { you, lo, hi, pow } = marks;
        const depths = { you_cm: you, lo_cm: lo, hi_cm: hi, pow_cm: pow };
        const snow = { reached_ground: hasReached, ...depths, method: null, edited: true };
        return { kind: 'snow', snow };
      }
      // Either refusal turns to the first page, where the depths can be set.
      page = 1;
      return null;
    },
  };

  const valueText = (mark: Mark) => (marks[mark] === null ? '–' : `${marks[mark]} cm`);

  function turnTo(next: number): void {
    page = next;
    desk.repaint();
  }

  // Edits of the answer go through here, because the edited flag decides both whether the form can
  // be filed and whether a new ground reading may overwrite the marks. An old error is dropped at
  // the same time.
  function change(edit: () => void): void {
    edit();
    isEdited = true;
    form.error = '';
  }

  function measurePage(): Node[] {
    const plot = h('div', '', boxSVG(marks));
    // The value labels are made once per build and shared: the chips hold them, and the setter
    // below rewrites their text in place.
    const values = new Map(MARKS.map((mark) => [mark, h('span', '', valueText(mark))]));
    const slider = h('input', 'rp-slider');
    // The range must be set before the value. A range input starts with a maximum of 100 and would
    // cut a depth of 250 down to it.
    Object.assign(slider, { type: 'range', min: '0', max: String(maxV(active)), step: '1' });
    slider.value = String(markOr(marks, active));
    slider.ariaLabel = 'depth in centimetres';
    /** The mark had no value before the slider was dragged. Keys change it step by step, and mean the same mark. */
    let wasBlank = false;

    /** A press or a drag goes on: nothing that it holds may leave the page. */
    function set(cm: number): void {
      change(() => {
        marks = setMark(marks, active, cm);
      });
      // Only the drawing and the texts change here. A repaint would build a new slider and take
      // the old one from under the finger.
      plot.replaceChildren(boxSVG(marks));
      // All four labels are renewed, since moving one mark can push others: with 120 here,
      // dragging the minimum to 150 lifts here to 150 as well.
      for (const [mark, value] of values) value.textContent = valueText(mark);
      // Writes back the bounded number, so a step below 0 leaves the slider at 0.
      slider.value = String(marks[active]);
    }

    // Has to be noted before the first input event, which already fills the mark.
    slider.addEventListener('pointerdown', () => {
      wasBlank = marks[active] === null;
    });
    slider.addEventListener('input', () => set(Number(slider.value)));
    // The drag has ended, so a repaint is possible again. With no forecast, setting here leads on
    // to the minimum and then to the maximum; the pow depth is not in that list, so it is never
    // chosen by itself.
    slider.addEventListener('change', () => {
      const next = (['you', 'lo', 'hi'] as const).find((mark) => marks[mark] === null);
      if (wasBlank && next) active = next;
      desk.repaint();
    });

    const chips = MARKS.map((mark) => {
      const choose = chip(LABELS[mark], mark === active, () => {
        active = mark;
        desk.repaint();
      });
      choose.style.setProperty('--mark', MARK_COLOURS[mark]);
      choose.append(values.get(mark)!);
      return choose;
    });
    return [
      chip("Didn't reach the ground", !hasReached, () => {
        // This counts as an edit, so the starting numbers can be sent once it has been pressed.
        change(() => {
          hasReached = !hasReached;
        });
        desk.repaint();
      }),
      plot,
      h('div', 'rp-marks', ...chips),
      stepper(['1 cm less', '1 cm more'], slider, (side, by) =>
        desk.hold(side, () => set(markOr(marks, active) + by)),
      ),
    ];
  }

  function exactly(): void {
    const { you, lo, hi } = marks;
    if (you === null) {
      form.error = 'Set the depth right where you stand first';
      page = 1;
    } else {
      // Works as a switch. With 120 here and a range of 110 to 130, the first press makes both
      // ends 120; the second blanks them and does not bring the old range back.
      const same = lo === you && hi === you ? null : you;
      change(() => {
        marks = { ...marks, lo: same, hi: same };
      });
    }
    desk.repaint();
  }

  const wordsPage = (): Node[] => [
    note(
      "The model predicts the square's average, not one spot. Here = where you stand; Min / Max = shallowest and deepest in the square; Pow here = loose snow where you stand. Leave out what you don't know.",
    ),
    hint(
      'Min and max tell the model how sure you are: narrow reads as precise and it will fit to it, wide as "no idea". Tighten fully only when certain, e.g. bare ground.',
    ),
    chip(
      'Exactly this everywhere',
      marks.you !== null && marks.lo === marks.you && marks.hi === marks.you,
      exactly,
    ),
    testChip(desk),
  ];

  return {
    build(): Screen {
      const isFirst = page === 1;
      const turn = isFirst
        ? button('Next', 'btn', () => turnTo(2))
        : button('Back', 'btn', () => turnTo(1));
      return {
        title: 'Snow depth here',
        half: page,
        back: { go: () => (isFirst ? back() : turnTo(1)) },
        page: isFirst ? measurePage() : wordsPage(),
        // Most people have nothing to add on the second page.
        foot: [turn, sendButton('Send', () => void desk.file(form))],
        error: form.error,
      };
    },
    // False tells the caller that nothing on this screen changed. Before any edit the marks are
    // seeded anew, and true asks for the screen to follow.
    groundRead() {
      if (isEdited) return false;
      marks = seedSnow(desk.ground.model.depthCm);
      return true;
    },
  };
}
