// As many pistes and lifts around one place as anybody would see at once.
import type { LonLat } from '../../client/geo/lon-lat.ts';

const FOLDER = 'places/overlays/pistes/alps';
const POINTS = 30;
const DIFFICULTIES = ['easy', 'intermediate', 'advanced', 'freeride'];
const ROW = 50;

/** Every tenth is a lift, straight down the same slope. */
function lineOf(i: number, [lon, lat]: LonLat) {
  const start = [
    Math.round(1e5 * lon) + ((i % ROW) - ROW / 2) * 240,
    Math.round(1e5 * lat) + (Math.floor(i / ROW) - ROW / 2) * 190,
  ];
  // A step from the point before, not a place: 30 of them lead 1500 north, as far as a lift goes
  // in one.
  const bend = (step: number) => [Math.round(40 * Math.sin(step + i)), 50];
  const steps = Array.from({ length: POINTS }, (_, step) => bend(step)).flat();
  return i % 10
    ? { id: i, name: `Run ${i}`, difficulty: DIFFICULTIES[i % 4], line: [...start, ...steps] }
    : { id: i, name: `Lift ${i}`, type: 'chair_lift', line: [...start, 0, 50 * POINTS] };
}

/** The files' paths and texts. */
export function madeUpPistes(
  middle: LonLat,
  lines: number,
  tiles: number,
): [path: string, text: string][] {
  const all = Array.from({ length: lines }, (_, i) => lineOf(i, middle));
  const keys = Array.from({ length: tiles }, (_, i) => `E0110_N0470-${tiles}-0-${i}`);
  const files = keys.map((key, tile): [string, string] => {
    const own = all.filter(({ id }) => id % tiles === tile);
    const isLift = (line: object) => 'type' in line;
    const json = { runs: own.filter((line) => !isLift(line)), lifts: own.filter(isLift) };
    return [`${FOLDER}/${key}.json`, JSON.stringify(json)];
  });
  const [lon, lat] = middle;
  const box = [lon - 0.1, lat - 0.1, lon + 0.1, lat + 0.1];
  // `length` counts characters, which are as many as the bytes only while all names are ASCII.
  const entries = files.map(([, { length }], i) => [keys[i], { bytes: length, box }]);
  return [
    [`${FOLDER}/index.json`, JSON.stringify({ tiles: Object.fromEntries(entries) })],
    ...files,
  ];
}
