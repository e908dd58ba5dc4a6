// The places that can keep field reports, the most lasting first.
import { type Databases, openStore } from '../../core/database.ts';
import type { TextStore } from '../../core/runtime.ts';
import type { FieldReport } from '../record/field-report.ts';
import { DATABASE, LOCAL_KEY } from './where-kept.ts';

/**
 * The outbox works through this contract alone and need not know which store it got. A put that
 * could not save has to reject, since enqueue passes that straight on to whoever filed the report.
 * Removing an id that is not there changes nothing.
 */
export interface OutboxBackend {
  readonly kind: 'indexeddb' | 'localstorage' | 'memory';
  list(): Promise<readonly FieldReport[]>;
  /** Takes the place of the one with the same id. */
  put(report: FieldReport): Promise<void>;
  remove(id: string): Promise<void>;
}

const PROBE_KEY = 'brelkan.reports.probe';

const refused = (cause?: unknown) =>
  new Error('storage on this phone refused the write (full or blocked): the report was not saved', {
    cause,
  });

function idbBackend(databases: Databases): OutboxBackend {
  const run = openStore(databases, { database: DATABASE, store: 'outbox', keyPath: 'id' });

  return {
    kind: 'indexeddb',
    list: () => run<FieldReport[]>('readonly', (store) => store.getAll()),
    async put(report) {
      try {
        await run('readwrite', (store) => store.put(report));
      } catch (error) {
        throw refused(error);
      }
    },
    async remove(id) {
      await run('readwrite', (store) => store.delete(id));
    },
  };
}

export function localBackend(local: TextStore): OutboxBackend {
  function read(): FieldReport[] {
    try {
      const kept: unknown = JSON.parse(local.read(LOCAL_KEY) ?? '[]');
      return Array.isArray(kept) ? kept : [];
    } catch {
      return []; // not ours: the next write takes its place
    }
  }
  const without = (id: string) => read().filter((report) => report.id !== id);
  // An empty list takes the key away instead of storing '[]', because mayHoldReports counts any
  // text under it as reports.
  function write(reports: readonly FieldReport[]): void {
    if (reports.length === 0) local.remove(LOCAL_KEY);
    else if (!local.write(LOCAL_KEY, JSON.stringify(reports))) throw refused();
  }
  return {
    kind: 'localstorage',
    list: async () => read(),
    // A replaced report moves to the end: with [A, B] kept, putting A again leaves [B, A].
    put: async (report) => write([...without(report.id), report]),
    remove: async (id) => write(without(id)),
  };
}

export function memoryBackend(): OutboxBackend {
  const reports = new Map<string, FieldReport>();
  return {
    kind: 'memory',
    list: async () => [...reports.values()],
    put: async (report) => void reports.set(report.id, report),
    remove: async (id) => void reports.delete(id),
  };
}

/** What an earlier visit kept as text, because the database was closed to it. */
async function moveIn(from: OutboxBackend, to: OutboxBackend): Promise<void> {
  try {
    for (const report of await from.list()) {
      // Put comes before remove, so a page that ends in between leaves the report in both places
      // and not in neither; the next move overwrites it under the same id.
      await to.put(report);
      await from.remove(report.id);
    }
  } catch (error) {
    console.warn('reports kept as text stay there', error);
  }
}

/** The first that works. */
export async function chooseBackend(
  databases: Databases,
  local: TextStore,
): Promise<OutboxBackend> {
  const asText = localBackend(local);
  if (databases) {
    const database = idbBackend(databases);
    try {
      // Reading the list is the trial: a database that will not open rejects here, and the text
      // store gets its turn. moveIn catches its own failures, so one report that cannot be moved
      // does not cost the database.
      await database.list();
      await moveIn(asText, database);
      return database;
    } catch {
      // Closed in many a private window.
    }
  }
  // Only a real write shows whether text can be stored. In memory, reports last no longer than the
  // page.
  if (!local.write(PROBE_KEY, '1')) return memoryBackend();
  local.remove(PROBE_KEY);
  return asText;
}
