import { PerspectiveCamera, Vector3 } from 'three';
import { expect, test } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { wholeTrack } from './whole-track.ts';

const frame = new Frame(REGIONS.alps.frame);

/** Up a valley to the north-east and on to a summit. */
const track = (lengthDeg: number) =>
  Array.from({ length: 900 }, (_, i) => ({
    t: i,
    acc: null,
    alt: 1800 + i,
    dem: null,
    lon: 11 + (i / 900) * lengthDeg,
    lat: 47 + (i / 900) ** 2 * lengthDeg * 0.3,
  }));

test.each([
  [390, 844],
  [844, 390],
  [1280, 800],
])('a track is seen whole between the bars of a window of %d × %d', (W, H) => {
  const rect = { l: 0, t: 100, r: W, b: H - 80 };
  for (const lengthDeg of [0.02, 0.1, 0.9]) {
    const points = track(lengthDeg);
    const [lon, lat, pose] = wholeTrack(points, frame, { fovDeg: 50, W, H, rect, exag: 1 });
    const { dist = 0, az = 0, phi = 0, y = 0 } = pose;
    const [x, z] = frame.toWorld(lon, lat);
    const isFlat = dist > 26_000;
    const groundM = isFlat ? 0 : y;
    const camera = new PerspectiveCamera(50, W / H, 1, 1e6);
    const bearing = (az * Math.PI) / 180;
    const back = dist * Math.sin(phi);
    camera.position.set(
      x - back * Math.sin(bearing),
      groundM + dist * Math.cos(phi),
      z + back * Math.cos(bearing),
    );
    camera.lookAt(x, groundM, z);
    camera.updateMatrixWorld();
    const seen = points.map((point) => {
      const [east, south] = frame.toWorld(point.lon, point.lat);
      return new Vector3(east, isFlat ? 0 : point.alt, south).project(camera);
    });
    const across = seen.map((at) => ((1 + at.x) * W) / 2);
    const down = seen.map((at) => ((1 - at.y) * H) / 2);
    expect(Math.min(...across)).toBeGreaterThan(rect.l);
    expect(Math.max(...across)).toBeLessThan(rect.r);
    expect(Math.min(...down)).toBeGreaterThan(rect.t);
    expect(Math.max(...down)).toBeLessThan(rect.b);
    // As near as the window allows.
    const fill = [
      (Math.max(...across) - Math.min(...across)) / W,
      (Math.max(...down) - Math.min(...down)) / (rect.b - rect.t),
    ];
    expect(Math.max(...fill)).toBeGreaterThan(0.7);
  }
});
