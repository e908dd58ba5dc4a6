import { afterEach, expect, test, vi } from 'vitest';
import { fakeNeighbours } from '../../app/fake-neighbours.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { SpotReading } from '../spot-reading.ts';
import { installHover } from './hover.ts';
import { snowPart } from './hover-words.ts';

afterEach(() => vi.unstubAllGlobals());

function overMap({ slowNet = false, terrain = 'off' } = {}) {
  const element = (): object =>
    Object.assign(new EventTarget(), {
      classList: { toggle() {} },
      style: {},
      childNodes: [],
      append() {},
      replaceChildren() {},
      querySelector: () => null,
    });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('innerWidth', 1280);
  vi.stubGlobal('innerHeight', 800);
  vi.stubGlobal('document', { createElement: element });
  const runtime = fakeRuntime();
  const tourEd = {
    ...fakeNeighbours().tourEd,
    hoverInfo: () => (tourEd.lineKey ? 'halfway up' : null),
  };
  const read = vi.fn(async () => null);
  const ts = {
    frame: new Frame(REGIONS.alps.frame),
    surface: { finest: { ready: Promise.resolve(), levelAt: () => 13, read } },
    slopeAspectAt: () => null,
    sightHeightAt: () => 2000,
    finestResAt: () => 800,
    availableResAt: () => 30,
  };
  let move = (_: object) => {};
  let frame = (_: object) => {};
  const bubble = Object.assign(element(), { hidden: true });
  const host = {
    $: (id: string) => (id === 'bubble' ? bubble : element()),
    S: { ts, layer: 'off', terrain },
    env: { QUALITY: { slowNet }, labels: { hitTest: () => null, setHover() {} } },
    runtime,
    neighbours: {
      ...fakeNeighbours(),
      tourEd,
      skiAreas: { hoverAt() {}, hoverClear() {} },
      avalanche: { avyOvAt: () => null, avalancheHover: () => null },
    },
    map: {
      aimRay() {},
      isDragging: () => false,
      onMapEvent: (name: string, heard: typeof move) => name === 'pointermove' && (move = heard),
      pickAimed: () => ({ x: 0, z: 0, h: 2000 }),
      setMapCursor() {},
      view: { onFrame: (drawn: typeof frame) => void (frame = drawn) },
    },
  };
  const parts = { holdDepthScale() {}, groundOfDot: () => null };
  const hover = installHover(host as never, { reportingMap: () => false }, parts);
  return {
    bubble,
    hover,
    runtime,
    read,
    tourEd,
    move: (at: object) => move(at),
    draw: () => frame({}),
  };
}

test.each([
  ['reads the finest ground', false, 'off', true],
  ['reads nothing on a slow network', true, 'off', false],
  ['reads there what the danger is told by', true, 'avalanche', true],
])('a resting mouse %s', async (_, slowNet, terrain, reads) => {
  const { move, read, runtime } = overMap({ slowNet, terrain });
  move({ clientX: 0, clientY: 0, buttons: 0 });
  await runtime.advance(100);
  expect(read).not.toHaveBeenCalled();
  await runtime.advance(1000);
  expect(read.mock.calls.length > 0).toBe(reads);
});

test('what a tap has told of a tour goes with the tour', () => {
  const { bubble, draw, hover, tourEd } = overMap();
  tourEd.lineKey = Symbol('looked at');
  hover.tellTour({ clientX: 0, clientY: 0 });
  draw();
  expect(bubble.hidden).toBe(false);
  tourEd.lineKey = Symbol('drawn before');
  draw();
  expect(bubble.hidden).toBe(true);
});

test.each([
  ['a depth below the threshold', 'snow', 0.049, null],
  ['one at the threshold, as half floats have it', 'snow', 0.04998, 0.04998],
  ['a change where hardly any snow lies', 'powder', 0.01, -0.2],
] as const)('the pointer tells what the map draws: %s', (_, layer, depth, told) => {
  vi.stubGlobal('document', { createElement: () => ({ append() {} }) });
  const reading = { depth, change: -0.2 } as SpotReading;
  expect(snowPart({ layer, snowFloor: 5 }, reading).value).toBe(told);
});
