import type { DataTexture, Texture } from 'three';
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { halfAt } from '../../core/raster/half-float.ts';
import { toHalf } from '../../core/raster/to-half.ts';
import type { FieldEntry } from '../../forecast/records.ts';
import { cellId } from '../../geo/frame.ts';
import { LAYER_POWDER, LAYER_SNOW } from '../../ground/shader/layer-codes.ts';
import { snowyAlps } from '../fake-scene.ts';
import type { MercNode } from '../node/node.ts';
import { HALF_NODATA } from '../node-fields.ts';

function field(value: number): FieldEntry {
  const u16 = new Uint16Array(16).fill(value);
  return { u16, w: 4, h: 4, product: '', stats: null };
}

const CELLS = Array.from({ length: 400 }, (_, at) =>
  cellId(100 + (at % 20), 460 + Math.floor(at / 20)),
);

/** What a node draws or still fades from. */
function drawn({ mat: { uniforms: u } }: MercNode): Texture[] {
  const textures: Texture[] = [];
  if (u.hasA.value) textures.push(u.fieldA.value);
  if (u.hasB.value) textures.push(u.fieldB.value);
  if (u.fmix.value < 1 && u.hasAP.value) textures.push(u.fieldAP.value);
  if (u.fmix.value < 1 && u.hasBP.value) textures.push(u.fieldBP.value);
  return textures;
}

vi.setConfig({ testTimeout: 30_000 });

test('a change of day leaves no snow of the day before, and never mixes two', async () => {
  const { merc, cells, place, drawFrame } = snowyAlps();
  const shown: number[][] = [];
  for (let day = 1; day <= 4; day++) {
    cells.clearFields();
    const textures = new Set<Texture>();
    for (let frame = 0; frame < 20; frame++) {
      place(11 + 0.02 * frame, 46.9);
      await drawFrame();
      for (const node of merc.nodes.values()) for (const each of drawn(node)) textures.add(each);
      // The last day has no snow, and the cells of the day before are gone by then.
      const landed = day < 4 ? CELLS.filter((_, at) => (7 * at) % 20 === frame) : [];
      for (const cell of landed) cells.tile(cell).setFields(field(day), field(100 + day));
    }
    if (day === 3) for (const cell of CELLS) cells.drop(cell);
    const values = new Set<number>();
    for (const { image } of textures as Set<DataTexture>) {
      for (const value of image.data as Uint16Array) values.add(value);
    }
    values.delete(HALF_NODATA);
    shown.push([...values].sort((a, b) => a - b));
  }
  expect(shown).toEqual([[1, 101], [2, 102], [3, 103], []]);
  merc.dispose();
});

test('finer snow takes the place of coarser for both days of a change at once', async () => {
  let [uploads, glances] = [0, 0];
  const runtime = fakeRuntime();
  const { merc, cells, place, drawFrame } = snowyAlps({
    // Time goes by while textures are made, so that a frame may end between the two of a node.
    clock: { ...runtime, ticksMs: () => runtime.ticksMs() + 0.9 * glances++ },
    upload: (_texture, alive) =>
      new Promise((done) => runtime.after(uploads++ % 3 ? 40 : 190, () => done(alive()))),
  });
  /** Of one fineness each; between the two days lie 100. */
  const land = (fineness: number, landed: readonly string[]) => {
    for (const cell of landed) {
      cells.tile(cell).setFields(field(fineness), field(100 + fineness));
    }
  };
  place(11, 46.9);
  land(1, CELLS);
  for (let frame = 0; frame < 10; frame++) {
    await drawFrame();
    await runtime.advance(50);
  }
  const changes = new Set<number>();
  for (let frame = 0; frame < 30; frame++) {
    land(
      2 + Math.floor(frame / 10),
      CELLS.filter((_, at) => (7 * at) % 10 === frame % 10),
    );
    place(11 + 0.005 * frame, 46.9);
    await drawFrame();
    await runtime.advance(50);
    for (const { mat } of merc.nodes.values()) {
      const { hasA, hasB, fieldA, fieldB } = mat.uniforms;
      if (!hasA.value || !hasB.value) continue;
      const [a, b] = [fieldA, fieldB].map(({ value }) => (value as DataTexture).image.data);
      for (let at = 0; at < (a as Uint16Array).length; at += 97) changes.add(b![at] - a![at]);
    }
  }
  expect([...changes].filter((change) => change !== 0)).toEqual([100]);
  merc.dispose();
});

test('ground that was seen under the snow depth shows no half of a change later', async () => {
  const { merc, cells, place, drawFrame } = snowyAlps();
  const look = async (heightM: number) => {
    place(11, 46.9, heightM);
    for (let frame = 0; frame < 30; frame++) await drawFrame();
  };
  for (const cell of CELLS) cells.tile(cell).setFields(field(1));
  await look(6000);
  await look(60_000);
  cells.shared.layerMode.value = LAYER_POWDER;
  for (const cell of CELLS) cells.tile(cell).setFields(field(1), field(101));
  await look(60_000);
  place(11, 46.9, 6000);
  let whole = 0;
  for (let frame = 0; frame < 30; frame++) {
    await drawFrame();
    for (const { mat } of merc.nodes.values()) {
      const { hasA, hasB } = mat.uniforms;
      expect(hasB.value).toBe(hasA.value);
      whole += hasB.value;
    }
  }
  expect(whole).toBeGreaterThan(0);
  merc.dispose();
});

test('a change of snow fades out whole, and its earlier day goes after it', async () => {
  const poke = vi.fn();
  const { merc, cells, place, drawFrame } = snowyAlps({ poke });
  const pairs = async () => {
    for (let frame = 0; frame < 4; frame++) await drawFrame();
    const nodes = [...merc.nodes.values()];
    return nodes.filter(({ mat }) => mat.uniforms.hasB.value > 0).length;
  };
  const today = field(1);
  place(11, 46.9);
  for (const cell of CELLS) cells.tile(cell).setFields(today, field(101));
  for (let frame = 0; frame < 60; frame++) await drawFrame();
  const shown = await pairs();
  const { layerMode, prevMode, prevMix } = cells.shared;
  [layerMode.value, prevMode.value, prevMix.value] = [LAYER_SNOW, LAYER_POWDER, 1];
  for (const cell of CELLS) cells.tile(cell).setFields(today);
  expect([shown > 0, await pairs()]).toEqual([true, shown]);
  poke.mockClear();
  await drawFrame();
  expect(poke).not.toHaveBeenCalled();
  prevMix.value = 0;
  expect(await pairs()).toBe(0);
  merc.dispose();
});

test('far ground shows its snow while more comes in with every frame', async () => {
  const { merc, cells, place, drawFrame } = snowyAlps();
  place(11, 46.9, 150_000);
  for (let frame = 0; frame < 20; frame++) await drawFrame();
  for (let frame = 0; frame < 10; frame++) {
    for (let at = frame; at < CELLS.length; at += 40) cells.tile(CELLS[at]).setFields(field(1));
    await drawFrame();
  }
  const snowy = () =>
    [...merc.nodes.values()].filter(({ mat }) => mat.uniforms.hasA.value > 0).length;
  const early = snowy();
  for (let frame = 0; frame < 20; frame++) await drawFrame();
  expect([early > 0, early]).toEqual([true, snowy()]);
  merc.dispose();
});

test('while the camera rises, nodes that join into one never show single squares of theirs', async () => {
  const { merc, cells, place, drawFrame } = snowyAlps();
  const side = 360;
  const u16 = Uint16Array.from({ length: side * side }, (_, at) => toHalf(2 * (at % 2)));
  const stripes: FieldEntry = { ...field(0), u16, w: side, h: side };
  for (const cell of CELLS) cells.tile(cell).setFields(stripes);
  let texels = 0;
  let single = 0;
  for (let frame = 0; frame < 60; frame++) {
    place(11, 46.9, 12_000 * 1.08 ** Math.max(0, frame - 30));
    await drawFrame();
    for (const { z, fieldSeed, mat } of merc.nodes.values()) {
      const isJoined = fieldSeed && mat.uniforms.frectA.value.z === 1;
      if (z > 11 || !isJoined) continue;
      const { data } = (mat.uniforms.fieldA.value as DataTexture).image;
      const halves = data as Uint16Array;
      for (let at = 0; at < halves.length; at += 97) {
        if (halves[at] === HALF_NODATA) continue;
        texels++;
        if (Math.abs(halfAt(halves, at) - 1) > 0.9) single++;
      }
    }
  }
  expect(texels).toBeGreaterThan(0);
  expect(single).toBe(0);
  merc.dispose();
});

/** Rounded like the scene's own count. */
function shownMB(nodes: Iterable<MercNode>): number {
  const shown = new Set([...nodes].flatMap(drawn));
  const bytes = [...shown].map(
    ({ image }) => (image as DataTexture['image']).data?.byteLength ?? 0,
  );
  return Math.round((10 * bytes.reduce((sum, each) => sum + each, 0)) / 2 ** 20) / 10;
}

test('of twelve days from afar a phone keeps only the one that it shows', async () => {
  const { merc, cells, place, drawFrame } = snowyAlps({ phone: true });
  place(11, 46.9, 100_000);
  for (let day = 1; day <= 12; day++) {
    cells.clearFields();
    for (let frame = 0; frame < 40; frame++) {
      const landed = CELLS.filter((_, at) => (7 * at) % 20 === frame);
      for (const cell of landed) cells.tile(cell).setFields(field(day), field(100 + day));
      await drawFrame();
    }
    expect(merc.stats().fieldsMB).toBe(shownMB(merc.nodes.values()));
  }
  expect(merc.stats().fieldsMB).toBeGreaterThan(1);
  merc.dispose();
});

test('a long way over changes of snow builds no texture twice, and a phone keeps few behind it', async () => {
  const { merc, cells, place, drawFrame, held } = snowyAlps({ phone: true });
  for (const cell of CELLS) cells.tile(cell).setFields(field(1), field(2));
  let mostMB = 0;
  for (let step = 0; step < 200; step++) {
    place(10.2 + 0.008 * step, 46.9);
    await drawFrame();
    mostMB = Math.max(mostMB, merc.stats().fieldsMB - shownMB(merc.nodes.values()));
  }
  const { fieldStats, hShare } = merc.stats();
  expect(mostMB).toBeLessThan(24);
  // A pair for each node.
  expect(fieldStats.resamples).toBeLessThan(2 * (hShare.ownCreated + hShare.sharedCreated));
  merc.dispose();
  expect(held.size).toBe(0);
});
