// The room of the tour editor that builds legs, and reads them along the ground.
import { afterQuiet } from '../../core/after-quiet.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { createRests } from '../../core/yield-tick.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { path } from '../../route/document/path.ts';
import { legs as allLegs, beginningOf, strokes } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import type { LineSource } from '../../route/line/sample-line.ts';
import type { EditorContext } from '../rooms.ts';
import { type LegDesk, type SampledRoute, STALE } from './leg-desk.ts';
import { sampleLeg } from './leg-samples.ts';
import { createMapLegs, type MapLegs } from './map-legs.ts';
import { createTourRoads, type TourRoads } from './roads-near.ts';
import { type AddTerrain, createTerrainLegs } from './terrain-leg.ts';
import { createTerrainSearch, type TerrainSearch } from './terrain-search.ts';

export interface LegRoom extends MapLegs, TerrainSearch, TourRoads {
  readonly addTerrain: AddTerrain;
  /** Where a person's own legs go: the tour itself, for as long as the editor holds it. */
  readonly desk: LegDesk;
  /** Kept with the tour's own samples unless a reading has its own. */
  sample(leg: TourLeg, kept?: Map<string, SampledRoute>): SampledRoute;
  /** Reads all legs in slices, with what takes longest to draw and tell of them. False when the tour is another by then. */
  prepareAll(): Promise<boolean>;
  /** What lies on the ground is another: every leg is read again. */
  readAgain(): void;
  /** The range on the map is the tour's own. In another one its legs keep what was read along them. */
  isTourHere(): boolean;
  /** The map shows another range. A tour in the one that it has left keeps its ground, and what it was rated with. */
  relocate(): void;
  /** Whether one travels it downwards. */
  isDown(leg: TourLeg): boolean;
  /** Metres of snow on the shown day; NaN for unknown. */
  depthAt(at: LonLat): number;
}

/** Snow and pictures of the ground land in bursts. */
const LANDED_MS = 250;

export function createLegs(ctx: EditorContext): LegRoom {
  const { host, rooms, router, state, terrain } = ctx;

  const isOnShow = () => state.active || state.viewing;

  /** `terrain.revision` when each leg was read from less ground than there is. */
  const roughAt = new WeakMap<SampledRoute, number>();
  let round = 0;

  function readAgain(): void {
    const gen = ++state.gen;
    if (!isOnShow()) return;
    void prepareAll().then((isSame) => {
      if (isSame && gen === state.gen && isOnShow()) rooms.panel.render();
    });
  }

  async function prepareAll(): Promise<boolean> {
    const { doc } = state;
    const rests = createRests(host.runtime);
    const shown = path(doc, state.vid);
    for (const leg of allLegs(doc)) {
      sampleOnce(leg, state.samples, awaitFiner);
      if (shown.includes(leg)) rooms.route.prepare(leg);
      if (rests.isDue()) await rests.pause();
      if (state.doc !== doc) return false;
    }
    host.danger.levelsAlong(shown.map((leg) => sampleOnce(leg)));
    await rests.pause();
    return state.doc === doc;
  }
  host.onLanded(afterQuiet(host.runtime, LANDED_MS, readAgain));
  // No search tells of another day's danger where the tour isn't.
  host.danger.onLanded(() => {
    if (isOnShow() && !isTourHere()) rooms.panel.render();
  });

  /** The shortest first: the ground under a very long one is more than can be held, and would keep out all other. */
  const roughLegs = () =>
    allLegs(state.doc)
      .flatMap((leg) => state.samples.get(leg.id) ?? [])
      .filter(({ isRough }) => isRough)
      .sort((a, b) => a.L - b.L);

  /** Finished ones stay: their ground may have made room for that of others. */
  async function readRoughAgain(
    rough: readonly SampledRoute[],
    isWanted: () => boolean,
  ): Promise<void> {
    const rests = createRests(host.runtime);
    const finer = new Map<string, SampledRoute>();
    const ids = new Set(rough.map(({ id }) => id));
    for (const leg of allLegs(state.doc)) {
      if (!ids.has(leg.id)) continue;
      sampleOnce(leg, finer);
      if (rests.isDue()) await rests.pause();
      if (!isWanted()) return;
    }
    for (const [id, leg] of finer) state.samples.set(id, leg);
    rooms.panel.render();
    await rests.pause();
    void rooms.title.renew({ isForced: true });
  }

  /** Legs are told at once, from the ground that there is, and again when finer one comes, however late. */
  const awaitFiner = afterQuiet(host.runtime, 0, () => {
    const own = ++round;
    const isWanted = () => own === round && isOnShow() && isTourHere();
    const read = async () => {
      for (let rough = roughLegs(); rough.length > 0; ) {
        await terrain.ensureUnder(rough);
        if (!isWanted()) return;
        const { revision } = terrain;
        const older = rough.filter((leg) => roughAt.get(leg) !== revision);
        if (older.length) await readRoughAgain(older, isWanted);
        const left = roughLegs();
        if (left.length >= rough.length) throw new Error('the finest ground is not there yet');
        rough = left;
      }
    };
    untilAnswered(read, { clock: host.runtime, isWanted }).catch(() => {});
  });
  function sampleOnce(leg: TourLeg, kept = state.samples, whenRough = () => {}): SampledRoute {
    const sampled = sampleLeg(leg, kept, {
      source,
      gen: state.gen,
      recall: rooms.checks.recall,
      isTourHere,
      readFiner: whenRough,
      legCount: () => allLegs(state.doc).length,
    });
    if (sampled.isRough && !roughAt.has(sampled)) roughAt.set(sampled, terrain.revision);
    return sampled;
  }

  const source: LineSource = {
    heightAt: terrain.heightAt,
    sampleAt: terrain.sampleAt,
    valueAt: host.snowAt,
    landcoverAt: host.landcoverAt,
  };

  function isTourHere(): boolean {
    const [middle] = host.frame()?.toGeo(0, 0) ?? [];
    const [lon] = beginningOf(state.doc) ?? [];
    return middle !== undefined && lon !== undefined && regionOfLon(lon) === regionOfLon(middle);
  }

  function relocate(): void {
    router.forget();
    if (!isTourHere() && allLegs(state.doc).length) {
      rooms.checks.follow(); // ends a search, which would go on in this range's metres
      return;
    }
    rooms.checks.forget();
    terrain.forget();
    state.samples.clear();
  }

  const depthAt = ([lon, lat]: LonLat) => host.snowAt(lon, lat)?.depth ?? Number.NaN;

  function openDesk(): LegDesk {
    const { doc, vid, samples } = state;
    const painted = strokes(doc).length;
    return {
      doc,
      vid,
      samples,
      reading: null,
      get start() {
        return state.start;
      },
      set start(at) {
        state.start = at;
      },
      alive() {
        // A stroke that was painted meanwhile is read without these legs.
        if (state.doc !== doc || strokes(doc).length !== painted) throw STALE;
      },
      slice: async () => {},
      wait: ({ promise }) => promise,
    };
  }
  const search = createTerrainSearch(terrain, router);
  const addTerrain = createTerrainLegs({
    terrain,
    search,
    toast: host.toast,
  });

  return {
    get desk() {
      return openDesk();
    },
    addTerrain,
    depthAt,
    prepareAll,
    readAgain,
    isTourHere,
    relocate,
    ...search,
    ...createMapLegs({ terrain, addTerrain, depthAt }),
    ...createTourRoads(host.roadsUrl, { read: fetchJSON, nowMs: host.runtime.nowMs }),

    sample: (leg, kept) => sampleOnce(leg, kept, awaitFiner),

    isDown({ id, geometry }) {
      const stats = state.samples.get(id)?.stats;
      if (stats) return stats.down > stats.up;
      const line = geometry.coordinates;
      return terrain.heightAt(...line[line.length - 1]) < terrain.heightAt(...line[0]);
    },
  };
}
