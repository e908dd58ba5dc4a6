// The sample world's weather: a function of the day alone, so that forecasts, stations and bulletins
// tell one story. It is always midwinter.

const DAY_MS = 86_400_000;

/** Days since 1970 of a day written YYYY-MM-DD. */
export const dayNumber = (iso: string) => Date.parse(`${iso}T00:00:00Z`) / DAY_MS;

/** Every nine days bring three snowfalls: centimetres at 2,500 m by day of the cycle. */
const CYCLE = 9;
const FALLS: Readonly<Record<number, number>> = { 3: 30, 6: 8, 0: 15 };
/** Half of what falls here comes as rain in a warm cycle, and none or all of it this much higher. */
const SNOW_LINE_M = 1600;
const MIXED_M = 120;
/** Snow does not last on the lowest valley floors. */
export const BARE_BELOW_M = 900;

/** Centimetres that fall in a day away from the main ridge; every second cycle rains low down. */
export function newSnowCm(day: number, heightM: number): number {
  const fall = FALLS[day % CYCLE] ?? 0;
  const isWarm = Math.floor(day / CYCLE) % 2 === 1;
  const above = (heightM - SNOW_LINE_M) / MIXED_M;
  const snowShare = isWarm ? Math.min(1, Math.max(0, 0.5 + above / 2)) : 1;
  return snowShare * fall * Math.min(1.15, Math.max(0, (heightM - BARE_BELOW_M) / 1600));
}

/** The main ridge's latitude by longitude: it catches the most snow. */
const MAIN_RIDGE = [
  [0.4, 42.66],
  [0.9, 42.66],
  [10.4, 46.8],
  [10.96, 46.803],
  [11.08, 46.83],
  [11.16, 46.966],
  [11.34, 46.984],
  [11.8, 46.98],
] as const;

/** 1.5 on the main ridge, 1 away from it. */
export function ridgeFactor(lon: number, lat: number): number {
  const next = MAIN_RIDGE.findIndex(([at]) => lon < at);
  if (next <= 0) return 1;
  const [w, south] = MAIN_RIDGE[next - 1];
  const [e, north] = MAIN_RIDGE[next];
  const away = (lat - (south + ((lon - w) / (e - w)) * (north - south))) / 0.07;
  return 1 + 0.5 * Math.exp(-away * away);
}

const MEMORY_DAYS = 25;
const SETTLING = 0.93;
const STEP_M = 10;
const STEPS = 480;

/** Whole fields ask for one day. */
let last = { day: Number.NaN, cmByStep: new Float32Array(STEPS + 1) };

function settleAt(day: number, heightM: number): number {
  let left = 0;
  for (let ago = MEMORY_DAYS - 1; ago >= 0; ago--) {
    left = left * SETTLING + newSnowCm(day - ago, heightM);
  }
  return left;
}

/** What the last weeks brought and left, in centimetres. */
export function settledSnowCm(day: number, heightM: number): number {
  if (last.day !== day) {
    const cmByStep = new Float32Array(STEPS + 1).map((_, step) => settleAt(day, step * STEP_M));
    last = { day, cmByStep };
  }
  const { cmByStep } = last;
  const at = Math.min(STEPS - 1, Math.max(0, heightM / STEP_M));
  const below = Math.floor(at);
  return cmByStep[below] + (at - below) * (cmByStep[below + 1] - cmByStep[below]);
}

/** The old snow under it, in centimetres. */
export const baseSnowCm = (heightM: number) =>
  260 * Math.min(1.1, Math.max(0, (heightM - 1000) / 1950));
