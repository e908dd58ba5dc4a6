import { expect, test } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import { lonsAndLats, project } from '../../route/line/polyline.ts';
import type { HeightAt } from '../../route/terrain/made-up-tiles.ts';
import { beside } from '../fake-editor.ts';
import type { NearRoad } from '../legs/roads-near.ts';
import { drawingEditor, mapped, placeOf } from './fake-drawing.ts';

const KINDS = ['over open ground', 'beside roads', 'beside pistes'] as const;
const SEEDS = Number(process.env.SEEDS ?? 5);
/** Points of a leg may be left out where it is joined to the next one. */
const SAME_M = 20;

/** Ridges and hollows of some kilometres, up to 40 degrees steep. */
function anyGround(random: () => number): HeightAt {
  const waves = Array.from({ length: 5 }, () => {
    const lengthM = 1500 + 3000 * random();
    const turn = 2 * Math.PI * random();
    return { lengthM, north: Math.sin(turn), east: Math.cos(turn), phase: 7 * random() };
  });
  return (lon, lat) => {
    const [north, east] = placeOf([lon, lat]);
    return waves.reduce((m, wave) => {
      const along = (north * wave.north + east * wave.east) / wave.lengthM;
      return m + 0.05 * wave.lengthM * Math.sin(2 * Math.PI * along + wave.phase);
    }, 2300);
  };
}

test.each(
  KINDS.flatMap((kind) => Array.from({ length: SEEDS }, (_, k) => ({ kind, seed: k + 1 }))),
)(
  'what was drawn $kind stays when a stroke goes on from its end ($seed)',
  async ({ kind, seed }) => {
    const random = randomFrom(seed * 7919 + KINDS.indexOf(kind));
    const heightAt = anyGround(random);

    /** Wavers, with parts of some length. */
    function wayFrom(begin: LonLat, partM: () => number): LonLat[] {
      const way = [begin];
      let turn = 2 * Math.PI * random();
      for (let k = 0; k < 3; k++) {
        const [north, east] = placeOf(way[k]);
        const m = partM();
        way.push(beside(north + m * Math.sin(turn), east + m * Math.cos(turn)));
        turn += random() - 0.5;
      }
      return way;
    }
    const lines = Array.from({ length: 8 }, () => {
      const begin = beside(6000 * random() - 3000, 6000 * random() - 3000);
      return wayFrom(begin, () => 300 + 600 * random());
    });
    const track = { name: '', cls: 'track', group: 'track', sac: 0 };
    const { reading, state } = drawingEditor({
      heightAt,
      roads:
        kind === 'beside roads'
          ? lines.map((line, id) => ({ ...track, ...lonsAndLats(line), id }) as unknown as NearRoad)
          : [],
      feats:
        kind === 'beside pistes' ? lines.map((line, id) => mapped('run', `Piste ${id}`, line)) : [],
    });

    let drawn: LonLat[] = [];
    for (let step = 0; step < 5; step++) {
      const brushM = 50 + 1150 * random() ** 2;
      const [north, east] = placeOf(drawn.at(-1) ?? beside(0));
      const near = beside(north + 0.1 * brushM * random(), east + 0.1 * brushM * random());
      await reading.paintDone(
        wayFrom(near, () => 150 + brushM * (0.4 + random())),
        brushM,
      );
      const line = pointsAlong(legs(state.doc));
      const lost = drawn.filter((at) => project(line, at)!.d > SAME_M);
      expect(lost).toEqual([]);
      drawn = line;
    }
  },
);
