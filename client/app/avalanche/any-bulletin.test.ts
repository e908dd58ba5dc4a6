// Whatever a service writes, every part of the page tells the same danger of a place, and none a lower one than the
// service did.
import { expect, test } from 'vitest';
import { dangerAlong } from '../../avalanche/day/line-levels.ts';
import { buildLut, LEVEL_RGB } from '../../avalanche/far/far-table.ts';
import { forPeriod, vectorOf } from '../../bulletins/conditions/vector.ts';
import type { Bulletin } from '../../bulletins/day-file.ts';
import type { Period } from '../../bulletins/selected-state.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { POINTS } from '../../geo/compass.ts';
import { LUT_STEP_M } from '../../shading/avy-far.ts';
import { anyBulletin, diceOf, readAt } from './any-bulletin.ts';
import { dayOf, LON_LAT, openDanger, TREELINE_M } from './fake-danger.ts';

const HALVES = ['morning', 'afternoon'] as const;
const dice = diceOf(fakeRuntime().random);
const { below, chance, heightM } = dice;

function farLevel(bulletin: Bulletin, zM: number, half: Period): number {
  const conditions = forPeriod(vectorOf(bulletin), half);
  const { rgba, w } = buildLut(
    1,
    () => conditions,
    () => TREELINE_M,
  );
  const at = 4 * (Math.floor(zM / LUT_STEP_M) * w + 1);
  return LEVEL_RGB.findIndex((rgb) => rgb.every((part, i) => part === rgba[at + i]));
}

test('card, tour and far ground tell the danger that any bulletin gives for a place', async () => {
  for (let round = 0; round < 75; round++) {
    const bulletin = anyBulletin(dice);
    const daily = dayOf(bulletin);
    for (const half of HALVES) {
      const danger = await openDanger({ '/2027-01-20.json': daily }, half === 'morning' ? 9 : 15);
      for (let place = 0; place < 2; place++) {
        const zM = heightM() - LUT_STEP_M / 2;
        const [own, around] = [below(8), below(8)];
        const slope = { zM, slopeDeg: 35, aspectDeg: 45 * own };
        const model = danger.card(
          chance(0.7) ? { ...slope, around: { deg: 36, mask: 1 << around } } : slope,
        );
        const isComputed = model.vuror !== null;
        const what = JSON.stringify({ round, half, zM, own, around, isComputed, bulletin });
        const shown = readAt(bulletin, zM, half);
        const other = readAt(bulletin, zM, half === 'morning' ? 'afternoon' : 'morning');

        const [lon, lat] = LON_LAT;
        const issue = danger.bulletin.issue();
        if (!issue) throw new Error('no issue');
        const line = dangerAlong(issue, { lon: [lon, lon], lat: [lat, lat], h: [zM, zM] });
        const ofHalf = line.find(({ period }) => period === half);
        expect(ofHalf?.danger.maxLevel, what).toBe(shown.level);
        expect(farLevel(daily.bulletins![0], zM, half), what).toBe(shown.level);
        const levels = model.bulletin.levels.map(({ level }) => level);
        expect(levels, what).toContain(shown.level);
        expect(Math.max(...levels), what).toBe(Math.max(shown.level, other.level));

        const aspects = [POINTS[own], ...(isComputed ? [POINTS[around]] : [])];
        const told = model.bulletin.rows.flatMap(({ rules = [] }) => rules.map(({ type }) => type));
        const threats = [...shown.threats(aspects), ...other.threats(aspects)];
        expect(told, what).toEqual(expect.arrayContaining(threats));
      }
    }
  }
});
