/*
 * Drives the controller for ski areas through a fake map, with square outlines instead of real
 * files. Each test builds its own map with `setUp`, then taps, hovers, opens by name or address,
 * or draws frames, and reads the result from the return values, from the log `did` or from the
 * meshes in the scene. Areas are there only after a load, so tests that tap or hover await one
 * first. Time stands still until a test advances the fake clock.
 */
import type { Mesh, ShaderMaterial } from 'three';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeLineApi } from '../lines/fake-line-api.ts';
import type { SkiAreaRecord } from './ski-area.ts';
import { createSkiAreas } from './ski-areas.ts';

const AT = [11, 47] as const;

/** A square around a point, with sides of so many degrees. */
function record(name: string, side: number, more: Partial<SkiAreaRecord> = {}): SkiAreaRecord {
  const [lon, lat] = more.c ?? AT;
  const half = side / 2;
  const units = Math.round(side * 10_000);
  // Rounding removes what subtraction in floating point leaves over. For a side of 0.02 around 11,
  // 47 the corner is 109900, 469900 and each step is 200 units; the fourth side comes from the
  // decoder, which closes the ring.
  const corner = [lon - half, lat - half].map((degrees) => Math.round(degrees * 10_000));
  return {
    id: `w${name}`,
    sid: 'a1',
    name,
    c: [lon, lat],
    bb: [lon - half, lat - half, lon + half, lat + half],
    rings: [[...corner, units, 0, 0, units, -units, 0]],
    ...more,
  };
}

function setUp(areas: readonly SkiAreaRecord[]) {
  const map = fakeLineApi(AT);
  map.files.set('./places/skiareas/alps.json', { areas });
  const page = { wanted: true, reporting: false };
  const did: string[] = [];
  /** Straight down from so many metres above the ground, which lies at 2000 m. */
  function lookFrom(aboveM: number): void {
    // View distance and camera height have to agree: reach and fading go by the first, the size of
    // an outline on the screen by the second.
    map.view.d = aboveM;
    const { x, z } = map.target();
    map.camera.position.set(x, 2000 + aboveM, z);
    // The usual up axis would run along the line of sight here and could not tell which way the
    // top of the picture points.
    map.camera.up.set(0, 0, -1);
    map.camera.lookAt(x, 2000, z);
  }
  lookFrom(20_000);
  const ski = createSkiAreas({
    ...map,
    exag: () => 1,
    wanted: () => page.wanted,
    reporting: () => page.reporting,
    flyTo: (_lon, _lat, distM) => did.push(`fly to ${Math.round(distM / 100) / 10} km`),
    openPanel: ({ name }) => did.push(`open ${name}`),
    closePanel() {
      did.push('close');
      // The controller forgets its selection only when told that the panel has closed, so the fake
      // panel reports back as well.
      ski.closed();
    },
  });
  const hitAt = (lon: number, lat: number) => {
    const [x, z] = map.frame()?.toWorld(lon, lat) ?? [0, 0];
    return { x, z, h: 2000 };
  };
  /** How much of each outline is to be seen, the grey one first. */
  function outlines(): number[] {
    ski.frame(800, 800, 1, 1);
    // Several meshes can share one set of uniforms. They count as one outline, which is seen as
    // soon as one of them is visible, and the map keeps the order of the scene.
    const seen = new Map<ShaderMaterial['uniforms'], boolean>();
    for (const { material, visible } of map.scene.children as Mesh<never, ShaderMaterial>[]) {
      const { uniforms } = material;
      if (uniforms.usePcol?.value) seen.set(uniforms, visible || seen.get(uniforms) === true);
    }
    return [...seen].map(([{ alpha }, isSeen]) => (isSeen ? Number(alpha?.value.toFixed(2)) : 0));
  }
  return { map, page, did, ski, lookFrom, hitAt, outlines };
}

beforeEach(() => vi.spyOn(console, 'warn').mockImplementation(() => {}));

test('an outline takes the tap while it is small on the screen, with its own lines until its panel has told of it', async () => {
  const { ski, lookFrom, hitAt } = setUp([record('Large', 0.1), record('Small', 0.02)]);
  await ski.load();
  expect(ski.pickGround(hitAt(...AT))?.area.name).toBe('Small');
  // 0.03 degrees east of the centre is outside the small square, which ends at 0.01, but inside
  // the large one, which ends at 0.05.
  const large = ski.pickGround(hitAt(11.03, 47));
  expect([large?.area.slug, large?.openPanel]).toEqual(['large', true]);
  const lines = ['Large', 'Neighbour'].map((area) => ({ sid: '', area }));
  // The pick made before any panel opened is asked again each time: `standsFor` looks up the area
  // told of last when it is called, not when the pick was made.
  const areMeant = () => lines.map((line) => large?.standsFor(line));
  expect(areMeant()).toEqual([true, false]);
  await ski.openBy({ slug: 'large' });
  // Closing the panel doesn't undo the telling; only opening another area does.
  ski.dismiss();
  expect(areMeant()).toEqual([false, false]);
  await ski.openBy({ slug: 'small' });
  expect(areMeant()).toEqual([true, false]);
  // From this near the large outline takes up too much of the screen to take the tap, though the
  // area is still found.
  lookFrom(5000);
  expect(ski.pickGround(hitAt(11.03, 47))?.openPanel).toBe(false);
});

test('nothing is found beside the areas, without their row, from far out or under a report', async () => {
  const { ski, page, lookFrom, hitAt } = setUp([record('Large', 0.1)]);
  const isFound = () => ski.pickGround(hitAt(...AT)) !== null;
  expect(isFound()).toBe(false);
  await ski.load();
  // The square ends at 11.05 and the box test allows 0.003 more, so 11.06 is outside both.
  expect([isFound(), ski.pickGround(hitAt(11.06, 47))]).toEqual([true, null]);
  page.wanted = false;
  expect(isFound()).toBe(false);
  page.wanted = true;
  page.reporting = true;
  expect(isFound()).toBe(false);
  page.reporting = false;
  // The look point stays inside the area, so it is the fading of the far map that hides it, not
  // the reach.
  lookFrom(60_000);
  expect(isFound()).toBe(false);
});

test('the outline under the pointer fades in, gives way to the next, and fades out', async () => {
  const east = record('East', 0.02, { c: [11.05, 47] });
  const { ski, map, hitAt, outlines } = setUp([record('Here', 0.02), east]);
  const hover = (lon: number) => {
    const { x, z } = hitAt(lon, 47);
    ski.hoverAt(x, z);
  };
  await ski.load();
  hover(11);
  outlines();
  await map.clock.advance(90);
  // Half after 90 ms means 180 ms for the whole fade, hence 0.25 after 45 ms further down. The
  // second number belongs to the open area, and there is none.
  expect([ski.hovering, ...outlines()]).toEqual([true, 0.5, 0]);
  await map.clock.advance(90);
  expect(outlines()).toEqual([1, 0]);
  hover(11.05);
  expect(outlines()[0]).toBe(0);
  await map.clock.advance(45);
  expect(outlines()[0]).toBe(0.25);
  ski.hoverClear();
  await map.clock.advance(45);
  expect([ski.hovering, ...outlines()]).toEqual([false, 0, 0]);
});

test('the open area keeps its outline without the row, until its panel closes', async () => {
  const { ski, map, page, did, outlines } = setUp([record('Here', 0.02)]);
  expect(await ski.openBy({ slug: 'here' })).toBe(true);
  // The square is about 2.2 km tall; 1.5 times that is 3.3 km, which the lower limit of the flight
  // raises to 4.5 km.
  expect(did).toEqual(['fly to 4.5 km', 'open Here']);
  page.wanted = false;
  await map.clock.advance(50);
  expect(outlines()).toEqual([0, 1]);
  expect([ski.dismiss(), ski.dismiss()]).toEqual([true, false]);
  expect(outlines()).toEqual([0, 0]);
});

test('of areas that share an id, the name decides, then the lifts', async () => {
  const { ski, did } = setUp([
    record('Ober Gurgl', 0.02, { lifts: { gondola: 2 } }),
    record('Hochgurgl', 0.02, { c: [11.05, 47], lifts: { gondola: 3, 't-bar': 2 } }),
  ]);
  await ski.load();
  const place = { kind: 'ski', lon: 11, lat: 47, sid: 'a1' };
  // The first name matches once accents and hyphens are evened out. "Gurgl" is the full name of
  // neither, so Hochgurgl wins with 5 lifts against 2, although the place lies in the middle of
  // the other.
  const names = ['Obér-Gurgl', 'Gurgl'].map((name) => ski.openLabel({ ...place, name }));
  expect([names, did]).toEqual([
    [true, true],
    ['open Ober Gurgl', 'open Hochgurgl'],
  ]);
  expect(ski.openLabel({ ...place, name: 'Elsewhere', sid: 'b2' })).toBe(false);
});

test('an area of another range opens as soon as that range is on the map', async () => {
  const { ski, map, did } = setUp([record('Here', 0.02)]);
  map.files.set('./places/skiareas/pyrenees.json', {
    areas: [record('Baqueira', 0.05, { c: [0.84, 42.69] })],
  });
  // The address isn't lost with this answer: it is kept, and the load that `relocate` starts looks
  // it up again.
  expect(await ski.openBy({ slug: 'baqueira' })).toBe(false);
  map.view.region = 'pyrenees';
  ski.relocate();
  // Nobody can await that load, so advancing by nothing lets its promises settle. The flight is
  // logged first, the panel second.
  await map.clock.advance(0);
  expect(did[1]).toBe('open Baqueira');
});

test('a file that could not be read is left alone for a while', async () => {
  const { ski, map } = setUp([record('Here', 0.02)]);
  map.view.isOnline = false;
  const draw = async (afterMs: number) => {
    await map.clock.advance(afterMs);
    ski.frame(800, 800, 1, 1);
    await map.clock.advance(0);
    return map.asked.length;
  };
  // The second frame comes 29 s after the failure and asks for nothing; the one at 30 s asks
  // again. Once the areas are there, a frame 60 s later has no reason to ask.
  expect([await draw(0), await draw(29_000)]).toEqual([1, 1]);
  map.view.isOnline = true;
  expect([await draw(1000), await draw(60_000), ski.loaded]).toEqual([2, 2, true]);
});
