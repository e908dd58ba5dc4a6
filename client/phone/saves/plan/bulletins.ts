// The avalanche bulletins of the coming and the last days, and of the day that the map shows.
import { SIDE_FOLDERS } from '../../../avalanche/day/side-files.ts';
import { advanceDay, daysBetween } from '../../../core/days/vienna-clock.ts';
import { isRecord } from '../../../core/foreign-json.ts';
import { dayKey } from '../../index/budget.ts';
import { entryOf, type PlanDraft } from './plan-draft.ts';

const DAYS_BACK = 2;

export async function planBulletins(
  { roots, readIndex, add }: PlanDraft,
  forecastDay: Promise<string | null>,
): Promise<void> {
  const { avalanche: root, avyDay } = roots;
  if (!root) return;
  const index = await readIndex(`${root}/index.json`, 'avalanche index');
  add(`${root}/index.json`, 'index');
  add(`${root}/${index?.regions_file ?? 'regions_v1.json'}`, 'avalanche');

  const today = String(index?.today ?? (await forecastDay) ?? dayKey());
  const first = advanceDay(today, -DAYS_BACK);
  const listed = isRecord(index?.days) ? Object.keys(index.days) : [];
  const upcoming = index?.latest ? daysBetween(first, String(index.latest)) + 1 : 0;
  const days = [
    ...listed.filter((day) => day >= first),
    ...Array.from({ length: upcoming }, (_, i) => advanceDay(first, i)),
    // The bulletin of the evening before may still be in force.
    ...(avyDay ? [avyDay, advanceDay(avyDay, -1)] : []),
  ];
  for (const day of days) {
    add(`${root}/${entryOf(index?.days, day)?.file ?? `${day}.json`}`, 'avalanche');
    // Without them a bulletin has its colours, but hardly a word in the person's language.
    for (const folder of Object.values(SIDE_FOLDERS)) {
      add(`${root}/${folder}/${day}.json`, 'avalanche');
    }
  }
}
