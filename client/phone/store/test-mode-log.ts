// In test mode, tells the phone's log now and then what the phone could answer by itself.
import type { OfflineStore, OfflineStoreEnv } from './store.ts';

const TOLD_MS = 5000;

/** Nothing when the page starts with its network. */
export function logTestMode(
  { copies, refusedBy, forced }: Pick<OfflineStore, 'copies' | 'refusedBy' | 'forced'>,
  { runtime, note }: Pick<OfflineStoreEnv, 'runtime' | 'note'>,
): void {
  if (!forced) return;
  let told = '';
  function tell(): void {
    const refused = JSON.stringify(Object.fromEntries(refusedBy));
    const counts = `${JSON.stringify(copies.stats)} · refused by kind ${refused}`;
    if (counts !== told) note(`test mode: ${counts}`);
    told = counts;
    runtime.after(TOLD_MS, tell);
  }
  runtime.after(TOLD_MS, tell);
}
