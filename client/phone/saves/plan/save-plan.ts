// Which files an offline save needs: everything that the map and the route finder read around a tour, or in a
// drawn circle. Reads only the indexes that list them, and downloads nothing.
import { isRecord } from '../../../core/foreign-json.ts';
import { type PublishedFile, publishedAs } from '../../../core/published.ts';
import type { TourLines } from '../../../route/document/route-lines.ts';
import type { PlanEntry, PlanRoots } from '../../records.ts';
import { makeArea, type OfflineArea } from '../area/area.ts';
import { cellsNear } from '../area/pieces.ts';
import { planBulletins } from './bulletins.ts';
import { planForecast } from './forecast.ts';
import { planHeights } from './heights.ts';
import { planMobileCoverage } from './mobile-coverage.ts';
import { planOverlays } from './overlays.ts';
import { planPictures } from './pictures.ts';
import { type PlanDraft, RING } from './plan-draft.ts';
import { planStatus } from './status.ts';
import { planTerrain } from './terrain.ts';

/** Of a tour's save, in metres. */
export const RADIUS = 1000;

/** Where on the site each root lies. One inside of another comes first. */
const FOLDERS = {
  merc: 'terrain/merc',
  terrain: 'terrain',
  data: 'data',
  stations: 'data-stations',
  avalanche: 'avalanche',
  coverage: 'coverage/v1',
  places: 'places',
  status: 'status',
} as const;

function fileUnder(roots: PlanRoots, url: string): PublishedFile | undefined {
  for (const [name, folder] of Object.entries(FOLDERS)) {
    const root = roots[name as keyof typeof FOLDERS]?.replace(/\/?$/, '/');
    if (root && url.startsWith(root)) return publishedAs(`${folder}/${url.slice(root.length)}`);
  }
  return undefined;
}

export interface PlanReader {
  /** Rejects when the file cannot be read. */
  fetchJSON(url: string): Promise<unknown>;
}

export interface SavePlan {
  readonly entries: readonly PlanEntry[];
  readonly area: OfflineArea;
  /** An index that could not be read, each with the reason. */
  readonly notes: readonly string[];
  /** The forecast's day, YYYY-MM-DD; null without a forecast. */
  readonly today: string | null;
}

export async function planTour(
  lines: TourLines,
  roots: PlanRoots,
  reader: PlanReader,
  radius = RADIUS,
): Promise<SavePlan> {
  const area = makeArea(lines, radius);
  const entries = new Map<string, PlanEntry>();
  const notes: string[] = [];
  const draft: PlanDraft = {
    roots,
    area,
    nearCells: cellsNear(area),
    ringCells: cellsNear(area, RING.coarse),
    add(url, kind) {
      if (entries.has(url)) return;
      entries.set(url, { url, kind, mut: fileUnder(roots, url)?.tour === 'anew' });
    },
    async readIndex(url, label) {
      try {
        const file = await reader.fetchJSON(url);
        return isRecord(file) ? file : null;
      } catch (error) {
        if (label) notes.push(`${label}: ${error instanceof Error ? error.message : error}`);
        return null;
      }
    },
  };

  await planTerrain(draft);
  await planHeights(draft);
  planPictures(draft);
  const today = await planForecast(draft);
  await planBulletins(draft, today);
  await planMobileCoverage(draft);
  await planOverlays(draft);
  await planStatus(draft);
  if (roots.wasm) draft.add(roots.wasm, 'router');
  return { entries: [...entries.values()], area, notes, today };
}
