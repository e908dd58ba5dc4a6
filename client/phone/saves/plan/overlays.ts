// Runs, huts, ski tours and names.
import { listOf } from '../../../core/foreign-json.ts';
import { graphCovers, tourgraphRegion } from '../../../extras/graph/graph-files.ts';
import { tilesCovering } from '../../../extras/graph/hazard-files.ts';
import { tileBox } from '../../../geo/overlay-tiles.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { REGIONS, regionOfLon } from '../../../geo/regions.ts';
import { cellsNear } from '../area/pieces.ts';
import { entryOf, type JsonRecord, type PlanDraft, RING } from './plan-draft.ts';

export async function planOverlays(draft: PlanDraft): Promise<void> {
  const { roots, area, add } = draft;
  const { places } = roots;
  if (!places) return;
  const range = regionOfLon(area.lon0);
  for (const kind of ['pistes', 'huts']) {
    const folder = `${places}/overlays/${kind}/${range}`;
    if (await planTiles(draft, folder, `${kind} ${range} index`)) {
      add(`${folder}/index.json`, 'overlay');
    }
  }

  const graph = await planGraph(draft, `${places}/overlays/tourgraph/${tourgraphRegion(range)}`);
  if (!graph || graph.bbox) {
    const folder = `${places}/overlays/tours/${range}`;
    const isNew = (box: GeoBox) => !graphCovers(graph?.bbox, ...box);
    if (await planTiles(draft, folder, `tours ${range} index`, isNew)) {
      for (const name of ['index', 'search', 'finder']) add(`${folder}/${name}.json`, 'overlay');
    }
  }

  // The route finder follows them where somebody paints along one.
  for (const cell of cellsNear(area, RING.overlay)) {
    add(`${places}/overlays/roads/${range}/${cell}.json`, 'overlay');
  }

  const names = Object.values(REGIONS[range].places);
  for (const file of [
    'overlays/corrections.json',
    `skiareas/${range}.json`,
    'curated_labels.json',
    ...names.map((name) => name.replace(/^(\.\/)?places\//, '')),
  ]) {
    add(`${places}/${file}`, 'overlay');
  }
}

/** Whether any tile is near. */
async function planTiles(
  { area, readIndex, add }: PlanDraft,
  folder: string,
  label: string,
  isWanted: (box: GeoBox) => boolean = () => true,
): Promise<boolean> {
  const index = await readIndex(`${folder}/index.json`, label);
  const near = Object.keys(index?.tiles ?? {}).filter((key) => {
    const box = boxOf(key, entryOf(index?.tiles, key));
    return box && isWanted(box) && area.near(...box, RING.overlay);
  });
  for (const key of near) add(`${folder}/${key}.json`, 'overlay');
  return near.length > 0;
}

function boxOf(key: string, entry: JsonRecord | null): GeoBox | null {
  const given = listOf(entry?.box);
  const isWhole = given.length === 4 && given.every((side) => typeof side === 'number');
  return isWhole ? (given as unknown as GeoBox) : tileBox(key);
}

/** The index; null for a range whose tours have no network. */
async function planGraph(
  { area, readIndex, add }: PlanDraft,
  folder: string,
): Promise<JsonRecord | null> {
  const graph = await readIndex(`${folder}/index.json`);
  if (!graph) return null;
  for (const name of ['index', 'rules', 'search', 'finder']) {
    add(`${folder}/${name}.json`, 'overlay');
  }
  for (const [list, tiles] of [
    ['conn', graph.conn_tiles],
    ['unsorted', graph.unsorted_tiles],
  ] as const) {
    for (const key of listOf(tiles)) {
      const box = tileBox(String(key));
      if (box && area.near(...box, RING.overlay)) add(`${folder}/${list}/${key}.json`, 'overlay');
    }
  }
  for (const key of tilesCovering(area.bboxPlus(RING.overlay))) {
    add(`${folder}/hazards/${key}.json`, 'overlay');
  }
  return graph;
}
