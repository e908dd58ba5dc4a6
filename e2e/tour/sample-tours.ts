// The sample's published tours as a tour view has them: made of their pages and connections, and measured on the
// sample's own ground.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { statusError } from '../../client/core/net/fetches.ts';
import { slopeAspect } from '../../client/ground/readouts/slope-readout.ts';
import { legs as legsOf } from '../../client/route/document/read.ts';
import type { TourDocument } from '../../client/route/document/types.ts';
import { densify } from '../../client/route/line/densify.ts';
import { sampleLine } from '../../client/route/line/sample-line.ts';
import { legStats } from '../../client/route/stats/leg-stats.ts';
import { pathStats } from '../../client/route/stats/path-stats.ts';
import { chainDoc } from '../../client/tour/chain/chain-document.ts';
import { loadTourChain } from '../../client/tour/chain/tour-chain.ts';
import type { NamedPlace } from '../../client/tour/name/labels.ts';
import { legFacts } from '../../client/tour/name/leg-facts.ts';
import { nameTour } from '../../client/tour/name/name-tour.ts';
import type { TourPage } from '../../client/tour/pages/tour-page.ts';
import { tourSummary } from '../../client/tour/summary.ts';
import { openGround, readRelief } from '../../sample/ground/open-ground.ts';
import { gazetteer } from '../../sample/places/gazetteer.ts';
import { TRANSIT_STOPS } from '../../sample/transit/stop-map.ts';

/**
 * Metres between the points that a leg is filled up to before it is measured.
 */
const STEP_M = 8;
const M_PER_DEG = 111_320;
/**
 * Metres handed to the slope reading as its reach around a point.
 */
const REACH_M = 12;

/**
 * Reads the ground and all pages once, then opens tours from them on demand. Opening one loads its
 * chain, makes a document of it and measures its legs, so that a total and a name can be given.
 */
export function openSampleTours(folder: string) {
  const ground = openGround(readRelief(join(folder, 'ground')));
  const base = join(folder, 'world/places/overlays/tourgraph/tirol/');
  // Stands in for the network with files on disk. A file that is missing and one that does not
  // parse both end as a 404, so broken JSON looks like an absent tile.
  const fetchJSON = async (url: string): Promise<unknown> => {
    try {
      return JSON.parse(readFileSync(url, 'utf8'));
    } catch {
      throw statusError(404, url);
    }
  };
  // Each file holds several pages keyed in one object. They are joined into a single list and the
  // keys dropped.
  const pages = readdirSync(join(base, 'tour')).flatMap((file) =>
    Object.values(
      JSON.parse(readFileSync(join(base, 'tour', file), 'utf8')) as Record<string, TourPage>,
    ),
  );
  // Stops without a name are left out, as they could not name a tour. Kinds R and H count as
  // train, and what remains as bus.
  const places: NamedPlace[] = [
    ...gazetteer(ground),
    ...TRANSIT_STOPS.filter(({ name }) => name).map(({ name, kind, at: [lon, lat] }) => ({
      name,
      lon,
      lat,
      kind: kind === 'R' || kind === 'H' ? 'train' : 'bus',
    })),
  ];

  const source = {
    heightAt: ground.heightM,
    sampleAt(lon: number, lat: number) {
      // A degree of longitude shrinks with latitude: at 47° it is about 75,900 m, so 12 m east is
      // roughly 0.00016°.
      const east = M_PER_DEG * Math.cos((lat * Math.PI) / 180);
      // A flat frame in metres around the point, with x to the east and z to the south, hence the
      // minus at the latitude.
      const heightAt = (x: number, z: number) =>
        ground.heightM(lon + x / east, lat - z / M_PER_DEG);
      const slope = slopeAspect(heightAt, 0, 0, REACH_M)!;
      return { h: ground.heightM(lon, lat), ...slope };
    },
  };

  function measure(document: TourDocument) {
    const legs = legsOf(document).map(({ geometry, properties }) => {
      const [lon, lat] = [0, 1].map((axis) => geometry.coordinates.map((point) => point[axis]!));
      const line = sampleLine(densify(lon!, lat!, STEP_M), source);
      // A ramp from 0 at 26° to 1 at 41°, held at both ends. A slope of 31° gives 1/3, and one of
      // 20° gives 0.
      const steep = Array.from(line.slope, (deg) => Math.max(0, Math.min(3, (deg - 26) / 5)) / 3);
      const leg = { ...line, mode: properties.mode, avyOn: steep };
      return { ...leg, stats: legStats(leg) };
    });
    // The total needs the stats of every leg, so it can be taken only after the loop above.
    const sum = tourSummary(legs, pathStats(legs.map(({ stats }) => stats)));
    const named = nameTour(document, { facts: legs.map(legFacts), places });
    return { legs, sum, named };
  }

  async function chainOf(page: TourPage) {
    const index = (await fetchJSON(`${base}index.json`)) as { conn_tiles: string[] };
    return loadTourChain(page, { fetchJSON, base, index });
  }

  return {
    pages,
    base,
    fetchJSON,
    heightAt: ground.heightM,
    chainOf,
    async open(page: TourPage) {
      const chain = await chainOf(page);
      const document = chainDoc(page, chain)!;
      return { chain, document, ...measure(document) };
    },
  };
}
