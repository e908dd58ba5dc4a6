// The colour of a change of depth.

type Rgb = readonly [red: number, green: number, blue: number];
type Stops = readonly (readonly [metres: number, colour: Rgb])[];

const STEADY_M = 0.01;
const STEADY: Rgb = [203, 213, 225];
const GAIN: Stops = [
  [0.01, [125, 211, 252]],
  [0.08, [59, 130, 246]],
  [0.18, [139, 92, 246]],
  [0.32, [255, 64, 129]],
];
const LOSS: Stops = [
  [0.01, [253, 230, 138]],
  [0.04, [251, 146, 60]],
  [0.1, [239, 68, 68]],
];

function along(stops: Stops, metres: number): Rgb {
  const next = stops.findIndex(([at]) => at >= metres);
  if (next <= 0) return stops[next < 0 ? stops.length - 1 : 0][1];
  const [[from, a], [to, b]] = [stops[next - 1], stops[next]];
  const k = (metres - from) / (to - from);
  return [0, 1, 2].map((i) => a[i] + (b[i] - a[i]) * k) as unknown as Rgb;
}

/** Of a day's change of depth: blue to pink for new snow, yellow to red for settling and melt. */
export function changeColor(metres: number): string {
  const size = Math.abs(metres);
  const colour = size >= STEADY_M ? along(metres > 0 ? GAIN : LOSS, size) : STEADY;
  return `rgb(${colour.map(Math.round).join()})`;
}
