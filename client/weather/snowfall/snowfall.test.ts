/*
 * Drives falling snow frame by frame without a GPU and checks what is drawn and how many flakes a
 * slow device keeps. The helper joins a renderer that logs its scenes, a clock for the retry and a
 * page that can be hidden; tests feed frame times and read the results. Ninety calm frames go
 * unmeasured and ninety more give one median, hence the sums of 90.
 */
import { Color, PerspectiveCamera, Scene, type Vector2 } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { skyUniforms } from '../../map/ports/sky.ts';
import { flakeField } from './flakes.ts';
import { RETRY_MS, Snowfall } from './snowfall.ts';

const ground = new Scene();
const camera = new PerspectiveCamera(50, 2, 5, 1e6);

function snowfall(count = 7000, fps = 60) {
  const clock = fakeRuntime();
  const buffer = { width: 800, height: 400 };
  const page = { hidden: false, addEventListener: () => {} };
  const drawn: ('ground' | 'screen')[] = [];
  const renderer = {
    autoClear: true,
    clear: () => {},
    getDrawingBufferSize: (size: Vector2) => size.set(buffer.width, buffer.height),
    render(scene: Scene) {
      drawn.push(scene === ground ? 'ground' : 'screen');
    },
    setRenderTarget: () => {},
  };
  const [onDisabled, onRestored] = [vi.fn(), vi.fn()];
  const uniforms = skyUniforms({ haze: new Color(), zenith: new Color() });
  const sky = { uniforms, defines: { SKY_OCT: 0 } };
  // Links at once, so a strength above 0 makes the snow active; frames of inactive snow are never
  // measured.
  const link = (_: unknown, linked: () => void) => linked();
  const options = { count, msaa: 0, fps, sky, link, onDisabled, onRestored };
  const snow = new Snowfall(renderer as never, options, { clock, page });
  snow.strength = 1;
  // Not 0: Snowfall reads a last time of 0 as no frame yet, so the frame after `frame(0)` would
  // count as a first one again.
  let now = 1000;
  /** Answers what a frame after so many milliseconds draws. */
  function frame(ms: number, isDirty = false): string {
    now += ms;
    drawn.length = 0;
    snow.frame(ground, camera, isDirty, now);
    return drawn.join(' ');
  }
  return {
    snow,
    buffer,
    frame,
    clock,
    page,
    onDisabled,
    onRestored,
    frames(n: number, ms: number) {
      for (let i = 0; i < n; i++) frame(ms);
    },
    shown: () => Math.min(count, snow.flakes.geometry.drawRange.count),
  };
}

test('the ground is drawn only when it has changed or its picture is lost', () => {
  const { snow, frame, buffer } = snowfall();
  expect(frame(16, true)).toBe('ground screen');
  expect(frame(16)).toBe('screen');
  buffer.width = 900;
  expect(frame(16)).toBe('ground screen');
  const freed = vi.fn();
  snow.target.addEventListener('dispose', freed);
  snow.release();
  snow.release();
  expect(freed).toHaveBeenCalledOnce();
  expect(frame(16)).toBe('ground screen');
  expect(frame(16)).toBe('screen');
});

test('a stall moves the snow by a tenth of a second', () => {
  const { snow, frame } = snowfall();
  frame(0);
  expect(snow.time).toBeCloseTo(0.016);
  frame(3000);
  expect(snow.time).toBeCloseTo(0.116);
});

test.each([
  [7000, [3500, 1750]],
  [2000, [1000, 500]],
])(
  'a slow device sees fewer of %i flakes, then none, and some again later',
  async (count, fewer) => {
    const { frames, shown, snow, clock, onDisabled, onRestored } = snowfall(count);
    // The budget is the greater of 34 ms and 1.6 × 1000 / 60 = 26.7 ms, so a median of 40 is too
    // slow. Later rounds take 90 frames, as a finished measurement keeps its warm-up.
    frames(90 + 90, 40);
    expect(shown()).toBe(fewer[0]);
    frames(90, 40);
    expect(shown()).toBe(fewer[1]);
    // 1750 is no more than a quarter of 7000, so this median switches the snow off instead of
    // halving it again.
    frames(90, 40);
    expect(snow).toMatchObject({ disabled: true, strength: 0, active: false });
    expect(onDisabled).toHaveBeenCalledWith(40);
    await clock.advance(RETRY_MS);
    expect(snow.disabled).toBe(false);
    expect(shown()).toBe(fewer[0]);
    expect(onRestored).toHaveBeenCalledOnce();
  },
);

// At 30 frames a second the budget is 1.6 × 33.3 = 53.3 ms, so 50 passes.
test.each<[string, number, (given: ReturnType<typeof snowfall>) => void]>([
  ['a phone keeps its own pace', 30, (given) => given.frames(400, 50)],
  [
    'a stall throws the measurement away',
    60,
    (given) => {
      // One sample short of a median. The 400 ms frame, being over 150, clears samples and
      // warm-up, so the second run falls one short too.
      given.frames(90 + 89, 40);
      given.frame(400);
      given.frames(90 + 89, 40);
    },
  ],
  [
    'a hidden page measures nothing',
    60,
    (given) => {
      given.page.hidden = true;
      given.frames(400, 40);
    },
  ],
])('%s', (_, fps, run) => {
  const given = snowfall(7000, fps);
  run(given);
  expect(given.shown()).toBe(7000);
});

test('a pan interrupts the measurement and loses none of it', () => {
  const { frame, frames, shown } = snowfall();
  frames(90 + 89, 40);
  // A dirty frame resets the warm-up but keeps the 89 samples: 90 frames pass unmeasured, and the
  // one after them completes the median.
  frame(40, true);
  frames(90, 40);
  expect(shown()).toBe(7000);
  frame(40);
  expect(shown()).toBe(3500);
});

test('while it is held nothing comes back, and afterwards all of it', async () => {
  const { frames, shown, snow, clock, onRestored } = snowfall();
  frames(90 + 3 * 90, 40);
  snow.setHold(true);
  await clock.advance(2 * RETRY_MS);
  expect(onRestored).not.toHaveBeenCalled();
  snow.setHold(false);
  expect(snow.disabled).toBe(false);
  expect(shown()).toBe(7000);
});

test('drift stays within the box for as long as the page runs', () => {
  const { snow, frames } = snowfall();
  // In 2,000 seconds the wind blows well over a kilometre, several boxes long. The slow frames
  // soon disable the snow, but its drift is still updated.
  frames(20_000, 100);
  const { x, y } = snow.flakes.material.uniforms.drift.value;
  expect(Math.min(x, y)).toBeGreaterThanOrEqual(0);
  expect(Math.max(x, y)).toBeLessThan(240);
});

test('the same snow falls on every visit', () => {
  const [first] = flakeField(1);
  expect(first).toBeCloseTo(((1_234_567 * 1_664_525 + 1_013_904_223) % 2 ** 32) / 2 ** 32, 6);
});
