// Dots on the map: where the pointer is on a line's profile, and the spot that somebody picked; and the camera's
// walk along the line.
import { createGroundDot } from './ground-dot.ts';
import { createPin, type PinHost } from './pin.ts';

export function createLineCursor(host: PinHost) {
  const { S, map } = host;
  const cursor = createGroundDot(host, 'cursor', { color: 0xfde047, px: 17 });
  const pin = createPin(host);

  return {
    lineCursor: cursor.put,

    /** Brings the place into the middle of the view, which keeps its distance and direction. */
    followPoint(lon: number, lat: number): void {
      if (!S.frame) return;
      const [x, z] = S.frame.toWorld(lon, lat);
      const height = S.ts?.finestHeightAt(x, z) ?? Number.NaN;
      map.moveTargetTo(x, height * S.exag, z);
    },
    framePin: pin.frame,
  };
}

export type LineCursor = ReturnType<typeof createLineCursor>;
