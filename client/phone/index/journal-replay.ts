// Brings the loose copies up to date with what was noted since their list was written.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import type { OfflineJournalRecord } from '../records.ts';
import { looseFrom, type OfflineIndex } from './offline-index.ts';

/** Tells how many lines could be read: the last one may be torn. */
export function replayJournal(index: OfflineIndex, text: string): number {
  let lines = 0;
  for (const line of text.split('\n')) {
    const record = parsed(line);
    if (record === undefined) continue;
    lines++;
    if (isRecord(record)) apply(index, record as unknown as OfflineJournalRecord);
  }
  return lines;
}

function apply(index: OfflineIndex, record: OfflineJournalRecord): void {
  if (record.op === 'put') {
    const entry = looseFrom(record.e);
    if (entry) index.putLoose(entry);
  }
  if (record.op === 'del') index.dropLoose(record.k);
  if (record.op === 'touch') {
    const { t, n, d } = record;
    const entry = index.loose.get(record.k);
    if (entry) Object.assign(entry, { t, n, d });
  }
  if (record.op === 'tourTouch') {
    const { t, n, d } = record;
    const manifest = index.tours.get(record.id);
    if (manifest) Object.assign(manifest, { usedAt: t, n, d });
  }
}
