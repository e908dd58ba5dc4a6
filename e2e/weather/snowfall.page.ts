// Runs in the page: snow before a green wall that fills the lower half of the picture.
import {
  Color,
  Mesh,
  MeshBasicMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three';
import { skyUniforms } from '../../client/map/ports/sky.ts';
import { makeSnowfall } from '../../client/weather/snowfall/snowfall.ts';

const SIDE_PX = 200;

/** Shares of the pixels, above and below the wall's edge, that flakes changed; and the sky's colour. */
export function snowOver(wallM: number, samples: number) {
  const renderer = new WebGLRenderer({ preserveDrawingBuffer: true });
  renderer.setSize(SIDE_PX, SIDE_PX, false);
  const scene = new Scene();
  const wall = new Mesh(new PlaneGeometry(1e4, 1e4), new MeshBasicMaterial({ color: 0x00ff00 }));
  wall.position.set(0, -5000, -wallM);
  scene.add(wall);
  const camera = new PerspectiveCamera(50, 1, 5, 1e6);
  const blue = new Color(0.2, 0.4, 0.6);
  const sky = { uniforms: skyUniforms({ haze: blue, zenith: blue }), defines: { SKY_OCT: 0 } };
  const snow = makeSnowfall(renderer, {
    count: 7000,
    msaa: samples,
    fps: 60,
    sky,
    link: (_, linked) => linked(),
    onDisabled() {},
    onRestored() {},
  });

  const picture = (strength: number) => {
    snow.strength = strength;
    snow.frame(scene, camera, strength === 0, 1000);
    const gl = renderer.getContext();
    const pixels = new Uint8Array(4 * SIDE_PX * SIDE_PX);
    gl.readPixels(0, 0, SIDE_PX, SIDE_PX, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
    return pixels;
  };
  const [without, withSnow] = [picture(0), picture(1)];
  const half = without.length / 2;
  const changed = (from: number) => {
    let count = 0;
    for (let i = from; i < from + half; i += 4) {
      if (withSnow[i] !== without[i]) count++;
    }
    return count / (half / 4);
  };
  renderer.dispose();
  // Rows run upward.
  return {
    above: changed(half),
    below: changed(0),
    sky: [...without.slice(-4)],
    wall: [...without.slice(0, 4)],
  };
}
