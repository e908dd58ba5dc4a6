// How a person opens each panel and each extra of the map, for the test of a page that stays open over night. Whoever
// adds one says so here, or why nothing in it grows old.
import type { Locator, Page } from 'playwright-core';
import { expect } from 'vitest';
import type { OverlayId } from '../../../client/app/open-overlays.ts';
import type {} from '../../../client/app/page-handle.ts';
import type { RowId } from '../../../client/extras/all.ts';
import type { LonLat } from '../../../client/geo/lon-lat.ts';

/** Answers what has opened. The map may look at any place. */
export type Open = (page: Page) => Promise<Locator>;

interface OnMap {
  /** Of a line or a sign. */
  readonly name: string;
  readonly at: LonLat;
}

const PISTE: OnMap = { name: 'Eisgratabfahrt', at: [11.1192, 47.0022] };
const TOUR: OnMap = { name: 'Stubaier Wildspitze', at: [11.1201, 46.9898] };
const CONNECTION: OnMap = { name: 'Mapped route', at: [11.123, 46.9942] };
const BUS_STOP: OnMap = { name: 'Bus stop', at: [11.085, 46.799] };

const byKeys =
  (keys: string, panel: string): Open =>
  async (page) => {
    await page.keyboard.press(keys);
    return page.locator(panel);
  };

const byClick =
  (open: Open, control: string, panel: string): Open =>
  async (page) => {
    await (await open(page)).locator(control).first().click();
    return page.locator(panel);
  };

/** Where it is seen in the window from so far away, if it is. */
const seenAt = (page: Page, { name, at }: OnMap, distM: number) =>
  page.evaluate(
    ([name, lon, lat, distM]) => {
      const { S, view, mapOv, camera, controls } = brelkan;
      const [x, z] = S.frame!.toWorld(lon, lat);
      const [[left, top, isSeen]] = view.labelScreen([[lon, lat, S.ts!.finestHeightAt(x, z)]]);
      const isAway = Math.abs(camera.position.distanceTo(controls.target) / distM - 1) > 0.2;
      if (isAway || !isSeen || document.elementFromPoint(left, top)?.localName !== 'canvas') {
        return null;
      }
      // A sign stands above its place.
      for (let y = top; y > top - 40; y -= 4) {
        const words = mapOv.hoverHut(left, y) ?? mapOv.hoverLine(left, y) ?? [];
        const text = words.map((word) => (typeof word === 'string' ? word : word.textContent));
        if (text.join('').includes(name)) return `${left},${y}`;
      }
      return null;
    },
    [name, ...at, distM] as const,
  );

const onMap =
  (thing: OnMap, distM: number, panel: string): Open =>
  async (page) => {
    let at = await seenAt(page, thing, distM);
    if (!at) {
      const [lon, lat] = thing.at;
      await page.evaluate(([lon, lat, dist]) => brelkan.flyTo(lon, lat, { dist }), [
        lon,
        lat,
        distM,
      ] as const);
    }
    const isAtRest = async () => {
      const last = at;
      at = await seenAt(page, thing, distM);
      return at !== null && at === last;
    };
    await expect.poll(isAtRest, { interval: 300 }).toBe(true);
    const [x = 0, y = 0] = at!.split(',').map(Number);
    await page.mouse.click(x, y);
    return page.locator(panel);
  };

const spot = byKeys('i', '#readout');
const tour = onMap(TOUR, 2000, '#sheetMeasure.open');
const stations = byKeys('Shift+E', '#sheetStations.open');

export const OPENINGS: Readonly<Record<OverlayId | RowId, Open | string>> = {
  pistes: onMap(PISTE, 2000, '#sheetPlace.open'),
  tours: tour,
  traverses: 'are tours',
  suggest: async (page) => {
    for (const isOn of [false, true]) {
      await page.evaluate((on) => brelkan.mapOv.set('suggest', on), isOn);
    }
    return page.locator('#suggestPanel');
  },
  winter: 'are pictures of no day',
  shadows: 'fall as at the hour that somebody has set',
  transit: onMap(BUS_STOP, 2000, '#sheetPlace.open'),
  roads: 'lie as mapped',
  paths: 'lie as mapped',
  huts: async (page) => {
    await page.evaluate(async () => {
      const [hut] = await brelkan.mapOv.hutsAround([[11.14, 46.997]]);
      const named = hut && (await brelkan.mapOv.namedHut({ ...hut, name: hut.n ?? '' }));
      named?.open(false);
    });
    return page.locator('#sheetPlace.open');
  },
  wc: 'lie as mapped',
  webcams: async (page) => {
    await page.evaluate(() => brelkan.mapOv.openWebcam('eisgrat'));
    return page.locator('#ovCard.open');
  },
  stations: 'open sheetStation',
  'lbl-peaks': 'are names',
  'lbl-towns': 'are names',

  sheetMenu: byKeys('Shift+A', '#sheetMenu.open'),
  sheetSpot: byClick(spot, '[data-spot=open]', '#sheetSpot.open'),
  sheetMeasure: 'is opened by tours',
  sheetTour: byClick(tour, '.tv-acts .btn:has-text("Edit")', '#sheetTour.open'),
  sheetTgPlace: onMap(CONNECTION, 2000, '#sheetTgPlace.open'),
  sheetDates: byKeys('Shift+V', '#sheetDates.open'),
  sheetTrust: byKeys('Shift+R', '#sheetTrust.open'),
  sheetStations: stations,
  sheetStation: byClick(stations, '.st-row', '#sheetStation.open'),
  sheetSkiArea: async (page) => {
    await page.keyboard.press('Shift+F');
    await page.locator('#searchInput').fill('Stubaier Gletscher');
    await page.locator('#search [role="option"]', { hasText: 'Ski area' }).first().click();
    return page.locator('#sheetSkiArea.open');
  },
  sheetPlace: 'is opened by pistes, huts and transit',
  sheetReport: 'tells of the moment in which it is written',
  sheetLayers: 'holds switches',
  sheetHelp: 'holds a text',
  sheetDumps: byKeys('Shift+D', '#sheetDumps.open'),
  sheetOffline: 'is for phones alone',

  readout: spot,
  search: async (page) => {
    await page.locator('#searchBtn').click();
    await page.locator('#searchInput').fill('Ranalt');
    return page.locator('#searchResults');
  },
  ovcard: 'is opened by webcams',
  finder: async (page) => {
    // Tomorrow's tours, which are today's when their reader is back.
    await page.keyboard.press('Shift+V');
    await page.locator('.drow', { hasText: '21 January' }).click();
    await page.keyboard.press('Shift+A');
    await page.locator('#mFind').click();
    return page.locator('#tgFinder');
  },
  units: 'asks a question',
  slope: 'shows how the phone lies',
  ownTours: 'holds files of the reader',
};
