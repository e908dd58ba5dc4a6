/*
 * Checks how far a box lies from the middle of the screen, and the node cut and loading orders
 * that rest on that distance. Each test takes its camera from lookFrom, so expected distances can
 * be worked out by hand. The cut tests run on a real frame and coverage of the Alps but replace
 * the frustum and the terrain heights with constants, so that the order of splitting decides the
 * result.
 */
import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { CLS, decodePriority } from '../../core/net/job-priority.ts';
import type { WorldBox } from '../../core/net/job-tag.ts';
import { Frame } from '../../geo/frame.ts';
import { tileOf } from '../../geo/mercator.ts';
import { REGIONS } from '../../geo/regions.ts';
import { MercCoverage } from '../../merc/release/merc-coverage.ts';
import type { PictureRequest } from '../../merc/requests.ts';
import {
  type ShotCamera,
  screenDistToBox,
  selectShotNodes,
  shotJobPriority,
  sortShotPictures,
} from './shot-nodes.ts';

/** Looks north from 10 m up at the origin; the screen is square and spans 90 degrees. */
function lookFrom(x = 0, y = 10, z = 0, down = 0): ShotCamera {
  // With 90 degrees and a square screen, half the screen is as wide as the distance: at 100 m
  // ahead, 100 m to the side is the edge, distance 1.
  const camera = new PerspectiveCamera(90, 1, 1, 1e6);
  camera.position.set(x, y, z);
  camera.lookAt(x, y - down, z - 1);
  camera.updateMatrixWorld();
  // The clone keeps multiply from overwriting the camera's own projection.
  const projView = camera.projectionMatrix.clone().multiply(camera.matrixWorldInverse).elements;
  return {
    projView,
    origin: camera.position.toArray(),
    dir: camera.getWorldDirection(new Vector3()).toArray(),
  };
}

const cube = (x: number, y: number, z: number, half = 5): WorldBox => ({
  min: [x - half, y - half, z - half],
  max: [x + half, y + half, z + half],
});

// The nearest edge counts, after perspective. The second box spans x from 6 to 26 and reaches back
// to 110 m, so its left edge is at 6 / 110. A box with every corner behind gets the fixed 2, and
// one around the camera is hit by the view ray at once, so 0.
test.each([
  ['ahead', cube(0, 10, -100), 0],
  ['just off the middle', cube(16, 10, -100, 10), 6 / 110],
  ['at the right edge', cube(100, 10, -100), 95 / 105],
  ['up and to the left', cube(-60, 70, -100, 0), Math.hypot(0.6, 0.6)],
  ['behind', cube(0, 10, 100), 2],
  ['all around', cube(0, 10, 0, 50), 0],
])('a box %s is so far from the middle of the screen', (_, box, expected) => {
  expect(screenDistToBox(box, lookFrom())).toBeCloseTo(expected, 6);
});

const frame = new Frame(REGIONS.alps.frame);
const cov = new MercCoverage({ regions: { alps: [5, 43, 17, 49] } });

function select(maxNodes: number, pictureZ: number | null = null) {
  const [x, z] = frame.toWorld(11, 47);
  // A fall of 1000 for each metre north looks almost straight down: from 20 km up the ray lands
  // about 20 m from the chosen place.
  const camera = lookFrom(x, 20_000, z, 1000);
  const view = {
    cam: camera.origin,
    K: 900,
    exag: 1,
    toWorld: (lon: number, lat: number) => frame.toWorld(lon, lat),
    inFrustum: () => true,
    maxDist: 200_000,
    zRange: () => [0, 0] as const,
  };
  const nodeMaxZ = pictureZ === null ? null : () => pictureZ;
  const cut = selectShotNodes(view, cov, { ...camera, maxNodes, nodeMaxZ });
  // Leaves differ in level, so the place is turned into a tile at each leaf's own level before
  // comparing.
  const [middle] = cut.leaves.filter(({ z: level, ...at }) => {
    const [tx, ty] = tileOf(11, 47, level);
    return at.x === tx && at.y === ty;
  });
  return { ...cut, middle };
}

test('the middle of the screen is as fine as the data before anything else is', () => {
  const { leaves, middle, budgetHit, split } = select(300);
  const finest = Math.max(...leaves.map(({ z }) => z));
  expect([middle.z, finest, budgetHit]).toEqual([13, 13, true]);
  // The budget of 300 holds for the splitting; balance runs on the leaves after that, hence the
  // looser bound.
  expect(leaves.length).toBeLessThan(400);
  expect(Math.min(...leaves.map(({ z }) => z))).toBeLessThan(9);
  expect(split.has(`12/${middle.x >> 1}/${middle.y >> 1}`)).toBe(true);
});

test('pictures go deeper than heights, where they are drawn', () => {
  expect(select(300, 16).middle.z).toBe(16);
  // Level 18 is the default maxZ, which caps whatever the pictures offer.
  expect(select(300, 25).middle.z).toBe(18);
});

test('downloads and pictures come from the middle outward, coarse ones first', () => {
  const camera = lookFrom();
  const tag = (x: number, z: number, more = {}) => ({
    kind: 'merc-h',
    z,
    box: cube(x, 10, -100),
    ...more,
  });
  // Listed as they should load, the lowest number first. Class goes before place, so the hole
  // leads although it is off the middle. Within a class, level 12 in the middle scores 50000 -
  // 6000 = 44000 and beats level 10 at x = 20, which scores 50000 - 1429 - 5000 = 43571.
  const order = [
    tag(40, 10, { hole: true }),
    tag(0, 10),
    tag(0, 12),
    tag(20, 10),
    tag(0, 10, { kind: 'merc-img', firstPic: true }),
    tag(0, 10, { kind: 'merc-img' }),
  ].map((each) => shotJobPriority(each, true, 100, camera));
  expect(order).toEqual([...order].sort((a, b) => a - b));
  const unseen = shotJobPriority(tag(0, 10), false, 100, camera);
  expect(decodePriority(unseen)).toMatchObject({ inView: false, cls: CLS.SNOW });

  const picture = (key: string, x: number, z: number, px: number) =>
    ({ key, z, px, box: cube(x, 10, -100) }) as PictureRequest;
  // Given in reverse. Distance puts d last, the coarser level puts a first, and the larger px puts
  // b before c.
  const pictures = [
    picture('d', 40, 5, 9),
    picture('c', 0, 9, 1),
    picture('b', 0, 9, 2),
    picture('a', 0, 8, 1),
  ];
  expect(
    sortShotPictures(pictures, camera)
      .map(({ key }) => key)
      .join(''),
  ).toBe('abcd');
});
