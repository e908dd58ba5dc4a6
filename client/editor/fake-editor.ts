// For tests of the editor's rooms: a mountain of a simple form, the real route search on it, and a page that keeps
// what it is told. Rooms that a test does not bring do nothing.
import { PerspectiveCamera, Scene } from 'three';
import { viennaMinutes } from '../core/days/vienna-clock.ts';
import { type FakeRuntime, fakeRuntime } from '../core/fake-runtime.ts';
import { NO_SKI_STATUS } from '../extras/status/live-status.ts';
import { Frame } from '../geo/frame.ts';
import type { LonLat } from '../geo/lon-lat.ts';
import { REGIONS } from '../geo/regions.ts';
import { distM } from '../route/line/distance.ts';
import { ROUTE_FINDER } from '../route/search/finder.ts';
import { type HeightAt, raster } from '../route/terrain/made-up-tiles.ts';
import { createRouteTerrain, type RouteGround } from '../route/terrain/route-terrain.ts';
import { createRouteClient } from '../route/worker/route-client.ts';
import { createResortWords } from './checks/resort-words.ts';
import { createDrafts } from './document/drafts.ts';
import { fakeShelf } from './document/fake-shelf.ts';
import { createHistory } from './document/history.ts';
import type { BulletinSource } from './hazards/bulletins.ts';
import { createHazardSource, type HazardSource } from './hazards/hazard-source.ts';
import type { TourEditorHost } from './host.ts';
import { createLegs } from './legs/legs.ts';
import type { EditorContext, EditorRooms } from './rooms.ts';
import { newEditorState } from './state.ts';

export const SUMMIT: LonLat = [11.05, 46.95];
const SUMMIT_M = 3000;
/** Metres of height a metre: 24 degrees on every side. */
const STEEPNESS = 0.45;

/** A cone around `SUMMIT`. */
export const cone: HeightAt = (lon, lat) => SUMMIT_M - STEEPNESS * distM(lon, lat, ...SUMMIT);

/** So many metres to the north and the east of the summit. */
export const beside = (northM: number, eastM = 0): LonLat => [
  SUMMIT[0] + eastM / (111_320 * Math.cos((SUMMIT[1] * Math.PI) / 180)),
  SUMMIT[1] + northM / 111_320,
];

/** What routes are searched on. `finer` comes every 10 m, read apart from the rest. */
export const groundOf = (heightAt: HeightAt, finer?: () => Promise<HeightAt>): RouteGround => ({
  release: {
    tree: null,
    tree10: null,
    detailTier: () => null,
    knows: async () => true,
    has: (tier) => tier === 'fine' || (tier === 'd10' && finer !== undefined),
    heightsRaw: async (tier, key, _, request) =>
      tier === 'd10' ? raster(key, await finer!(), 541, request) : raster(key, heightAt, 361),
  },
  finestHeightAt: () => Number.NaN,
  finestResAt: () => 30,
  surface: null,
});

export interface FakeEditor extends EditorContext {
  readonly runtime: FakeRuntime;
  /** What the page was told to say. */
  readonly toasts: string[];
}

const NO_BULLETIN: BulletinSource = {
  issue: () => null,
  standing: () => 'none',
  listen: () => () => {},
};
const unanswered = () => new Promise<never>(() => {});

/** Nothing but the bulletin is ever known. */
export const bulletinAlone = (bulletin: BulletinSource): HazardSource =>
  createHazardSource({
    bulletin,
    known: () => ({ told: {}, follow() {} }),
    coverage: null,
    nowMs: () => 0,
    readJson: unanswered,
    readBytes: unanswered,
  });

const idle: unknown = new Proxy(() => {}, {
  get: (_, name) => (name === 'then' ? undefined : idle),
  apply: () => undefined,
});

export function fakeEditor({
  heightAt = cone,
  finer,
  host = {},
  rooms = {},
}: {
  readonly heightAt?: HeightAt;
  readonly finer?: () => Promise<HeightAt>;
  readonly host?: Partial<TourEditorHost>;
  readonly rooms?: Partial<EditorRooms>;
} = {}): FakeEditor {
  const runtime = fakeRuntime();
  const toasts: string[] = [];
  const frame = new Frame(REGIONS.alps.frame);
  const ground = groundOf(heightAt, finer);
  const terrain = createRouteTerrain({
    ts: () => ground,
    frame: () => frame,
    after: runtime.after,
  });
  const page: Partial<TourEditorHost> = {
    runtime,
    scene: new Scene(),
    camera: new PerspectiveCamera(),
    drafts: createDrafts(runtime, fakeShelf()),
    isForgetful: () => false,
    canvas: { clientWidth: 1000, clientHeight: 700 } as HTMLCanvasElement,
    pick: () => null,
    cursor: () => {},
    showRange: () => true,
    onSummary: () => {},
    skiStatus: () => NO_SKI_STATUS,
    passOn: () => null,
    ts: () => null,
    frame: () => frame,
    exag: () => 1,
    exagUser: () => 1,
    toast: (text) => void toasts.push(text),
    onLanded: () => {},
    snowAt: () => ({ depth: 1, change: 0 }),
    landcoverAt: () => -1,
    linePending: () => false,
    since: () => 3,
    danger: bulletinAlone(NO_BULLETIN),
    places: () => [],
    signAt: () => null,
    huts: async () => [],
    stops: async () => [],
    pistes: () => ({ visible: false, feats: [], linesAt: async () => [], pick: () => null }),
    liftsAt: async () => [],
    build: () => 'test',
    tourGraph: () => null,
    readTourGraph: async () => {},
    roadsUrl: (cell) => `/places/overlays/roads/alps/${cell}.json`,
    time: {
      when: () => ({ date: null, minutes: viennaMinutes(runtime.nowMs()) }),
      onWhen: () => () => {},
      setMinutes() {},
      hasDate: () => false,
      setDate() {},
      hold() {},
      release() {},
    },
  };
  const stand: Partial<EditorRooms> = {};
  const editor: FakeEditor = {
    runtime,
    toasts,
    state: newEditorState(),
    host: { ...page, ...host } as TourEditorHost,
    terrain,
    router: createRouteClient(ROUTE_FINDER, { spawn: null }),
    rooms: new Proxy(stand, {
      get: (_, name) => ({ ...stand, ...rooms })[name as keyof EditorRooms] ?? idle,
    }) as EditorRooms,
    changed: () => {},
  };
  Object.assign(stand, {
    history: createHistory(editor),
    legs: createLegs(editor),
    resorts: createResortWords(editor),
  });
  return editor;
}
