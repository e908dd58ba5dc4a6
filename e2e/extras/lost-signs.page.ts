// Runs in the page: one sign in the middle of a small window, with the ground below the camera.
import { createSignLayer } from '../../client/extras/signs/create-sign-layer.ts';
import { letterFace } from '../../client/extras/signs/letter-face.ts';
import type { SignFrame } from '../../client/extras/signs/sign-frame.ts';
import { SignRoom } from '../../client/extras/signs/sign-room.ts';
import { createMapSheets } from '../../client/places/map-sheets.ts';

const SIDE_PX = 200;
const canvas = document.createElement('canvas');
document.body.append(canvas);
const [sheet] = createMapSheets([canvas]);

const layer = createSignLayer({
  sheet,
  host: { poke: () => {} },
  source: {
    signs: [{ _k: 'a', lon: 0, lat: 0, x: 0, z: 0, sc: 1 }],
    setOn: () => {},
    relocate: () => {},
    follow: () => {},
  },
  faceOf: () => letterFace('P', '#fff'),
  reachOf: () => 1000,
  radiusOf: () => 12,
});
layer.setOn(true);

/** How much is painted there. */
export function draw(): number {
  const frame = {
    w: SIDE_PX,
    h: SIDE_PX,
    eye: { x: 0, y: 0, z: 0 },
    // Everything lies in the middle.
    pv: [0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1],
    exag: 1,
    fogNear: 1e5,
    fogFar: 2e5,
    viewM: 100,
    relief: 1,
    revision: 1,
    ground: { finestHeightAt: () => 0, sightHeightAt: () => -100 },
    room: new SignRoom([]),
  };
  layer.update(frame as unknown as SignFrame);
  sheet.paint(SIDE_PX, SIDE_PX);
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
  return data.filter((value, at) => at % 4 === 3 && value > 0).length;
}
