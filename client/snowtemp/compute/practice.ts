// A short made-up forecast with all kinds of weather. A worker begins with it while the real one is on its way:
// browsers run code many times faster once they have seen it at work.
import { FIELD_ORDER, type Field } from '../forcing/request.ts';
import { SCENARIOS } from '../model/config.ts';
import type { PisteTempJob } from './job.ts';

const HOUR_MS = 3_600_000;
const HOURS = 48;
const MEMBERS = 8;

/** By hour and member, each warmer than the one before: frost, thaw, snowfall and rain. */
const WEATHER: Readonly<Record<Field, (hour: number, member: number) => number>> = {
  T: (hour, member) => 2 * member - 12 + 9 * Math.sin(((hour - 9) / 12) * Math.PI),
  rh: (hour) => 40 + hour,
  u10: (hour) => hour % 9,
  precip: (hour) => (hour % 5 ? 0 : 1.5),
  snow: (hour, member) => (hour % 5 || member % 2 ? 0 : 1),
  cloud: (hour) => 2 * hour,
  ghi: (hour) => 450 * Math.max(0, Math.sin((((hour % 24) - 7) / 10) * Math.PI)),
  dhi: (hour) => 70 * Math.max(0, Math.sin((((hour % 24) - 7) / 10) * Math.PI)),
};

export function practiceJobs(): PisteTempJob[] {
  const buf = new Float32Array(MEMBERS * FIELD_ORDER.length * HOURS);
  let at = 0;
  for (let member = 0; member < MEMBERS; member++) {
    for (const field of FIELD_ORDER) {
      for (let hour = 0; hour < HOURS; hour++) buf[at++] = WEATHER[field](hour, member);
    }
  }
  const place = { ele: 2300, slope: 0.3, aspect: 1, svf: 0.98, horizon: new Float32Array(24) };
  const sample = { ...place, lat: 47, lon: 11, x: 0, s: 0, seg: 0, breakBefore: false, cluster: 0 };
  const job = {
    t: Array.from({ length: HOURS }, (_, hour) => Date.UTC(2027, 0, 17) + hour * HOUR_MS),
    hours: HOURS,
    offset: 3600,
    m: MEMBERS,
    clusters: [{ ele: 2200, buf }],
    samples: [sample],
  };
  return SCENARIOS.map(({ id }) => ({ ...job, scenario: id }));
}
