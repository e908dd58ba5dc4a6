// A larger world's forecasts go further back than the sample's calendar: older days repeat the last ones.
import { join } from 'node:path';
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import type { ManifestDay } from '../../client/forecast/records.ts';
import type { Stage, World } from '../stage.ts';
import { share } from './share.ts';

/** Days from today: the first that the calendar does not have, and the last ones that are complete. */
const FIRST = 11;
const COMPLETE = 4;
/** They are published two days ahead. */
const COMING = 2;

interface OlderDay {
  readonly date: string;
  readonly like: string;
}

export function olderDays({ today, size }: World): OlderDay[] {
  const count = Math.max(0, size.days - COMING - FIRST);
  return Array.from({ length: count }, (_, i) => ({
    date: advanceDay(today, -FIRST - i),
    like: advanceDay(today, -1 - (i % COMPLETE)),
  }));
}

/** Files and folders bear their day, and the hour of their run after it. */
function renamed(text: string, { date, like }: OlderDay): string {
  const short = (day: string) => day.replaceAll('-', '');
  return text.replaceAll(like, date).replaceAll(short(like), short(date));
}

export const listedAs = (listed: ManifestDay, day: OlderDay): ManifestDay =>
  JSON.parse(renamed(JSON.stringify(listed), day));

const KINDS = ['dezorozer_30m', 'coarse_120m', 'overview'];

export const olderForecasts: Stage = {
  name: 'older days',
  plan: () => [],
  run: () => {},
  finish(_, world) {
    for (const day of olderDays(world)) {
      for (const kind of KINDS) {
        const from = join(world.folder, 'data', kind, day.like);
        const to = join(world.folder, 'data', kind, day.date);
        share(from, to, (text) => renamed(text, day));
      }
    }
  },
};
