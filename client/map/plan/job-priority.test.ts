import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { CLS, decodePriority } from '../../core/net/job-priority.ts';
import type { JobTag, WorldBox } from '../../core/net/job-tag.ts';
import { cellRect, Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import { frustumOf } from '../../merc/cut/screen-size.ts';
import { jobPriority, type MapNow } from './job-priority.ts';

const HERE = 'E0111_N0469';
const AHEAD = 'E0111_N0472';
const BEHIND = 'E0111_N0463';
const frame = new Frame(REGIONS.alps.frame);

/** The camera stands over the southern edge of HERE and looks north. */
function mapNow(changes: Partial<MapNow> = {}): MapNow {
  const [x, z] = frame.toWorld(11.15, 46.9);
  const camera = new PerspectiveCamera(46, 16 / 9, 5, 900_000);
  camera.position.set(x, 6000, z);
  camera.lookAt(new Vector3(x, 1000, z - 15_000));
  return {
    frame,
    cells: { tiles: new Map(), rect: (cell) => cellRect(frame, cell) },
    exag: 1,
    cameraWorld: camera.position,
    frustum: frustumOf(camera),
    pxPerM: 1000,
    focus: null,
    isOverview: false,
    isMoving: false,
    prefetchGen: 7,
    preOnly: () => false,
    shotPriority: () => null,
    ...changes,
  };
}

const tile = (cell: string, held: Partial<CellTile>) =>
  ({ rect: cellRect(frame, cell), heights: null, tier: null, fieldA: null, ...held }) as CellTile;

/** Metres north of the camera, and the side of the square. */
function boxAt(northM: number, sideM = 1000): WorldBox {
  const [x, z] = frame.toWorld(11.15, 46.9);
  return { min: [x, 500, z - northM], max: [x + sideM, 1500, z - northM + sideM] };
}

const heights = (cell: string): JobTag => ({ kind: 'nq', what: 'heights', cell });
const node = (kind: string, northM: number, more: JobTag = {}): JobTag => ({
  kind,
  merc: true,
  box: boxAt(northM),
  ...more,
});

/** "on" or "off" the screen, and the class. */
function placeOf(tag: JobTag | undefined, now = mapNow()): string | null {
  const keys = decodePriority(jobPriority(tag, now));
  if (!keys) return null;
  const name = Object.entries(CLS).find(([, cls]) => cls === keys.cls)?.[0];
  return `${keys.inView ? 'on' : 'off'} ${name}`;
}

test.each<[string, JobTag | undefined, string | null]>([
  ['a download without a tag', undefined, 'off SNOW'],
  ["a cell's own heights ahead", heights(AHEAD), 'on REFINE'],
  ['those behind the camera', heights(BEHIND), 'off REFINE'],
  [
    'a cell named by its address alone',
    { kind: 'nq', url: `t/coarse/${AHEAD}.nq.gz` },
    'on REFINE',
  ],
  ['a day index', { kind: 'nq', url: 'd/dezorozer_30m/index.json' }, 'on HOLE'],
  [
    'another day',
    { kind: 'nq', what: 'field', cell: HERE, prefetch: true, gen: 7 },
    'off SPECULATIVE',
  ],
  ['another day by an older plan', { kind: 'nq', cell: HERE, prefetch: true, gen: 6 }, null],
  ['pistes', { kind: 'vec', lon: 11, lat: 47 }, 'on VECTOR'],
  ['a node without heights', node('merc-h', 9000, { hole: true }), 'on HOLE'],
  ['a finer node', node('merc-h', 9000), 'on SNOW'],
  ["a node's neighbour", node('merc-h', 9000, { spec: true }), 'off SPECULATIVE'],
  ['a first picture', node('merc-img', 9000, { firstPic: true }), 'on IMAGE'],
  ['a finer picture behind the camera', node('merc-img', -9000), 'off REFINE'],
  ['a picture of its own', { kind: 'img' }, 'off REFINE'],
])('%s', (_, tag, expected) => {
  expect(placeOf(tag)).toBe(expected);
});

test('what a cell lacks is wanted before what it only has finer', () => {
  const field = { kind: 'nq', url: `d/p/2027-01-20/r/cells/${HERE}.nq.gz` };
  const withTile = (held: Partial<CellTile>) =>
    mapNow({
      cells: { tiles: new Map([[HERE, tile(HERE, held)]]), rect: (cell) => cellRect(frame, cell) },
    });
  expect(placeOf({ ...field }, withTile({}))).toBe('on SNOW');
  const drawn = withTile({ fieldA: {} as CellTile['fieldA'] });
  expect(placeOf({ ...field }, drawn)).toBe('on REFINE');
  expect(placeOf(heights(HERE), drawn)).toBe('on SNOW');
});

test('of two on the screen, the larger goes first, then the nearer', () => {
  const now = mapNow();
  const rank = (tag: JobTag) => jobPriority(tag, now) ?? Number.NaN;
  expect(rank(heights(HERE))).toBeLessThan(rank(heights(AHEAD)));
  const large = { ...node('merc-h', 30_000), box: boxAt(30_000, 8000) };
  expect(rank(large)).toBeLessThan(rank(node('merc-h', 9000)));
  expect(rank(node('merc-h', 9000))).toBeLessThan(rank(node('merc-h', 20_000)));
});

test('nobody wants what the overview hides, or pictures that a moving camera leaves behind', () => {
  const overview = mapNow({ isOverview: true, preOnly: () => true });
  expect(placeOf(node('merc-h', 9000), overview)).toBeNull();
  expect(placeOf(node('merc-h', 9000, { pre: true, px: 9, dist: 9 }), overview)).toBe('off SNOW');

  const behind = node('merc-img', -9000, { firstPic: true });
  expect(placeOf(behind, mapNow({ isMoving: true }))).toBeNull();
  expect(placeOf(node('merc-img', 9000, { firstPic: true }), mapNow({ isMoving: true }))).toBe(
    'on IMAGE',
  );
  const [x, z] = frame.toWorld(11.15, 46.82);
  const focus = { kind: 'town', x, z };
  expect(placeOf(behind, mapNow({ isMoving: true, focus }))).toBe('on IMAGE');
});

test('what lies near the place just asked for counts as on the screen', () => {
  const [x, z] = frame.toWorld(11.15, 46.35);
  const peak = mapNow({ focus: { kind: 'peak', x, z } });
  const ski = mapNow({ focus: { kind: 'ski', x, z } });
  const behind = heights(BEHIND);
  expect(placeOf(behind, peak)).toBe('on SNOW');
  expect(behind.focusNear).toBe(true);
  const field = (): JobTag => ({ kind: 'nq', what: 'field', cell: BEHIND });
  expect(placeOf(field(), peak)).toBe('on SNOW');
  expect(placeOf(field(), ski)).toBe('on REFINE');

  const near: JobTag = { kind: 'vec', lon: 11.15, lat: 46.5 };
  const far: JobTag = { kind: 'vec', lon: 11.15, lat: 47 };
  expect(placeOf(far, ski)).toBe('on SNOW');
  expect(jobPriority(near, ski)).toBeLessThan(jobPriority(far, ski) ?? 0);
  expect([near.focusNear, far.focusNear]).toEqual([true, false]);
});
