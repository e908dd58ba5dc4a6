// What the page does for the tour finder.
import { nameOpen } from '../../core/address/urlstate.ts';
import { t } from '../../core/language/i18n.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { dbTour } from '../../extras/db-tour.ts';
import { tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { sharing } from '../../extras/graph/shared-reads.ts';
import { decodeTour } from '../../extras/lines/line-tile.ts';
import { createTourFinder } from '../../finder/panel/finder-panel.ts';
import type { TourFinder, TourToShow } from '../../finder/panel/finder-parts.ts';
import { SEEN_KM } from '../../finder/panel/question.ts';
import type { PlaceData } from '../../finder/places/place-data.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { REGIONS, type RegionId } from '../../geo/regions.ts';
import { getFix, type PositionFix } from '../../map/follow/position-fix.ts';
import type { LoadBulletin } from '../avalanche/bulletin-door.ts';
import { keepSteps, leaveFinderEntry } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';
import { asShared } from '../tours/search-rows.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import { createGraphDay } from './graph-day.ts';
import { rankedRun } from './ranked-tours.ts';
import { groundUnder } from './tour-ground.ts';
import { createTourPages } from './tour-pages.ts';

const SAID_MS = 4000;
/** How far around the look point the tours on the screen lie, as a share of the camera's distance to it. */
const SEEN = 0.75;

export interface FinderHostParts {
  readonly tours: Pick<TourDoor, 'openDbTour' | 'openGraphTourView' | 'published'>;
  /** Null before the device has told one. */
  lastFix(): PositionFix | null;
  readonly loadBulletin: LoadBulletin;
}

const folderOf = (region: string) => tourgraphRegion(region as RegionId) ?? '';

export function createFinderHost(
  ctx: ShellContext,
  { tours, lastFix, loadBulletin }: FinderHostParts,
  data: PlaceData,
): TourFinder {
  const { $, S, env, map, neighbours, overlays, panelFocus, roots, runtime } = ctx;
  const readShared = sharing(fetchJSON);
  const read = (path: string) => readShared(`${roots.SITE}/${path}`, 'tour finder');
  let ownFix: LonLat | null = null;
  /** The finder closes for a tour, whose panel has opened behind it. */
  let hasShown = false;
  /** Told once it closes, or its own list would change under the reader. */
  const learned: Parameters<PlaceData['tellLevel']>[] = [];

  async function olderTour(tour: Parameters<typeof rankedRun>[0]) {
    const found = await rankedRun(tour, read);
    return found && decodeTour(found.run);
  }

  async function openRankedTour(tour: TourToShow): Promise<boolean> {
    const feature = await olderTour(tour);
    if (!feature) throw new Error('the catalogue lacks the tour');
    return tours.openDbTour(dbTour({ ...feature, name: feature.name || tour.n }));
  }

  /** Of a map in flight, where it lands. */
  function look() {
    const { fly, camera, controls } = map;
    return fly && !fly.arc
      ? { eye: fly.p1, target: fly.t1 }
      : { eye: camera.position, target: controls.target };
  }

  const root = () => document.getElementById('tgFinder') as HTMLElement;

  const finder: TourFinder = createTourFinder({
    regions: Object.keys(REGIONS) as RegionId[],
    runtime,
    panelFocus,
    fetchJSON: read,
    readNew: (path) => fetchJSON(`${roots.SITE}/${path}`, 'tour finder', { cache: 'no-cache' }),
    mapPlaces: neighbours.places,
    day: data.olderDays,
    graphDay: createGraphDay(data, folderOf),
    date: () => env.row()?.date ?? null,

    view() {
      if (!S.frame) return null;
      const { eye, target } = look();
      const [lon, lat] = S.frame.toGeo(target.x, target.z);
      const km = (SEEN * eye.distanceTo(target)) / 1000;
      return { lon, lat, km: Math.min(SEEN_KM.most, Math.max(SEEN_KM.least, km)) };
    },
    zoomOut(km) {
      if (!S.frame) return;
      const { target } = look();
      map.flyTo(...S.frame.toGeo(target.x, target.z), { dist: (1000 * km) / SEEN });
    },

    fix() {
      const fix = lastFix();
      return fix ? [fix.lon, fix.lat] : ownFix;
    },

    async me() {
      try {
        const { lon, lat } = await getFix();
        ownFix = [lon, lat];
        return ownFix;
      } catch {
        return null; // the list looks around the map's middle instead
      }
    },

    async show(tour) {
      const { tid, region, n: name } = tour;
      hasShown = tour.graph
        ? await tours.openGraphTourView(String(tid), folderOf(region), { name })
        : await openRankedTour(tour);
      return hasShown;
    },

    onOpen() {
      overlays.opened('finder');
      document.body.classList.add('finder-open');
      panelFocus.enter(root());
      panelFocus.setModal(root(), true);
    },
    keepSteps: (count) => keepSteps(overlays, history, count),
    onClose(how) {
      for (const level of learned.splice(0)) data.tellLevel(...level);
      if (how?.isForTour && overlays.entry) {
        nameOpen(null);
        leaveFinderEntry(overlays, history);
        neighbours.openNames.entryChanged();
      }
      overlays.closed('finder');
      document.body.classList.remove('finder-open');
      panelFocus.setModal(root(), false);
      panelFocus.leave(root());
      if (hasShown) panelFocus.enter($('sheetMeasure'));
      hasShown = false;
    },
    toast: (text) => env.toast(t(text), SAID_MS),
    phone: () => ctx.mqPhone.matches,
    bulletin: loadBulletin,
    async tourLine(tour, page) {
      const older = tour.graph ? null : await olderTour(tour);
      const ways = older
        ? [Array.from(older.lon, (lon, i): LonLat => [lon, older.lat[i]])]
        : await page?.ways?.();
      if (!ways?.length) return null;
      if (!S.terrainIndex) throw new Error('nobody knows yet where there are heights');
      return groundUnder(ways, { ts: () => S.ts, after: runtime.after });
    },

    learnLevel({ tid, region }, highest) {
      const date = env.row()?.date;
      if (date) learned.push([folderOf(region), date, String(tid), highest]);
    },

    dangerAtEnds: data.dangerAtEnds,
    followDay: data.followDay,

    publishedTours: async () => asShared(await (await tours.published()).sharedTours()),
    async openPublishedTour(slug) {
      overlays.opened('finder'); // until the tour's panel has opened, nothing else holds their entry
      try {
        const published = await tours.published();
        await published.openPublishedTour(slug);
      } finally {
        if (!finder.isOpen) overlays.closed('finder');
      }
    },
    tourPage: createTourPages({ root: roots.SITE, folderOf, places: neighbours.tourPlaces }),
  });
  overlays.finder = finder;
  return finder;
}
