// What is told of a place is told of that very place, by the finest ground there is: from near by and from afar, to whoever
// points at it, presses it or has a tour over it.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';
import { randomFrom } from '../../client/core/fake-runtime.ts';
import { fakeEditor } from '../../client/editor/fake-editor.ts';
import { createLegs } from '../../client/editor/legs/legs.ts';
import { compass8 } from '../../client/geo/compass.ts';
import { slopeAspectText } from '../../client/ground/readouts/slope-readout.ts';
import { isRide } from '../../client/route/document/modes.ts';
import { legs } from '../../client/route/document/read.ts';
import { type SampledLine, sampleLine } from '../../client/route/line/sample-line.ts';
import { classifyGraphParts } from '../../client/tour/parts/by-slope.ts';
import { FOLDER } from '../../sample/tours/graph-files.ts';
import { openMapGround } from '../../sample/tours/map-ground.ts';
import { networkTour } from '../../sample/tours/whole-tour.ts';
import { answering, expect, siteUrl, test } from '../harness.ts';
import { TEST_SAMPLE } from '../test-world.ts';

const world = { folder: join(TEST_SAMPLE, 'world') } as Parameters<typeof networkTour>[0];

/** Seen from the east, a ridge hides the user. */
const OWN = { longitude: 11.005, latitude: 47.044 };
/**
 * The first two poses look at one point from 3 and from 30 km, as the distance must not change
 * what is told. The third has to stay last, because the tap on the user's dot after the loop needs
 * it.
 */
const VIEWS = [
  ['aspect', { lon: 11.05, lat: 46.95, dist: 3000, az: 0, tilt: 40 }],
  ['slope', { lon: 11.05, lat: 46.95, dist: 30_000, az: 0, tilt: 40 }],
  ['aspect', { lon: OWN.longitude, lat: OWN.latitude, dist: 10_000, az: -108, tilt: 66 }],
] as const;
const PLACES = 5;
/** Metres by which the route's own heights may differ from the map's. */
const ALIKE_M = 4;

test('card and pointer tell of a place what tours tell of it', async ({ site }) => {
  const signs = '-pistes-tours-webcams-huts-transit-stations-peaks-towns-ski';
  const page = await site(`#slope,@46.95_11.05,${signs},v2`, {
    viewport: { width: 900, height: 600 },
    hasTouch: true,
    permissions: ['geolocation'],
    geolocation: { ...OWN, accuracy: 8 },
  });
  await answering(page);
  // This ground is opened in the test's own process, so the expected values do not come from the
  // page.
  const ground = await openMapGround(world, 'alps');
  const random = randomFrom(1);
  const ofCard = page.locator('#readout .kv b');
  const bubble = page.locator('#bubble');

  // Tells which wording the bubble should have. Each view sets it before its places are visited,
  // and the last one still holds for the tap on the dot.
  let cover: (typeof VIEWS)[number][0] = 'slope';

  async function expectAlike(x: number, y: number, [lon, lat]: readonly [number, number]) {
    // The samples are read synchronously on the next line, so the ground under the point has to be
    // there first.
    await ground.ensureUnder([{ lon: Float64Array.of(lon), lat: Float64Array.of(lat) }]);
    const { h: heightM, slope_deg, aspect_deg } = ground.sampleAt(lon, lat);
    // An aspect that is not a number becomes 0, so that the text can be made on flat ground too.
    const slope = slopeAspectText({ slope_deg, aspect_deg: aspect_deg || 0 });
    // Waiting for the slope first makes sure that the card has moved on to this place. The height,
    // read once below, could otherwise be that of the place before.
    await expect.poll(async () => (await ofCard.allInnerTexts())[3]).toBe(slope);
    // Whatever is not a digit is dropped, so "2,345 m" becomes 2345.
    const metres = Number((await ofCard.nth(2).innerText()).replace(/\D/g, ''));
    expect(Math.abs(metres - heightM)).toBeLessThan(ALIKE_M);

    await page.keyboard.press('Escape');
    // After a right click the pointer is already at this spot. The detour of 5 px makes the second
    // move a real one.
    await page.mouse.move(x - 5, y);
    await page.mouse.move(x, y);
    const ofCover = {
      slope: `${Math.round(slope_deg)}° slope`,
      aspect: `faces ${compass8(aspect_deg)}`,
    };
    // The bubble must repeat the card's own metres exactly. The tolerance holds only between the
    // card and the ground opened here.
    const told = `${metres} m elevation · ${ofCover[cover]}`;
    await expect.poll(() => bubble.textContent()).toBe(told);
  }

  for (const view of VIEWS) {
    [cover] = view;
    await page.evaluate(async ([id, pose]) => {
      brelkan.view.setLayer(id);
      brelkan.view.setCamera(pose);
      await brelkan.view.settled();
    }, view);
    for (let place = 0; place < PLACES; place++) {
      // Places fall between 250 and 650 px across and 200 and 400 px down, away from the edges of
      // the window.
      const [x, y] = [250 + Math.round(400 * random()), 200 + Math.round(200 * random())];
      // The page itself says which ground lies under the pixel, after the view has settled, and
      // the same pixel is then clicked.
      const at = await page.evaluate((to) => brelkan.view.pickScreen(...to), [x, y] as const);
      await page.mouse.click(x, y, { button: 'right' });
      await expectAlike(x, y, [at!.lon, at!.lat]);
    }
  }
  const dot = (await page.locator('.me i').boundingBox())!;
  const [x, y] = [dot.x + dot.width / 2, dot.y + dot.height / 2];
  await page.touchscreen.tap(x, y);
  // The user's own coordinates are expected here, not the ground picked at that pixel, which would
  // be the ridge in front.
  await expectAlike(x, y, [OWN.longitude, OWN.latitude]);
}, 200_000);

test('tours are told from the finest ground, though it comes while they are read', async () => {
  await siteUrl(); // by then the world is written
  const ground = await openMapGround(world, 'alps');
  const { items } = JSON.parse(readFileSync(join(world.folder, FOLDER, 'search.json'), 'utf8'));
  for (const [id, kind] of items) {
    if (kind !== 'tour') continue;
    const doc = await networkTour(world, FOLDER, id);
    // The ground for the truth is loaded in full before the tour is classified by its heights.
    await ground.ensure(legs(doc).flatMap(({ geometry }) => geometry.coordinates));
    const editor = fakeEditor();
    const { runtime, state } = editor;
    // A second ground, opened anew for each tour and not loaded ahead. The legs are therefore
    // sampled while their terrain is still on its way, which is the case under test.
    const terrain = await openMapGround(world, 'alps');
    const room = createLegs({ ...editor, terrain });
    Object.assign(state, { doc: classifyGraphParts(doc, ground.heightAt), viewing: true });
    for (const leg of legs(state.doc)) {
      room.sample(leg);
      // A little fake time passes after each leg, so work that is put off can start between them.
      await runtime.advance(1);
    }
    // Looked up anew at each call, since the samples may be replaced as finer ground comes. Rides
    // are left out of the comparison.
    const onFoot = () => [...state.samples.values()].filter((leg) => !isRide(leg));
    await ground.ensureUnder(onFoot());
    // The same lines are sampled again over the loaded ground, once, as the result that the editor
    // has to reach.
    const truth = onFoot().map((leg) => sampleLine(leg, ground));
    const areTold = async () => {
      // Each attempt moves the fake clock on by another second, so delayed resampling gets its
      // turn while waitFor retries in real time.
      await runtime.advance(1000);
      const told = ({ h, slope }: SampledLine) => [h, slope];
      expect(onFoot().map(told), id).toEqual(truth.map(told));
    };
    await vi.waitFor(areTold, 5000);
  }
});
