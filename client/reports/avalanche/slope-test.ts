// The slope of a stability test: the terrain model's, typed, or measured with the phone lying on the snow.
import { button, h } from '../../core/dom.ts';
import type { TestAnswer } from '../record/field-report.ts';
import { hint, nextButton, stepper } from '../sheet/pieces.ts';
import type { Desk, View } from '../sheet/view.ts';
import { bubbleSVG, slopeZone } from './bubble-level.ts';
import { createColumnTest } from './column-test.ts';
import { createTilt, type TiltSample } from './tilt-sensor.ts';

/** Where typing starts from. */
const FRESH_DEG = 30;

/**
 * For 'dem' the degrees are null and the source says it all; 'typed' and 'phone' carry the number.
 */
export type MeasuredSlope = Pick<TestAnswer, 'slope_measured_deg' | 'slope_source'>;

/**
 * One figure, `slopeDeg`, serves three sources, and `source` says whose it is. Changes of source,
 * lock, permission or visibility go through listen(), which decides whether the sensor runs.
 */
export function createSlopeTest(desk: Desk, back: () => void): View {
  const { dem } = desk.ground;
  const demDeg = dem?.slope_deg ?? null;
  // Without terrain the form opens on typing with no figure, and measured() is null until the
  // first step: one degree more gives 31.
  let source: TestAnswer['slope_source'] = dem ? 'dem' : 'typed';
  let slopeDeg = demDeg;
  let isLocked = false;
  let isShown = false;
  // The drawing now on the page. Each build in phone mode makes a new one, and `last` puts its
  // bubble back where it was.
  let level: ReturnType<typeof bubbleSVG> | null = null;
  let last: TiltSample | null = null;
  // One element for the life of the view, put into each new page, so paintFigure() can change it
  // without a repaint.
  const figure = h('output', 'rp-slope');

  function paintFigure(): void {
    figure.textContent = slopeDeg === null ? '–' : `${slopeDeg}°`;
    figure.style.color = slopeZone(slopeDeg);
  }

  // Samples come too often for a repaint, so they move the bubble and rewrite the figure directly.
  const tilt = createTilt((sample) => {
    last = sample;
    slopeDeg = Math.round(sample.tiltDeg);
    level?.move(sample);
    paintFigure();
  });
  /** Listens only while the phone measures. */
  function listen(): void {
    // Can be called at any time and any number of times: a second start adds no listener, and
    // stopping a stopped sensor does nothing.
    if (isShown && source === 'phone' && !isLocked && !tilt.needsPermission) tilt.start();
    else tilt.stop();
  }

  function choose(next: typeof source): void {
    // Typing goes on from the present figure, so a measured 34° starts it at 34, and with no
    // figure at all it starts at 30. The phone starts from null, so that an older number cannot
    // pass for a measurement before the first sample.
    const start = { dem: demDeg, typed: slopeDeg ?? demDeg ?? FRESH_DEG, phone: null };
    slopeDeg = start[next];
    source = next;
    isLocked = false;
    last = null;
    listen();
    desk.repaint();
  }

  // Locking stops the sensor and so freezes the figure. Unlocking keeps the old figure until the
  // next sample replaces it.
  function lock(is: boolean): void {
    isLocked = is;
    listen();
    desk.repaint();
  }

  async function allow(): Promise<void> {
    const isAllowed = await tilt.requestPermission();
    if (!isAllowed) desk.toast('motion sensor permission was refused: use Type it');
    // After a refusal needsPermission is still true, so this leaves the sensor stopped and the
    // repaint shows the same button again.
    listen();
    desk.repaint();
  }

  function sources(): HTMLElement {
    const tab = (name: typeof source, text: string) => {
      const each = button(text, source === name ? 'on' : '', () => choose(name));
      each.ariaPressed = String(source === name);
      return each;
    };
    const ofDem = tab('dem', demDeg === null ? 'DEM' : `Use DEM ${demDeg}°`);
    ofDem.disabled = demDeg === null;
    const all = h('div', 'seg rp-seg', ofDem, tab('phone', 'Measure'), tab('typed', 'Type it'));
    all.role = 'group';
    all.ariaLabel = 'slope source';
    return all;
  }

  function phoneButton(): HTMLElement {
    if (tilt.needsPermission) return button('Enable motion sensor', 'btn', () => void allow());
    return isLocked
      ? button('Measure again', 'btn', () => lock(false))
      : button('Lock reading', 'btn', () => lock(true));
  }

  function reading(): Node[] {
    if (source === 'typed') {
      const type = (by: number) => () => {
        // Held between 0 and 90 degrees.
        slopeDeg = Math.min(90, Math.max(0, (slopeDeg ?? FRESH_DEG) + by));
        paintFigure();
      };
      return [
        stepper(['1 degree less', '1 degree more'], figure, (side, by) =>
          desk.hold(side, type(by)),
        ),
        hint('Hold a button to run. From an inclinometer or a pole.'),
      ];
    }
    if (source === 'phone') {
      level = bubbleSVG();
      if (last) level.move(last);
      return [
        h('div', 'rp-level', level.drawing, figure),
        phoneButton(),
        hint('Lay the phone flat on the snow, screen up, and let the bubble settle.'),
      ];
    }
    // A `res_m` of 5 reads "5 m terrain model"; without one the size is left out.
    const fineness = dem?.res_m ? `${Math.round(dem.res_m)} m ` : '';
    return [
      figure,
      hint(
        `From the ${fineness}terrain model under the square. For the real slope under your skis use Measure or Type it.`,
      ),
    ];
  }

  /** Null before anything was measured. */
  const measured = (): MeasuredSlope | null =>
    slopeDeg === null
      ? null
      : { slope_measured_deg: source === 'dem' ? null : slopeDeg, slope_source: source };

  // Made once, not at each "next", so its answers are kept while somebody goes back to correct the
  // slope. `view` is defined below, which works because the arrow runs later.
  const columnTest = createColumnTest(desk, measured, () => desk.show(view));
  const view: View = {
    build() {
      paintFigure();
      return {
        title: 'Test it · slope',
        aside: '1 of 2',
        back: { go: back },
        page: [sources(), ...reading()],
        foot: [nextButton(() => desk.show(columnTest))],
      };
    },
    enter() {
      isShown = true;
      listen();
    },
    // The flag has to change before listen() reads it; the sensor then stops while another view is
    // shown.
    leave() {
      isShown = false;
      listen();
    },
  };
  return view;
}
