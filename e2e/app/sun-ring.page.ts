// Runs in the page: a date pill with the sun around it, over no map.

import { createSunControls } from '../../client/app/sun-ring/sun-ring.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { createCastShadows } from '../../client/sky/cast-shadows.ts';

const DAY = '2027-01-20';
/**
 * The shadows and the ring both read the day through a function, so what setDay stores here
 * reaches both at their next read.
 */
const seen = { day: DAY, taps: 0 };
/**
 * 720 minutes is noon, which the state reports before any drag. The cast hides missing members
 * from the compiler.
 */
const shadows = createCastShadows({
  clock: browserRuntime,
  coarse: false,
  time: 720,
  date: () => seen.day,
  poke: () => {},
} as unknown as Parameters<typeof createCastShadows>[0]);

export function start(): void {
  document.body.innerHTML = `<div id="bar" style="padding: 40px"><div id="daterow">
    <button id="datePill" style="width: 212px; height: 44px; border: 0; border-radius: 22px"></button>
  </div></div>`;
  const [host, pill] = ['daterow', 'datePill'].map((id) => document.getElementById(id)!);
  // Counted on the pill itself, so a drag that ended in a click would show up as an extra tap.
  pill.addEventListener('click', () => seen.taps++);
  createSunControls({
    shadows,
    clock: browserRuntime,
    host,
    pill,
    date: () => seen.day,
    geo: () => [47, 11],
    onChange: () => {},
    onHour: () => {},
    onWant: () => shadows.setOn(true),
    setDay(iso) {
      seen.day = iso;
    },
  });
}

export const state = () => ({
  on: shadows.on,
  minutes: shadows.override,
  day: seen.day,
  taps: seen.taps,
});
