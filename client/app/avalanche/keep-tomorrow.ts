// For whoever wakes in a hut without a signal: tomorrow's avalanche bulletin is on the device.
import { addDays, innsbruckToday } from '../../core/days/dates.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { type SeenParts, whileSeen } from '../../core/while-seen.ts';
import type { LoadBulletin } from './bulletin-door.ts';

const LOOK_MS = 3_600_000;

/** It comes out in the evening, when most pages have long been open. */
export async function keepTomorrow(loadBulletin: LoadBulletin, parts: SeenParts): Promise<void> {
  const bulletin = await untilAnswered(loadBulletin, parts);
  const read = () => bulletin?.readAhead(addDays(innsbruckToday(parts.clock.nowMs()), 1));
  read();
  whileSeen(LOOK_MS, read, parts);
}
