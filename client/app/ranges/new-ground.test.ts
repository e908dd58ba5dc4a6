import { expect, test, vi } from 'vitest';
import { fakeForecast } from '../days/fake-forecast.ts';
import { createNewGround } from './new-ground.ts';

test('what lies on the ground hears of new ground, and of new snow on it, once each', () => {
  const { ctx, S, ts } = fakeForecast([]);
  const heard: boolean[] = [];
  ctx.news.ground.on('measure', ({ hasMoved }) => heard.push(hasMoved));
  const { redrapeOverlays } = createNewGround(ctx);
  const heardAfter = (change: () => void) => {
    change();
    redrapeOverlays();
    redrapeOverlays();
    return heard.splice(0);
  };
  expect(heardAfter(() => {})).toEqual([true]);
  expect(heardAfter(() => ts.fieldsRev++)).toEqual([false]);
  expect(heardAfter(() => S.dateGen++)).toEqual([false]);
  expect(heardAfter(() => Object.assign(S, { merc: { surfaceRevision: 1 } }))).toEqual([true]);
});

test('a fault in the contour numbers keeps nothing else off new ground', () => {
  const { ctx } = fakeForecast([]);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const heard = vi.fn();
  ctx.news.ground.on('measure', heard);
  ctx.neighbours.topo = {
    draw: () => {},
    refresh() {
      throw new Error('no node');
    },
  };
  createNewGround(ctx).redrapeOverlays();
  expect(heard).toHaveBeenCalledOnce();
});
