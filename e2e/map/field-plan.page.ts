// Runs in the page: the field plan over the sample world, through the page's own queue and decoders.

import { sched } from '../../client/core/net/downloads.ts';
import { net } from '../../client/core/net/net.ts';
import { nq } from '../../client/core/raster/nq.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import type { FieldEntry, ProductIndex } from '../../client/forecast/records.ts';
import { publishedGround } from '../../client/ground/cells/published-ground.ts';
import type { TerrainIndex } from '../../client/ground/cells/terrain-index.ts';
import { createPriority } from '../../client/map/plan/download-order.ts';
import { fakePlanMap } from '../../client/map/plan/fake-plan-map.ts';
import { createFieldPlan } from '../../client/map/plan/field-plan.ts';

const DAY = '2027-01-20';
const RUN = '2027012000';

const json = (url: string) => fetch(url).then((answer) => answer.json());

/** Bytes that the pass behind the loading screen told and read, and what the cells hold after the one that follows. */
export async function firstPasses(lon: number, lat: number) {
  const index = (await json('/terrain/index.json')) as TerrainIndex;
  const { ctx, env, S, ts, look } = fakePlanMap(browserRuntime, Object.keys(index.coarse), {
    index,
    raster: publishedGround.raster,
    root: '/terrain',
  });
  const read = async (product: string): Promise<ProductIndex> => {
    const found = (await json(`/data/${product}/${DAY}/${RUN}/index.json`)) as ProductIndex;
    return { ...found, cellSet: new Set(found.cells) };
  };
  const [fine, coarse] = [await read('dezorozer_30m'), await read('coarse_120m')];
  env.row = () => ({ fine: { path: 'fine' }, coarse: { path: 'coarse' } }) as never;
  env.loadIndex = async (entry) => (entry ? (entry.path === 'fine' ? fine : coarse) : null);
  env.pickField = (a, b, nearEnough, cell) =>
    [nearEnough ? a : b, nearEnough ? b : a].find((each) => each?.cellSet?.has(cell)) ?? null;
  env.applyField = async (tile, field) => {
    if (!field) return;
    const url = `/data/${field.product}/${DAY}/${RUN}/cells/${tile.cell}.nq.gz`;
    const tag = { what: 'field', cell: tile.cell } as const;
    await nq.load(url, { bytes: field.bytes[tile.cell], tag });
    tile.setFields({ product: field.product } as FieldEntry);
  };
  let told = 0;
  env.splash.expectBytes = (bytes) => (told += bytes);
  const map = ctx as unknown as Parameters<typeof createPriority>[0];
  Object.assign(ctx.controls, { addEventListener: () => {} });
  Object.assign(ctx, createPriority(map));
  look(lon, lat, 15_000);
  S.firstPass = true;
  const plan = createFieldPlan(ctx);
  await plan.updateLOD(true);
  const bytes = net.done;
  S.firstPass = false;
  await plan.updateLOD();
  const isReading = () => [...ts.tiles.values()].some(({ wantTier }) => wantTier);
  while (isReading()) await new Promise((look) => setTimeout(look, 50));
  return {
    told,
    read: bytes,
    failed: sched.stats().failed,
    cells: Array.from(ts.tiles.values(), ({ cell, tier, fieldA }) => [cell, tier, fieldA?.product]),
  };
}
