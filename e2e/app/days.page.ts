// Runs in the page: days of a made-up forecast around a map that reads their indexes and draws nothing.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import { createDayControls } from '../../client/app/chrome/day-controls.ts';
import { createDays } from '../../client/app/days/days.ts';
import { fakeNeighbours } from '../../client/app/fake-neighbours.ts';
import { elementFinder } from '../../client/app/page-elements.ts';
import { createOpenOverlays } from '../../client/app/sheets/overlay-entry.ts';
import { createSheets } from '../../client/app/sheets/sheets.ts';
import type { ShellContext } from '../../client/app/shell-context.ts';
import { shellNews } from '../../client/app/shell-news.ts';
import { createTrustSheet } from '../../client/app/trust/trust-sheet.ts';
import { addDays, innsbruckToday } from '../../client/core/days/dates.ts';
import { statusError } from '../../client/core/net/fetches.ts';
import { Net } from '../../client/core/net/net.ts';
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { WINDOWS } from '../../client/core/windows.ts';
import { createForecast } from '../../client/forecast/forecast.ts';
import type { ForecastManifest } from '../../client/forecast/records.ts';
import type { CellStore } from '../../client/ground/cells/cell-store.ts';
import type { ImageryRegistry } from '../../client/ground/pictures/imagery-registry.ts';
import html from '../../client/index.html?raw';
import { startState } from '../../client/map/app-state.ts';
import type { MapSettings } from '../../client/map/env.ts';
import { mapAlone } from '../../client/map/map-alone.ts';
import { readDay } from '../../client/map/plan/day-indexes.ts';

const today = innsbruckToday();
let ctx: ShellContext;
let isConnected = true;

/** Published for the last days and today; `missing` ones are announced, but not on the server. */
export async function start(missing: readonly number[]): Promise<void> {
  const page = new DOMParser().parseFromString(html, 'text/html');
  document.body.replaceChildren(...page.body.children);
  const $ = elementFinder(document);
  $('splash').remove();

  const S = startState({} as ImageryRegistry, 10);
  const QUALITY = { slowNet: true };
  const splash = { active: false };
  const settings = { S, QUALITY, splash, runtime: browserRuntime };
  const env = mapAlone(settings as unknown as MapSettings);
  const map = {
    async updateLOD() {
      const { row, hasSnow, errors } = await readDay(env, {} as CellStore);
      env.updateDayNotice(row, hasSnow, errors);
    },
    invalidate: () => {},
    ovShowing: () => false,
    target: () => ({ x: 0, y: 0, z: 0 }),
    poke: () => {},
  };
  const made = {
    ...settings,
    $,
    env,
    map,
    neighbours: fakeNeighbours(),
    news: shellNews(),
    overlays: createOpenOverlays(history),
    panelFocus: createPanelFocus(),
    mqPhone: matchMedia(WINDOWS.phone),
    roots: { DATA_ST: 'none' },
    setLayerParams: () => {},
    setDepthScaleNow: () => {},
    ovDay: async () => false,
    syncLabelRoom: () => {},
    whenSharp: () => new Promise(() => {}),
  };
  ctx = made as unknown as ShellContext;
  async function fetchJSON(url: string): Promise<unknown> {
    if (!isConnected) throw new TypeError('Failed to fetch');
    if (missing.some((day) => url.includes(addDays(today, day)))) throw statusError(404, url);
    return { cells: [] };
  }
  const nq = {
    load: () => new Promise<never>(() => {}),
    join: () => false,
    isMissing: () => false,
  };
  Object.assign(env, createForecast(S, { fetchJSON, nq }));
  Object.assign(ctx, createSheets(ctx));
  const days = createDays(ctx, { fetchJSON, net: new Net(() => 0) });
  env.updateDayNotice = days.updateDayNotice;
  env.renderAbout = createTrustSheet(ctx).renderAbout;
  Object.assign(ctx, days);
  createDayControls(ctx);

  const dates: ForecastManifest['dates'] = {};
  for (let day = -5; day <= 0; day++) {
    const date = addDays(today, day);
    const run = `${date.replaceAll('-', '')}12`;
    dates[date] = { dezorozer_30m: { run, lead_h: 12, path: `30m/${date}` } };
  }
  S.dataRoot = 'data';
  S.firstPass = false;
  S.current = { dates };
  days.tree.layRows(S.current);
  await ctx.setDate(S.rows.findIndex(({ rel }) => rel === 0));
}

export const connect = (on: boolean) => {
  isConnected = on;
};

/** Without its index there is no ground for snow to lie on. */
export function serveTerrain(isServed: boolean) {
  ctx.S.terrainFailure = isServed ? null : statusError(503, 'terrain/index.json');
  return ctx.map.updateLOD();
}

/** The server lacks some of the ground in view. */
export function loseGround(isLookedAt: boolean) {
  const merc = { nodeAt: () => (isLookedAt ? null : {}) };
  Object.assign(ctx.S, { merc, groundFailure: statusError(404, 'terrain/merc') });
  return ctx.map.updateLOD();
}

export const showLayer = (layer: ShellContext['S']['layer']) => {
  ctx.S.layer = layer;
};

export const openTrust = () => ctx.openSheet('sheetTrust');

/** Days from today. */
export const go = (rel: number) => ctx.setDate(ctx.S.rows.findIndex((row) => row.rel === rel));
