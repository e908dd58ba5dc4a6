// The sample world's weather: a function of the day alone, so that forecasts, stations and bulletins
// tell one story. It is always midwinter.

const DAY_MS = 86_400_000;

/** Days since 1970 of a day written YYYY-MM-DD. */
export const dayNumber = (iso: string) => Date.parse(`${iso}T00:00:00Z`) / DAY_MS;

/** Every nine days bring three snowfalls: centimetres at 2,500 m by day of the cycle. */
const CYCLE = 9;
const FALLS: Readonly<Record<number, number>> = { 3: 30, 6: 8, 0: 15 };
/** The day of the cycle on which each storm comes, by the side that it comes from. */
const STORMS = { north: 3, west: 6, south: 0 } as const;
export type Side = keyof typeof STORMS;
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

/** The main ridges' latitudes by longitude: they catch the most snow. */
const MAIN_RIDGES = [
  [
    [-1.2, 42.95],
    [-0.3, 42.78],
    [0.4, 42.66],
    [0.9, 42.66],
    [1.5, 42.62],
    [2.5, 42.45],
  ],
  [
    [8.1, 46.3],
    [8.6, 46.5],
    [9.9, 46.4],
    [10.4, 46.8],
    [10.96, 46.803],
    [11.08, 46.83],
    [11.16, 46.966],
    [11.34, 46.984],
    [11.8, 46.98],
    [12.7, 47.08],
    [13.4, 47.1],
    [14.6, 47.35],
  ],
] as const;

/** So many degrees from where a ridge ends it has its whole snow. */
const RIDGE_END_DEG = 0.4;

/** 1.5 on a main ridge, 1 away from it. */
export function ridgeFactor(lon: number, lat: number): number {
  for (const ridge of MAIN_RIDGES) {
    const next = ridge.findIndex(([at]) => lon < at);
    if (next <= 0) continue;
    const [w, south] = ridge[next - 1];
    const [e, north] = ridge[next];
    const away = (lat - (south + ((lon - w) / (e - w)) * (north - south))) / 0.07;
    const fromEnd = Math.min(lon - ridge[0][0], ridge[ridge.length - 1][0] - lon);
    return 1 + 0.5 * Math.min(1, fromEnd / RIDGE_END_DEG) * Math.exp(-away * away);
  }
  return 1;
}

const MEMORY_DAYS = 25;
const SETTLING = 0.93;
const STEP_M = 10;
const STEPS = 480;

/** What is left of the last weeks' storms, or of those from one side alone. */
function settleAt(day: number, heightM: number, from?: Side): number {
  let left = 0;
  for (let ago = MEMORY_DAYS - 1; ago >= 0; ago--) {
    const isCounted = !from || (day - ago) % CYCLE === STORMS[from];
    left = left * SETTLING + (isCounted ? newSnowCm(day - ago, heightM) : 0);
  }
  return left;
}

/** Whole fields ask for one day. */
const tables = new Map<Side | 'all', { day: number; cmByStep: Float32Array }>();

/** What the last weeks brought and left, in centimetres; `from` counts the storms from one side alone. */
export function settledSnowCm(day: number, heightM: number, from?: Side): number {
  const name = from ?? 'all';
  let table = tables.get(name);
  if (table?.day !== day) {
    const cmByStep = new Float32Array(STEPS + 1).map((_, step) =>
      settleAt(day, step * STEP_M, from),
    );
    table = { day, cmByStep };
    tables.set(name, table);
  }
  const { cmByStep } = table;
  const at = Math.min(STEPS - 1, Math.max(0, heightM / STEP_M));
  const below = Math.floor(at);
  return cmByStep[below] + (at - below) * (cmByStep[below + 1] - cmByStep[below]);
}

/** The old snow under it, in centimetres. */
export const baseSnowCm = (heightM: number) =>
  90 * Math.min(1.1, Math.max(0, (heightM - 1000) / 1950));
