// Runs, huts, ski tours and names.
import { listOf } from '../../../core/foreign-json.ts';
import { addressOf } from '../../../core/published.ts';
import { graphCovers, graphFile } from '../../../extras/graph/graph-files.ts';
import { tilesCovering } from '../../../extras/graph/hazard-files.ts';
import { tileBox } from '../../../geo/overlay-tiles.ts';
import type { GeoBox } from '../../../geo/rectangles.ts';
import { REGIONS, regionOfLon } from '../../../geo/regions.ts';
import { cellsNear } from '../area/pieces.ts';
import { bytesOf, entryOf, type JsonRecord, type PlanDraft, RING, under } from './plan-draft.ts';

/** Of the files of one kind, by their names. */
type UrlOf = (file: string) => string;

export async function planOverlays(draft: PlanDraft): Promise<void> {
  const { roots, area, add } = draft;
  const { places } = roots;
  if (!places) return;
  const range = regionOfLon(area.lon0);
  const filesOf =
    (kind: string): UrlOf =>
    (file) =>
      under(places, addressOf('overlay', kind, range, file));
  const inTiles: Readonly<Record<string, UrlOf>> = {
    pistes: filesOf('pistes'),
    huts: filesOf('huts'),
    names: (file) => under(places, addressOf('placeTile', range, file)),
  };
  const planTours = async () => {
    const graph = await planGraph(draft, (file) => under(places, graphFile(range, file)));
    if (graph && !graph.bbox) return;
    const urlOf = filesOf('tours');
    const isNew = (box: GeoBox) => !graphCovers(graph?.bbox, ...box);
    if (await planTiles(draft, urlOf, `tours ${range} index`, isNew)) {
      for (const name of ['index', 'search', 'finder']) add(urlOf(name), 'overlay');
    }
  };

  await Promise.all([
    ...Object.entries(inTiles).map(async ([kind, urlOf]) => {
      if (await planTiles(draft, urlOf, `${kind} ${range} index`)) add(urlOf('index'), 'overlay');
    }),
    planTours(),
  ]);

  // The route finder follows them where somebody paints along one.
  for (const cell of cellsNear(area, RING.overlay)) add(filesOf('roads')(cell), 'overlay');

  add(under(places, addressOf('skiAreas', range)), 'overlay');
  const names = Object.values(REGIONS[range].places).map((url) => url.replace('./', ''));
  for (const address of [addressOf('corrections'), addressOf('chosenNames'), ...names]) {
    add(under(places, address), 'overlay');
  }
}

/** Whether any tile is near. */
async function planTiles(
  { area, readIndex, add }: PlanDraft,
  urlOf: UrlOf,
  label: string,
  isWanted: (box: GeoBox) => boolean = () => true,
): Promise<boolean> {
  const index = await readIndex(urlOf('index'), label);
  const near = Object.keys(index?.tiles ?? {}).filter((key) => {
    const box = boxOf(key, entryOf(index?.tiles, key));
    return box && isWanted(box) && area.near(...box, RING.overlay);
  });
  for (const key of near) add(urlOf(key), 'overlay', bytesOf(entryOf(index?.tiles, key)));
  return near.length > 0;
}

function boxOf(key: string, entry: JsonRecord | null): GeoBox | null {
  const given = listOf(entry?.box);
  const isWhole = given.length === 4 && given.every((side) => typeof side === 'number');
  return isWhole ? (given as unknown as GeoBox) : tileBox(key);
}

/**
 * The index; null for a range whose tours have no network. Its files are asked for all the same: without a signal, only
 * those that a save has not found are known not to be published, and any other counts as one that could not be read.
 */
async function planGraph(
  { area, readIndex, add }: PlanDraft,
  urlOf: UrlOf,
): Promise<JsonRecord | null> {
  const graph = await readIndex(urlOf('index'));
  for (const name of ['index', 'rules', 'search', 'finder']) add(urlOf(name), 'overlay');
  for (const [list, tiles] of [
    ['conn', graph?.conn_tiles],
    ['unsorted', graph?.unsorted_tiles],
  ] as const) {
    for (const key of listOf(tiles)) {
      const box = tileBox(String(key));
      if (box && area.near(...box, RING.overlay)) add(urlOf(`${list}/${key}`), 'overlay');
    }
  }
  for (const key of tilesCovering(area.bboxPlus(RING.overlay))) {
    add(urlOf(`hazards/${key}`), 'overlay');
  }
  return graph;
}
