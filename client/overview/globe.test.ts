import { Scene, Vector3 } from 'three';
import { expect, test, vi } from 'vitest';
import { Frame } from '../geo/frame.ts';
import { curveParams } from '../geo/globe-bend.ts';
import { REGIONS } from '../geo/regions.ts';
import { EarthGlobe } from './globe.ts';

const frame = new Frame(REGIONS.alps.frame);
const sun = new Vector3(0, 1, 0);
const NAMES = ['look', 'light', 'shores', 'nearLight', 'nearShores'];
const pictures = Object.fromEntries(NAMES.map((name) => [name, { file: name }]));

function makeGlobe({ broken = '', coarse = false } = {}) {
  const open = new Set<string>();
  const poke = vi.fn();
  const reads = {
    json: async () => {
      if (broken === 'index') throw new Error('404');
      return { attribution: 'Somebody', near: [-12, 34, 20, 56], pictures };
    },
    bitmap: async (url: string) => {
      if (url.endsWith(`/${broken}`)) throw new Error('404');
      open.add(url);
      return { width: 1, height: 1, close: () => open.delete(url) } as unknown as ImageBitmap;
    },
  };
  const upload = async () => true;
  const globe = new EarthGlobe(new Scene(), { root: 'terrain', coarse, upload, poke, reads });
  globe.setFrame(frame);
  return { globe, open, poke };
}

test.each([
  [{}, { earth: 1, near: 1, open: 5 }],
  [{ coarse: true }, { earth: 1, near: 0, open: 3 }],
  [{ broken: 'nearLight' }, { earth: 1, near: 0, open: 3 }],
  [{ broken: 'shores' }, { earth: 0, near: 0, open: 0 }],
  [{ broken: 'index' }, { earth: 0, near: 0, open: 0 }],
])('with %o the Earth wears what is there', async (how, { earth, near, open: held }) => {
  const { globe, open } = makeGlobe(how);
  expect(await globe.load()).toBe(earth === 1);
  await new Promise((done) => setTimeout(done)); // the sharper pictures follow
  expect([globe.u.hasEarth.value, globe.u.hasNear.value, open.size]).toEqual([earth, near, held]);
});

test('only what changes the picture asks for another one', async () => {
  const { globe, poke } = makeGlobe();
  const from = (lon: number) => curveParams(frame, ...frame.toWorld(lon, 46), 1);
  const drawn = [
    globe.update(from(10), false, 1600, sun),
    globe.update(from(10), true, 1600, sun),
    globe.update(from(10), true, 1600, sun),
    globe.update(from(170), true, 1600, sun),
    globe.update(null, true, 1600, sun),
    globe.update(null, true, 1600, sun),
  ];
  expect(drawn).toEqual([false, true, false, true, true, false]);
  poke.mockClear();
  await globe.load();
  expect(poke).toHaveBeenCalled();
  expect(globe.update(null, true, 1600, sun)).toBe(true);
  expect(globe.update(null, false, 1600, sun)).toBe(true);
  expect(globe.update(from(10), false, 1600, sun)).toBe(false);
});
