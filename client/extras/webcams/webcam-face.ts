// How a webcam looks on the map: a camera, and a light that shows where it looks.
import { onPicturesLost } from '../../core/lost-pictures.ts';
import type { SignExtra } from '../signs/create-sign-layer.ts';
import {
  MAST_PX,
  makeStamp,
  SIGN_DARK,
  SIGN_INK,
  type SignFace,
  type Stamp,
} from '../signs/sign-face.ts';
import type { WebcamRecord } from './webcam-record.ts';

export const WEBCAM_FACE: SignFace = {
  name: 'cam',
  ring: SIGN_INK,
  ringPx: 1.6,
  // Housing and body overlap but are one path, filled once in the colour the pen comes with; only
  // the lens sets its own.
  symbol(pen) {
    pen.beginPath();
    pen.roundRect(-2.6, -5.4, 5.2, 3.6, 1);
    pen.roundRect(-6, -3.4, 12, 8, 1.8);
    pen.fill();
    pen.beginPath();
    pen.arc(0, 0.6, 2.5, 0, 2 * Math.PI);
    pen.fillStyle = SIGN_DARK;
    pen.fill();
  },
};

const VIEW_PX = 42;
const HALF_VIEW_RAD = 0.4;
const VIEW_RGB = '253, 224, 71';
/**
 * How far ahead of the camera the point lies that is projected to find the direction on screen.
 */
const AHEAD_M = 400;
/** A camera that looks at the reader, or away, shows no direction. */
const LEAST_PX = 2;

/** Towards the right. */
const paintView = (ratio: number): Stamp =>
  makeStamp(2 * VIEW_PX, 2 * VIEW_PX, VIEW_PX, ratio, (pen) => {
    const light = pen.createRadialGradient(0, 0, 6, 0, 0, VIEW_PX);
    light.addColorStop(0, `rgba(${VIEW_RGB}, 0.78)`);
    light.addColorStop(1, `rgba(${VIEW_RGB}, 0)`);
    pen.fillStyle = light;
    pen.beginPath();
    pen.moveTo(0, 0);
    pen.arc(0, 0, VIEW_PX, -HALF_VIEW_RAD, HALF_VIEW_RAD);
    pen.closePath();
    pen.fill();
  });

export function createWebcamView(): SignExtra<WebcamRecord> {
  let view: Stamp | null = null;
  let viewRatio = 0;
  // The stamp is dropped here and painted again by the next draw that needs it.
  onPicturesLost(() => {
    view = null;
  });

  return {
    drawUnder(pen, { s, sx, sy, y }, ratio, { pv, w, h }) {
      const bearing = (s.azimuth * Math.PI) / 180;
      if (!pv || Number.isNaN(bearing)) return;
      // North is −z and east is +x: an azimuth of 90 moves x by 400 and leaves z.
      const [x, z] = [s.x + AHEAD_M * Math.sin(bearing), s.z - AHEAD_M * Math.cos(bearing)];
      const depth = pv[3] * x + pv[7] * y + pv[11] * z + pv[15];
      // Behind the viewer the projection would come out mirrored; the negated test also stops NaN.
      if (!(depth > 0)) return;
      const right = ((pv[0] * x + pv[4] * y + pv[8] * z + pv[12]) / depth + 1) * 0.5 * w - sx;
      // Screen y grows downwards, hence the 1 minus. The direction is measured from a point
      // `MAST_PX` below `sy`.
      const down =
        (1 - (pv[1] * x + pv[5] * y + pv[9] * z + pv[13]) / depth) * 0.5 * h - sy - MAST_PX;
      if (Math.hypot(right, down) <= LEAST_PX) return;
      if (!view || ratio !== viewRatio) {
        view = paintView(ratio);
        viewRatio = ratio;
      }
      pen.save();
      pen.translate(sx, sy);
      // The stamp looks right, so right 0 and down 10 turn it a quarter clockwise.
      pen.rotate(Math.atan2(down, right));
      pen.drawImage(view.picture, -view.anchor, -view.anchor, view.w, view.h);
      pen.restore();
    },
  };
}
