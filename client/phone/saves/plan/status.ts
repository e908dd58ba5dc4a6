// What resorts say of their lifts and runs.
import { isRecord, listOf } from '../../../core/foreign-json.ts';
import type { PlanDraft } from './plan-draft.ts';

export async function planStatus({ roots, readIndex, add }: PlanDraft): Promise<void> {
  const { status, places } = roots;
  if (!status) return;
  const index = await readIndex(`${status}/index.json`, 'lift status index');
  add(`${status}/index.json`, 'overlay');
  for (const resort of listOf(index?.resorts)) {
    const slug = isRecord(resort) && resort.slug;
    if (!slug) continue;
    add(`${status}/${slug}.json`, 'overlay');
    if (places) add(`${places}/status_live_map/${slug}.json`, 'overlay');
  }
}
