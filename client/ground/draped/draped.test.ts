import { type Mesh, Scene } from 'three';
import { expect, test, vi } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import type { DrapedPoly } from '../draped-line.ts';
import { Draped, type DrapedOptions } from './draped.ts';

vi.stubGlobal('innerWidth', 1440);
vi.stubGlobal('innerHeight', 900);

const frame = new Frame({ lon0: 0, lat0: 0, latRef: 0 });
const deg = (m: number) => m / frame.ky;
const NONE = () => Number.NaN;

/** A line to the east with a point every so many metres. */
function east(metres: number[], more: Partial<DrapedPoly> = {}): DrapedPoly {
  return { lon: metres.map(deg), lat: metres.map(() => 0), ...more };
}

function draped(polys: DrapedPoly[], ground: (x: number) => number, options?: DrapedOptions) {
  const layer = new Draped(new Scene(), options);
  layer.setData(polys);
  layer.place(frame, ground);
  return layer;
}

/** Heights of the triangles' corners, as the graphics card gets them. */
function cornerHeights(mesh: Mesh): number[] {
  return [mesh, ...(mesh.children as Mesh[])].flatMap(({ geometry }) => {
    const { start, count } = geometry.drawRange;
    const corners = Array.from(geometry.index?.array.slice(start, start + count) ?? []);
    return corners.map((vertex) => geometry.getAttribute('position').getY(vertex));
  });
}

test.each<[string, number[], Partial<DrapedPoly>, number[] | null]>([
  ['gaps', [Number.NaN, 5, Number.NaN, 9, Number.NaN], {}, [5, 5, 5, 9, 9]],
  ['no ground', [Number.NaN, Number.NaN, Number.NaN], {}, null],
  ['a file', [Number.NaN, Number.NaN, Number.NaN], { ele: [100, Number.NaN, 120] }, [100, 0, 120]],
  ['a tunnel', [1000, 3000, 3000, 3000, 1200], { chord: true }, [1000, 1050, 1100, 1150, 1200]],
])('heights drawn with %s', (_, ground, more, drawn) => {
  const line = east(
    ground.map((_, i) => 500 * i),
    more,
  );
  const layer = draped([line], (x) => ground[Math.round(x / 500)] as number);
  const hd = layer.polys[0]?.hd;
  expect(hd && Array.from(hd, Math.round)).toEqual(drawn);
  expect(layer.ready).toBe(drawn !== null);
});

test('one line without ground hides the others, unless they may come in parts', () => {
  const lines = [east([0, 100]), east([5000, 5100])];
  const ground = (x: number) => (x < 1000 ? 700 : Number.NaN);
  expect(draped(lines, ground).core.visible).toBe(false);
  const layer = draped(lines, ground, { partial: true });
  expect(layer.core.visible).toBe(true);
  expect(layer.redrape(() => 700)).toBe(true);
  expect(cornerHeights(layer.core)).toEqual(Array(12).fill(700));
});

test('new ground is drawn once it can be seen, however small its steps', () => {
  const layer = draped([east([0, 100])], () => 700);
  expect(layer.redrape(() => 700.2)).toBe(false);
  expect(layer.redrape(() => 700.4)).toBe(true);
  expect(cornerHeights(layer.core)[0]).toBeCloseTo(700.4, 3);
  expect(layer.redrape(NONE)).toBe(false);
  expect(layer.heightsOf(0)?.[0]).toBeCloseTo(700.4, 3);
});

test('dots wait until each has ground, and do not fade with the lines', () => {
  const layer = new Draped(new Scene());
  expect([layer.has, layer.redrape(() => 1)]).toEqual([false, false]);
  layer.setData(
    [east([0, 100])],
    [
      { lon: 0, lat: 0 },
      { lon: deg(900), lat: 0, kind: 1 },
    ],
  );
  layer.place(frame, (x) => (x < 500 ? 1 : Number.NaN));
  expect([layer.core.visible, layer.dots.visible]).toEqual([true, false]);
  layer.redrape(() => 1);
  expect(layer.dots.visible).toBe(true);
  expect(layer.setAlpha(0.004)).toBe(true);
  expect([layer.core.visible, layer.dots.visible]).toEqual([false, true]);
});

test.each([
  [0.5, 0.504, false],
  [0.012, 0.009, true],
])('fading from %f to %f', (from, to, changes) => {
  const layer = draped([east([0, 100])], () => 1);
  layer.setAlpha(from);
  expect(layer.setAlpha(to)).toBe(changes);
});

test('what glows follows the ground, through it where the line runs below', () => {
  const layer = draped([east([0, 100]), east([0, 100], { chord: true })], () => 1);
  const both = [0, 1, 7];
  expect(layer.setHighlight(both)).toBe(true);
  expect(layer.setHighlight(both)).toBe(false);
  expect([layer.glow.visible, layer.tunGlow.visible]).toEqual([true, true]);
  layer.redrape(() => 50);
  expect(cornerHeights(layer.glow)).toEqual(Array(6).fill(50));
  layer.setData([]);
  expect([layer.hlOn, layer.glow.visible, layer.core.visible]).toEqual([false, false, false]);
});

test('lines are gone before the ground is fully hazed', () => {
  const shared = { fogNear: { value: 9000 }, fogFar: { value: 50_000 } };
  const layer = new Draped(new Scene(), { fog: { ts: () => ({ shared }), near: 1, far: 1.12 } });
  layer.setData([east([0, 100])]);
  layer.shared.curvA.value.w = 0.5;
  layer.frame(100, 100, 1, 1);
  expect(layer.shared.fadeFar.value).toBe(49_000);
  expect(layer.shared.curvA.value.w).toBe(0);
  shared.fogFar.value = 0.97e9;
  layer.frame(100, 100, 1, 1);
  expect(layer.shared.fadeFar.value).toBeCloseTo(1.12 * 0.97e9);
});

test('lines that come between a frame and its drawing are as wide as ever', () => {
  const { core, shared } = draped([east([0, 100])], () => 700);
  expect(core.visible).toBe(true);
  expect(shared.res.value.toArray()).toEqual([1440, 900]);
});

const hump = (x: number) => 700 + 6 * Math.exp(-(((x - 50) / 15) ** 2));

test('the surface cut lifts a line over a hump, and remembers it', () => {
  const line = east([0, 100]);
  const layer = draped([line], hump);
  const heightAt = vi.fn(hump);
  const ground = { heightAt, tol: 2, epoch: 'a' };
  expect(layer.cutStep(ground)).toEqual({ done: true, changed: true });
  expect(Math.max(...cornerHeights(layer.core))).toBeGreaterThan(705);
  const cut = layer.polys[0];
  expect(cut?.lon.length).toBe(cut?.h.length);
  expect(frame.toWorld(cut?.lon[1] as number, 0)[0]).toBeCloseTo(cut?.x?.[1] as number, 2);

  layer.setData([line]);
  layer.place(frame, hump);
  heightAt.mockClear();
  layer.cutStep(ground);
  expect(heightAt).toHaveBeenCalledTimes(cut?.h.length as number);
  // Level ground at last: the points put in are gone again, in the picture too.
  expect(layer.cutStep({ heightAt: () => 700, tol: 2, epoch: 'b' }).changed).toBe(true);
  expect(cornerHeights(layer.core)).toEqual(Array(6).fill(700));
});

test('a cut line keeps the elevations of its file where another frame has no ground', () => {
  const layer = draped([east([0, 100], { ele: [10, 20] })], hump);
  layer.cutStep({ heightAt: hump, tol: 2, epoch: 1 });
  layer.place(new Frame({ lon0: 1, lat0: 0, latRef: 0 }), NONE);
  expect(Array.from(layer.polys[0]?.hd ?? [])).toEqual([10, 20]);
});

test('a slice cuts one line at least, and a new list starts at its first', () => {
  const layer = new Draped(new Scene());
  const ground = { heightAt: hump, tol: 2, epoch: 1 };
  expect(layer.cutStep(ground)).toEqual({ done: true, changed: false });
  layer.setData([east([0, 100]), east([0, 100]), east([0, 100], { offsets: [3, 3] })]);
  layer.place(frame, hump);
  expect(layer.cutStep(ground, null, 0)).toEqual({ done: false, changed: true });
  expect(layer.polys.map(({ h }) => h.length > 2)).toEqual([true, false, false]);
  layer.setData([east([0, 100])]);
  expect(layer.cutStep(ground, null, 0)).toEqual({ done: true, changed: false });
  layer.place(frame, hump);
  expect(layer.cutStep(ground, null, 0)).toEqual({ done: true, changed: true });
});

test('lines cut in slices are drawn like lines cut at once, and a long one takes several', () => {
  const lines = [0, 1, 2, 3, 4, 5].map((i) => east([1000 * i, 1000 * i + 90 + i]));
  lines.splice(3, 0, east(Array.from({ length: 750 }, (_, i) => 6000 + 60 * i)));
  // So rough that the points outgrow the room made for them.
  const ground = (x: number) => (x % 7000) + hump(x % 1000) + 9 * Math.sin(x / 4);
  const [slowly, atOnce] = [draped(lines, ground), draped(lines, ground)];
  const heightAt = vi.fn(ground);
  const provider = { heightAt, tol: 0.5, epoch: 1 };
  atOnce.cutStep(provider, null, 1e9);
  const heights = cornerHeights(atOnce.core).sort();
  expect(heights.length).toBeGreaterThan(6 * 2500);
  // The second time the points are remembered, and only their heights read.
  for (let time = 0; time < 2; time++) {
    for (let done = false; !done; ) {
      heightAt.mockClear();
      done = slowly.cutStep(provider, null, 0).done;
      expect(heightAt.mock.calls.length).toBeLessThan(500);
    }
    expect(cornerHeights(slowly.core).sort()).toEqual(heights);
    expect(slowly.core.children).toEqual([]); // in one go, not page by page
    slowly.setData(lines);
    slowly.place(frame, ground);
  }
});

test('new ground that lands between two slices is drawn at once', () => {
  const rough = (x: number) => 700 + 9 * Math.sin(x / 4);
  const metres = Array.from({ length: 20 }, (_, i) => 60 * i);
  const layer = draped(
    Array.from({ length: 9 }, () => east(metres)),
    rough,
  );
  for (let slice = 1, done = false; !done; slice++) {
    done = layer.cutStep({ heightAt: rough, tol: 0.5, epoch: 1 }, null, 0).done;
    layer.redrape(() => slice);
    expect(new Set(cornerHeights(layer.core))).toEqual(new Set([slice]));
  }
});

test('lines that change while nobody sees them come back part by part, on their new ground', () => {
  const long = () => east(Array.from({ length: 6000 }, (_, i) => i));
  const layer = draped([long(), long(), long()], () => 700, { askFrame() {} });
  layer.setAlpha(1);
  while (layer.showMore());
  const all = cornerHeights(layer.core).length;
  layer.setAlpha(0);
  layer.redrape(() => 900);
  layer.setAlpha(1);
  const drawn = [cornerHeights(layer.core)];
  while (layer.showMore()) drawn.push(cornerHeights(layer.core));
  expect(drawn.map(({ length }) => length)).toEqual([0, all / 3, (2 * all) / 3, all]);
  expect(new Set(drawn.flat())).toEqual(new Set([900]));
});

test('whatever is added to a layer later stays under the next layer', () => {
  const long = east(Array.from({ length: 20_000 }, (_, i) => i));
  const below = draped([long, long], () => 1);
  const above = draped([east([0, 100])], () => 1);
  const orders = [below.core, ...below.core.children].map(({ renderOrder }) => renderOrder);
  expect(orders).toHaveLength(2);
  expect(Math.max(...orders)).toBeLessThan(above.core.renderOrder);
});
