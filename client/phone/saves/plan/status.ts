// What resorts say of their lifts and runs.
import { isRecord, listOf } from '../../../core/foreign-json.ts';
import { addressOf } from '../../../core/published.ts';
import { type PlanDraft, under } from './plan-draft.ts';

export async function planStatus({ roots, readIndex, add }: PlanDraft): Promise<void> {
  const { status, places } = roots;
  if (!status) return;
  const urlOf = (file: string) => under(status, addressOf('resortStatus', file));
  const index = await readIndex(urlOf('index'), 'lift status index');
  add(urlOf('index'), 'overlay');
  for (const resort of listOf(index?.resorts)) {
    const slug = isRecord(resort) && resort.slug;
    if (!slug) continue;
    add(urlOf(`${slug}`), 'overlay');
    if (places) add(under(places, addressOf('liveStatus', `${slug}`)), 'overlay');
  }
}
