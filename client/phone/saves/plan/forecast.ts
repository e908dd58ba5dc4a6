// The snow of each day, near in 30 m and around in 120 m cells, also as stations have corrected it.
import { advanceDay } from '../../../core/days/vienna-clock.ts';
import { isRecord, listOf } from '../../../core/foreign-json.ts';
import { FINE, productIndexUrl } from '../../../forecast/records.ts';
import { dayKey } from '../../index/budget.ts';
import { cellsNear } from '../area/pieces.ts';
import { bytesOf, entryOf, type JsonRecord, type PlanDraft, RING } from './plan-draft.ts';

/** The longest stretch that fresh snow is counted over. */
const DAYS_BACK = 5;
const COARSE = 'coarse_120m';

/** The forecast's own day; null when its list can't be read. */
export async function planForecast(draft: PlanDraft): Promise<string | null> {
  const { roots, area, ringCells, readIndex, add } = draft;
  const root = roots.data;
  if (!root) return null;
  const current = await readIndex(`${root}/current.json`, 'current.json');
  add(`${root}/current.json`, 'index');
  if (!current) return null;
  if (current.accuracy) add(`${root}/${current.accuracy}`, 'index');

  const today = String(current.today ?? dayKey());
  const first = advanceDay(today, -DAYS_BACK);
  const fineCells = cellsNear(area, RING.field30);
  const days = planDays(draft, root, current, first, { [FINE]: fineCells, [COARSE]: ringCells });
  const corrected = roots.stations && planCorrected(draft, roots.stations, first, fineCells);
  await Promise.all([days, corrected]);
  return today;
}

/** Where there are corrected cells, the map reads their 30 m snow from nowhere else. */
async function planCorrected(
  draft: PlanDraft,
  root: string,
  first: string,
  cells: readonly string[],
): Promise<void> {
  const current = await draft.readIndex(`${root}/current.json`, 'corrected current.json');
  draft.add(`${root}/ingest.json`, 'index');
  draft.add(`${root}/current.json`, 'index');
  if (!current) return;
  await planDays(draft, root, current, first, { [FINE]: cells });
}

/** The cells wanted of each product. */
type WantedCells = Readonly<Record<string, readonly string[]>>;

async function planDays(
  draft: PlanDraft,
  root: string,
  { dates }: JsonRecord,
  first: string,
  wanted: WantedCells,
): Promise<void> {
  const days = Object.keys(dates ?? {})
    .filter((date) => date >= first)
    .sort();
  const products = days.flatMap((date) =>
    Object.entries(wanted).map(([product, cells]) => {
      const path = entryOf(entryOf(dates, date), product)?.path;
      return typeof path === 'string'
        ? planProduct(draft, productIndexUrl(root, path), `${product} ${date}`, cells)
        : null;
    }),
  );
  await Promise.all(products);
}

async function planProduct(
  { readIndex, add }: PlanDraft,
  url: string,
  label: string,
  wanted: readonly string[],
): Promise<void> {
  const index = await readIndex(url, label);
  if (!Array.isArray(index?.cells)) return;
  // A run's files never change: a newer run has a folder of its own.
  add(url, 'forecast');
  const listed = new Set(listOf(index.cells));
  const folder = url.replace(/index\.json$/, 'cells/');
  const sizes = isRecord(index.bytes) ? index.bytes : null;
  for (const cell of wanted) {
    if (listed.has(cell)) add(`${folder}${cell}.nq.gz`, 'forecast', bytesOf(sizes, cell));
  }
}
