// A second forecast whose past weather was corrected by snow stations. It lies over the published one
// wherever it has the same run.

import { hoursAgo, innsbruckToday } from '../../core/days/dates.ts';
import { language } from '../../core/language/i18n.ts';
import { buildRows, overlayFine } from '../../forecast/calendar.ts';
import type { DayRow, ForecastManifest } from '../../forecast/records.ts';
import type { ShellContext } from '../shell-context.ts';
import { INGEST_MAX_AGE_H, type TreeInfo, treeDescription, treeStatus } from './tree-words.ts';

const INGEST_KEY = 'brelkan.ingestStations';
/** That the first rows wait for the tree; a phone that starts from its saved forecast waits less. */
const WAIT_MS = 1500;
const SAVED_WAIT_MS = 150;
/** How often a tree that comes late looks whether the first day is drawn. */
const FIRST_DAY_MS = 500;

interface Ingest {
  readonly current: ForecastManifest;
  readonly info: TreeInfo;
  readonly ageH: number;
}

export interface StationTree {
  /** The only way in which rows are made. */
  rowsOf(manifest: ForecastManifest): DayRow[];
  waitForIngest(): Promise<void>;
  /** The menu's switch; it does nothing until the tree has answered, or failed to. */
  toggleIngest(): void;
  paintIngest(): void;
}

export interface StationTreeParts {
  /** Asks the server also where the browser has a copy. */
  read(url: string): Promise<Response>;
  invalidateDateList(): void;
}

/** Starts to read the tree. */
export function createStationTree(ctx: ShellContext, parts: StationTreeParts): StationTree {
  const { $, S, roots, runtime } = ctx;
  const ownDescription = $('ingestDesc').textContent;
  let ingestOn = runtime.local.read(INGEST_KEY) !== '0';
  let ingest: Ingest | null = null;
  let ingestMissing = false;

  const ingestActive = () => ingestOn && ingest !== null && !S.fixture;

  function rowsOf(manifest: ForecastManifest): DayRow[] {
    const rows = buildRows(manifest, innsbruckToday(runtime.nowMs()));
    return ingest && ingestActive() ? overlayFine(rows, ingest.current, roots.DATA_ST) : rows;
  }

  async function readFile(name: string): Promise<unknown> {
    const response = await parts.read(`${roots.DATA_ST}/${name}`);
    if (!response.ok) throw new Error(`${name}: ${response.status}`);
    return response.json();
  }

  async function loadIngest(): Promise<void> {
    let info: TreeInfo;
    let current: ForecastManifest;
    try {
      // One after the other: without a tree, a single request tells.
      info = ((await readFile('ingest.json')) ?? {}) as TreeInfo;
      current = (await readFile('current.json')) as ForecastManifest;
    } catch (error) {
      console.info('the station-corrected forecast is not available:', error);
      ingestMissing = true;
      paintIngest();
      return;
    }
    if (typeof current?.dates !== 'object' || !current.dates) {
      console.info('the station-corrected forecast lists no days');
      return;
    }
    const ageH = hoursAgo(String(info.generated), runtime.nowMs()) ?? Infinity;
    if (ageH > INGEST_MAX_AGE_H) {
      console.info('the station-corrected forecast is old, made at', info.generated);
    }
    ingest = { current, info, ageH };
    paintIngest();
    if (ingestOn) reIngest();
  }

  /** Makes the rows anew and shows the chosen day as they have it. */
  function reIngest(): void {
    if (!S.current || !S.rows.length) return;
    // The loading screen would lift before any snow is there.
    if (S.firstPass) {
      runtime.after(FIRST_DAY_MS, reIngest);
      return;
    }
    const { spot, wxPreview } = ctx.neighbours;
    const chosen = wxPreview.active ? (wxPreview.committed ?? S.dateIdx) : S.dateIdx;
    const date = S.rows[chosen]?.date;
    S.rows = rowsOf(S.current);
    parts.invalidateDateList();
    spot.forgetAnswers();
    const index = S.rows.findIndex((row) => row.date === date);
    void ctx.setDate(index, { fromUser: false, keepStation: true });
    ctx.map.poke();
  }

  function paintIngest(): void {
    $('ingestRow').hidden = !ingest && !ingestMissing;
    const isOn = ingest ? ingestActive() : ingestOn;
    $('ingestShow').ariaChecked = String(isOn);
    $('ingestShow').classList.toggle('on', isOn);
    const info = ingest?.info ?? null;
    $('ingestDesc').textContent = treeDescription(info, language) ?? ownDescription;
    const row = ingestActive() ? ctx.env.row() : null;
    $('ingestThrough').textContent = treeStatus({
      info,
      ageH: ingest?.ageH ?? 0,
      isWanted: ingestOn,
      isDayCorrected: row && row.fineSt !== undefined && row.fine === row.fineSt,
    });
  }

  function setIngest(on: boolean): void {
    ingestOn = on;
    runtime.local.write(INGEST_KEY, on ? '1' : '0');
    paintIngest();
    reIngest();
  }

  const ingestLoad = loadIngest();

  return {
    rowsOf,
    paintIngest,

    async waitForIngest() {
      if (!ingestOn) return;
      const patience = new Promise<void>((done) => {
        runtime.after(S.fromPhone ? SAVED_WAIT_MS : WAIT_MS, done);
      });
      await Promise.race([ingestLoad, patience]);
    },

    toggleIngest() {
      if (ingest || ingestMissing) setIngest(!ingestOn);
    },
  };
}
