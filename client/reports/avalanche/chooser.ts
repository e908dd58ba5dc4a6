// What somebody can tell of avalanches: nothing moved, something slid, or a test.
import { number } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';
import type { TerrainReading } from '../record/field-report.ts';
import { chip, line, note, sendButton } from '../sheet/pieces.ts';
import { testChip } from '../sheet/test-chip.ts';
import type { Desk, Form, View } from '../sheet/view.ts';
import { createSlide } from './slide.ts';
import { createSlopeTest } from './slope-test.ts';

/**
 * Needs a terrain reading, so callers test for null first, as ground() does before it adds the
 * elevation.
 */
export const facingText = ({ slope_deg, aspect_deg }: TerrainReading) =>
  `${slope_deg}° · ${compass8(aspect_deg)}`;

/**
 * Each chip makes its view at the tap, so a form that is left and opened again starts blank. All
 * three get `here` as their way back, which shows this same chooser again.
 */
export function createChooser(desk: Desk, back: () => void): View {
  // May name `chooser` before it is defined, because it runs only on a later tap.
  const here = () => desk.show(chooser);
  const chooser: View = {
    build: () => ({
      title: 'Avalanche',
      back: { go: back },
      page: [
        chip(
          'No signs of instability',
          null,
          () => desk.show(createNoSigns(desk, here)),
          'Nothing moved, no whumpfing or cracks where I walked.',
        ),
        chip(
          'It already slid here',
          null,
          () => desk.show(createSlide(desk, here)),
          'Something released. Tell us how big and where you are.',
        ),
        chip(
          'Test it',
          null,
          () => desk.show(createSlopeTest(desk, here)),
          'Measure the slope with the phone, add a column test.',
        ),
      ],
    }),
  };
  return chooser;
}

/** One tap is the whole report. */
function createNoSigns(desk: Desk, back: () => void): View {
  // Null means not answered yet. False is a full answer, so checks must compare with null and not
  // test for truth.
  let hasDug: boolean | null = null;
  const form: Form = {
    error: '',
    // Gives the payload, or null with the reason left in `error`, which build() puts on the page.
    // A tap on "Didn't dig" gives { dug: false }.
    answer() {
      if (hasDug !== null) return { kind: 'avy_nosigns', avy: { dug: hasDug } };
      form.error = 'Say whether you dug a column test';
      return null;
    },
  };

  // Choosing and sending are one tap. `hasDug` has to be set before the form is filed, since
  // answer() reads it, and the old error is cleared so that it does not outlast the choice.
  function digChip(text: string, isDug: boolean): HTMLElement {
    const dig = chip(text, hasDug === isDug, () => {
      hasDug = isDug;
      form.error = '';
      void desk.file(form);
    });
    dig.classList.add('rp-send');
    return dig;
  }

  // Reads desk.ground anew at each build, so the line follows what the desk holds when the page is
  // painted. Without terrain it shows a dash, and the report can still be sent.
  function ground(): string {
    const { dem } = desk.ground;
    return dem ? `${facingText(dem)} · ${number(dem.elev_m)} m` : '–';
  }

  return {
    // The elements are made afresh each time. What was chosen lives in the closure around them and
    // survives a repaint.
    build() {
      const digs = document.createElement('div');
      digs.className = 'rp-chips';
      digs.append(digChip("Didn't dig", false), digChip('Dug a column test', true));
      const question = document.createElement('h3');
      question.textContent = 'Did you dig? Tap to send';
      return {
        title: 'No signs of instability',
        back: { go: back },
        page: [
          question,
          digs,
          note(
            'This records what you saw where you walked. It is not a stability rating, and a slope can release with no warning.',
          ),
          testChip(desk),
          line('Sent with the square', ground()),
        ],
        foot: [sendButton('Send observation', () => void desk.file(form))],
        error: form.error,
      };
    },
    groundRead: () => true,
  };
}
