// A second forecast whose past weather was corrected by snow stations. It lies over the published one
// wherever it has the same run.
import { hoursAgo, innsbruckToday } from '../core/days/dates.ts';
import { untilAnswered } from '../core/net/until-answered.ts';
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
  readonly S: Pick<
    ForecastState,
    'rows' | 'current' | 'fixture' | 'fromPhone' | 'indexes' | 'fields'
  >;
  readonly roots: Pick<ForecastRoots, 'DATA_ST'>;
  readonly runtime: Runtime;
}

export type CorrectedTree = ReturnType<typeof createCorrectedTree>;

/** Starts to read the tree. `readFresh` asks the server also where the browser has a copy. */
export function createCorrectedTree(
  { S, roots, runtime }: CorrectedTreeHost,
  readFresh: (url: string) => Promise<unknown>,
) {
  let ingestOn = runtime.local.read(INGEST_KEY) !== '0';
  let ingest: Ingest | null = null;
  let ingestMissing = false;

  let reading: Promise<void> | null = null;
  let hear = () => {};

  const readFile = (name: string) => readFresh(`${roots.DATA_ST}/${name}`);

  /** Days are corrected again under their old addresses. What cells draw of them stays until the new snow is there. */
  function forgetSnow(): void {
    S.indexes = new Map();
    for (const key of S.fields.map.keys()) {
      if (key.startsWith(`${roots.DATA_ST}|`)) S.fields.map.delete(key);
    }
  }

  /** Whether there is another one than before. */
  async function readTree(): Promise<boolean> {
    // One after the other: without a tree, or without a newer one, a single request tells.
    const info = ((await readFile('ingest.json')) ?? {}) as TreeInfo;
    if (ingest && info.generated === ingest.info.generated) return false;
    const current = (await readFile('current.json')) as ForecastManifest;
    ingestMissing = false;
    if (typeof current?.dates !== 'object' || !current.dates) {
      console.info('the station-corrected forecast lists no days');
      return false;
    }
    const ageH = hoursAgo(String(info.generated), runtime.nowMs()) ?? Infinity;
    if (ageH > INGEST_MAX_AGE_H) {
      console.info('the station-corrected forecast is old, made at', info.generated);
    }
    if (ingest) forgetSnow();
    ingest = { current, info, ageH };
    return true;
  }

  /** Settles when the tree has answered, or failed to: then it is tried again until it does. */
  function renew(): Promise<void> {
    reading ??= new Promise((settle) => {
      const failed = (error: unknown) => {
        console.info('the station-corrected forecast is not available:', error);
        if (!ingest) {
          ingestMissing = true;
          hear();
        }
        settle();
      };
      void untilAnswered(readTree, { clock: runtime, failed }).then((isNew) => {
        reading = null;
        if (isNew === null) failed('there is none');
        if (isNew) hear();
        settle();
      });
    });
    return reading;
  }

  const ingestLoad = renew();
  const ingestActive = () => ingestOn && ingest !== null && !S.fixture;

  function rowsOf(manifest: ForecastManifest): DayRow[] {
    const rows = buildRows(manifest, innsbruckToday(runtime.nowMs()));
    return ingest && ingestActive() ? overlayFine(rows, ingest.current, roots.DATA_ST) : rows;
  }

  return {
    renew,
    forgetSnow,
    ingestActive,

    /** `news`: another tree has come, or none. */
    onNews(news: () => void): void {
      hear = news;
    },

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
