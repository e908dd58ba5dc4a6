// Which files an offline save needs: everything that the map and the route finder read around a tour, or in a
// drawn circle. Reads only the indexes that list them, and downloads nothing.
import { isRecord } from '../../../core/foreign-json.ts';
import { type PublishedFile, publishedAs } from '../../../core/published.ts';
import { TileList } from '../../../ground/cells/tile-list.ts';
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

export type Parse = (text: string) => unknown;

export interface PlanReader {
  /** Rejects when the file cannot be read. `parse` stands in for `JSON.parse`. */
  fetchJSON(url: string, parse?: Parse): Promise<unknown>;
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
  const place = {
    roots,
    area,
    nearCells: cellsNear(area),
    ringCells: cellsNear(area, RING.coarse),
  };
  const forecast = planPart(place, reader, planForecast);
  const today = forecast.then(({ answer }) => answer);
  // Most of the time goes by until an index begins to come: none waits for another kind's.
  const parts = await Promise.all([
    planPart(place, reader, planTerrain),
    planPart(place, reader, planHeights),
    planPart(place, reader, planPictures),
    forecast,
    planPart(place, reader, (draft) => planBulletins(draft, today)),
    planPart(place, reader, planMobileCoverage),
    planPart(place, reader, planOverlays),
    planPart(place, reader, planStatus),
  ]);

  const entries = new Map<string, PlanEntry>();
  const files = parts.flatMap((part) => part.files);
  if (roots.wasm) files.push({ url: roots.wasm, kind: 'router' });
  for (const { url, kind, bytes } of files) {
    if (entries.has(url)) continue;
    entries.set(url, { url, kind, mut: fileUnder(roots, url)?.tour === 'anew', bytes });
  }
  const notes = parts.flatMap((part) => part.notes);
  return { entries: [...entries.values()], area, notes, today: await today };
}

type PlannedFile = Pick<PlanEntry, 'url' | 'kind' | 'bytes'>;

/** What one kind of data adds. Kinds are read at the same time, and their files still stand one kind after the other. */
async function planPart<Answer>(
  place: Omit<PlanDraft, 'add' | 'readIndex' | 'readTiles'>,
  reader: PlanReader,
  plan: (draft: PlanDraft) => Answer,
) {
  const files: PlannedFile[] = [];
  const notes: string[] = [];
  async function read(url: string, label?: string, parse?: Parse): Promise<unknown> {
    try {
      return await reader.fetchJSON(url, parse);
    } catch (error) {
      if (label) notes.push(`${label}: ${error instanceof Error ? error.message : error}`);
      return null;
    }
  }
  const answer = await plan({
    ...place,
    add: (url, kind, bytes) => void files.push({ url, kind, bytes }),
    async readIndex(url, label) {
      const file = await read(url, label);
      return isRecord(file) ? file : null;
    },
    async readTiles(url, label) {
      const file = await read(url, label, (text) => new TileList(text));
      return file instanceof TileList ? file : null;
    },
  });
  return { answer, files, notes };
}
