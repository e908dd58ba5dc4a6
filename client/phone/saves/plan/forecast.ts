// The snow of each day, near in 30 m and around in 120 m cells, also as stations have corrected it.
import { advanceDay } from '../../../core/days/vienna-clock.ts';
import { listOf } from '../../../core/foreign-json.ts';
import { FINE, productIndexUrl } from '../../../forecast/records.ts';
import { dayKey } from '../../index/budget.ts';
import { cellsNear } from '../area/pieces.ts';
import { entryOf, type JsonRecord, type PlanDraft, RING } from './plan-draft.ts';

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
  for (const date of datesOf(current, first)) {
    await planProduct(draft, root, current, date, FINE, fineCells);
    await planProduct(draft, root, current, date, COARSE, ringCells);
  }
  if (roots.stations) await planCorrected(draft, roots.stations, first, fineCells);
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
  for (const date of datesOf(current, first)) {
    await planProduct(draft, root, current, date, FINE, cells);
  }
}

function datesOf({ dates }: JsonRecord, first: string): string[] {
  return Object.keys(dates ?? {})
    .filter((date) => date >= first)
    .sort();
}

async function planProduct(
  { readIndex, add }: PlanDraft,
  root: string,
  current: JsonRecord,
  date: string,
  product: string,
  wanted: readonly string[],
): Promise<void> {
  const path = entryOf(entryOf(current.dates, date), product)?.path;
  if (typeof path !== 'string') return;
  const url = productIndexUrl(root, path);
  const index = await readIndex(url, `${product} ${date}`);
  if (!Array.isArray(index?.cells)) return;
  // A run's files never change: a newer run has a folder of its own.
  add(url, 'forecast');
  const listed = new Set(listOf(index.cells));
  const folder = url.replace(/index\.json$/, 'cells/');
  for (const cell of wanted) if (listed.has(cell)) add(`${folder}${cell}.nq.gz`, 'forecast');
}
