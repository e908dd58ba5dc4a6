// A second forecast whose past weather was corrected by snow stations. It lies over the published one
// wherever it has the same run.
import { hoursAgo, innsbruckToday } from '../core/days/dates.ts';
import type { Runtime } from '../core/runtime.ts';
import { buildRows, overlayFine } from './calendar.ts';
import type { ForecastRoots } from './manifest.ts';
import type { DayRow, ForecastManifest } from './records.ts';
import type { ForecastState } from './state.ts';

const INGEST_KEY = 'brelkan.ingestStations';
/** That the first rows wait for the tree; a phone that starts from its saved forecast waits less. */
const WAIT_MS = 1500;
const SAVED_WAIT_MS = 150;
export const INGEST_MAX_AGE_H = 36;

/** `ingest.json`, which may come from an address in a link. */
export interface TreeInfo {
  readonly generated?: unknown;
  /** By language. */
  readonly description?: unknown;
  /** The last day whose measurements went in. */
  readonly stations_through?: unknown;
}

interface Ingest {
  readonly current: ForecastManifest;
  readonly info: TreeInfo;
  /** Hours since it was made; Infinity for unknown. */
  readonly ageH: number;
}

export interface CorrectedTreeHost {
  readonly S: Pick<ForecastState, 'rows' | 'current' | 'fixture' | 'fromPhone'>;
  readonly roots: Pick<ForecastRoots, 'DATA_ST'>;
  readonly runtime: Runtime;
}

export type CorrectedTree = ReturnType<typeof createCorrectedTree>;

/** Starts to read the tree. `readFresh` asks the server also where the browser has a copy. */
export function createCorrectedTree(
  { S, roots, runtime }: CorrectedTreeHost,
  readFresh: (url: string) => Promise<Response>,
) {
  let ingestOn = runtime.local.read(INGEST_KEY) !== '0';
  let ingest: Ingest | null = null;
  let ingestMissing = false;

  async function readFile(name: string): Promise<unknown> {
    const response = await readFresh(`${roots.DATA_ST}/${name}`);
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
  }

  const ingestLoad = loadIngest();
  const ingestActive = () => ingestOn && ingest !== null && !S.fixture;

  function rowsOf(manifest: ForecastManifest): DayRow[] {
    const rows = buildRows(manifest, innsbruckToday(runtime.nowMs()));
    return ingest && ingestActive() ? overlayFine(rows, ingest.current, roots.DATA_ST) : rows;
  }

  return {
    /** Settles when the tree has answered, or failed to. */
    ingestLoad,
    ingestActive,

    get ingest() {
      return ingest;
    },
    /** The server has none. */
    get ingestMissing() {
      return ingestMissing;
    },
    /** The reader's choice. */
    get ingestOn() {
      return ingestOn;
    },
    /** The device keeps it. */
    setIngest(on: boolean): void {
      ingestOn = on;
      runtime.local.write(INGEST_KEY, on ? '1' : '0');
    },

    async waitForIngest(): Promise<void> {
      if (!ingestOn) return;
      const patience = new Promise<void>((done) => {
        runtime.after(S.fromPhone ? SAVED_WAIT_MS : WAIT_MS, done);
      });
      await Promise.race([ingestLoad, patience]);
    },

    /** The only way in which the calendar's rows are made. */
    layRows(manifest: ForecastManifest): void {
      S.rows = rowsOf(manifest);
    },
  };
}
