// Where the device keeps field reports, for those who want to know whether there are any without loading what
// reads them.
import type { TextStore } from '../../core/runtime.ts';

export const DATABASE = 'brelkan-reports';
/** Holds them where the browser's database does not open. */
export const LOCAL_KEY = 'brelkan.reports.outbox';

/** False where no report was ever kept. */
export async function mayHoldReports(local: Pick<TextStore, 'read'>): Promise<boolean> {
  if (local.read(LOCAL_KEY) !== null) return true;
  try {
    const databases = await indexedDB.databases();
    return databases.some(({ name }) => name === DATABASE);
  } catch {
    return true; // older browsers have no list of them
  }
}
