// A tour's numbers as the map's panel tells them: of the same route, on the same ground, by the same rules.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { statusError } from '../../client/core/net/fetches.ts';
import { sampleLeg } from '../../client/editor/legs/leg-samples.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { addLeg } from '../../client/route/document/edit.ts';
import { newRoute } from '../../client/route/document/new-route.ts';
import { legs } from '../../client/route/document/read.ts';
import type { TourDocument, TourLeg } from '../../client/route/document/types.ts';
import { densify } from '../../client/route/line/densify.ts';
import { trackLegs } from '../../client/route/stats/auto-legs.ts';
import { pathStats } from '../../client/route/stats/path-stats.ts';
import { legTimes } from '../../client/route/stats/tour-time.ts';
import type { RouteTerrainStore } from '../../client/route/terrain/route-terrain.ts';
import { chainDoc } from '../../client/tour/chain/chain-document.ts';
import { loadTourChain } from '../../client/tour/chain/tour-chain.ts';
import { type LegFacts, legFacts } from '../../client/tour/name/leg-facts.ts';
import { nameTour } from '../../client/tour/name/name-tour.ts';
import { loadTourPage } from '../../client/tour/pages/tour-page.ts';
import { classifyGraphParts } from '../../client/tour/parts/by-slope.ts';
import { type Part, partOf } from '../../client/tour/parts/part.ts';
import { tourSummary } from '../../client/tour/summary.ts';
import type { World } from '../stage.ts';

/** Metres, hours and degrees. */
export interface TourNumbers {
  readonly lengthM: number;
  readonly upM: number;
  readonly topM: number;
  /**
   * From the summary's seconds, so 5400 become 1.5.
   */
  readonly hours: number;
  /** Of the climbs, those on the way home too, by what one does there. */
  readonly flat: Stretch;
  readonly skin: Stretch;
  readonly boot: Stretch;
  readonly steepDeg: number;
  /** How hard the ground is: 0, easy, to 4, extreme. */
  readonly level: number;
}

/**
 * Sums over the climbing legs of one part. Both are 0 if the tour has no such leg.
 */
interface Stretch {
  readonly hours: number;
  readonly lengthM: number;
}

/** As a recorded line is taken into a tour. */
const STEP_M = 10;

/**
 * Samples the legs twice. The first pass only finds out where samples fall, the terrain under them
 * is then loaded, and the second pass reads the heights. The result has one entry for each leg, in
 * the order of `way`.
 */
async function sampleLegs(way: readonly TourLeg[], terrain: RouteTerrainStore) {
  const sample = () => {
    // Stands in for the editor's live state: one generation, a tour that is always current, and
    // nothing to recall or refine later, because the terrain is awaited instead.
    const sampling = {
      source: terrain,
      gen: 0,
      legCount: () => way.length,
      recall() {},
      isTourHere: () => true,
      readFiner() {},
    };
    // Each leg gets a new Map in both passes, so nothing kept from the first can reach the second.
    return way.map((leg) => sampleLeg(leg, new Map(), sampling));
  };
  // Where its samples lie is known by then.
  await terrain.ensureUnder(sample());
  return sample();
}

/** Of a track up or down. */
export async function trackFacts(
  coords: readonly LonLat[],
  terrain: RouteTerrainStore,
): Promise<LegFacts> {
  // Mode 'skin' is set even for a way down: the track is one leg, and its facts are read from that
  // leg alone.
  const document = newRoute();
  addLeg(document, { coords, mode: 'skin' });
  const [leg] = await sampleLegs(legs(document), terrain);
  return legFacts(leg);
}

const lineOf = (points: readonly LonLat[]) =>
  densify(
    points.map(([lon]) => lon),
    points.map(([, lat]) => lat),
    STEP_M,
  );

/**
 * May change `document`: a tour with a graph gets its parts classified in place. Legs, samples,
 * stats and times all share one index, which `climbed` relies on.
 */
export async function measureTour(
  document: TourDocument,
  terrain: RouteTerrainStore,
): Promise<TourNumbers> {
  // Has to be awaited before the classification, which looks heights up through a plain callback
  // and can't wait for them.
  await terrain.ensureUnder(legs(document).map(({ geometry }) => lineOf(geometry.coordinates)));
  if (document.velmora.graph) classifyGraphParts(document, terrain.heightAt);
  // Read after the classification, so that what it changed in the document counts below.
  const way = legs(document);
  const sampled = await sampleLegs(way, terrain);
  const stats = sampled.map((leg) => leg.stats);
  const sum = tourSummary(sampled, pathStats(stats));
  const times = legTimes(stats);
  const climbed = (part: Part): Stretch => {
    // Gathers the indexes of the fitting legs. If these are 0 and 3, with times of 1800 and 5400
    // seconds, the stretch takes 7200 / 3600 = 2 hours.
    const own = way.flatMap((leg, i) => (partOf(leg) === part && isClimb(leg) ? [i] : []));
    return {
      hours: own.reduce((total, i) => total + times[i], 0) / 3600,
      lengthM: own.reduce((total, i) => total + stats[i].length, 0),
    };
  };
  // Only the level is used, so no places are given for the name. Without a level the tour counts
  // as 0, the same as easy.
  const { level } = nameTour(document, { facts: sampled.map(legFacts), places: [] });
  return {
    lengthM: sum.length,
    upM: sum.up,
    topM: sum.hmax,
    hours: sum.seconds / 3600,
    flat: climbed('slog'),
    skin: climbed('climb'),
    boot: climbed('boot'),
    steepDeg: sum.steepest,
    level: level?.index ?? 0,
  };
}

const isClimb = ({ properties: { mode } }: TourLeg) => mode === 'skin' || mode === 'boot';

/** A tour of the network, with its usual way down. */
export async function networkTour(world: World, folder: string, id: string): Promise<TourDocument> {
  const base = `${join(world.folder, folder)}/`;
  // The loaders expect to fetch URLs; here these are paths on the disk, which is why `base` must
  // end in a slash.
  const fetchJSON = async (url: string): Promise<unknown> => {
    try {
      return JSON.parse(readFileSync(url, 'utf8'));
    } catch {
      // Whatever goes wrong while reading or parsing reaches the loaders as a 404.
      throw statusError(404, url);
    }
  };
  const page = await loadTourPage(id, fetchJSON, base);
  const index = (await fetchJSON(`${base}index.json`)) as { conn_tiles: string[] };
  const document = page && chainDoc(page, await loadTourChain(page, { fetchJSON, base, index }));
  if (!document) throw new Error(`The network has no way for ${id}`);
  return document;
}

/** A tour that is on the map as a line alone. */
export async function drawnTour(
  line: readonly LonLat[],
  terrain: RouteTerrainStore,
): Promise<TourDocument> {
  // Heights are looked up at these very points, so the terrain under them has to be there first.
  const dense = lineOf(line);
  await terrain.ensureUnder([dense]);
  const document = newRoute();
  const h = dense.lon.map((lon, i) => terrain.heightAt(lon, dense.lat[i]));
  for (const leg of trackLegs([{ ...dense, h }])) addLeg(document, leg);
  return document;
}
