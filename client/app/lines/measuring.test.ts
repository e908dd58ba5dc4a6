/*
 * Starts and ends measurements while their code is still loading, a load that here never finishes.
 * One mock records both ways of ending, closing the sheet or drawing the tour again, so their
 * order can be checked together.
 */
import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { ShellContext } from '../shell-context.ts';
import { createMeasuring } from './measuring.ts';

// The network is slow: its code has not come yet.
vi.mock('../../core/load-module.ts', () => ({ loadModule: () => new Promise(() => {}) }));
vi.stubGlobal('matchMedia', () => ({ matches: false }));
vi.stubGlobal('addEventListener', () => {});
for (const side of ['innerWidth', 'innerHeight']) vi.stubGlobal(side, 600);

test('a measurement that ends before its code has come leaves no empty panel, and a tour beside it stays', () => {
  const ended = vi.fn();
  const addEventListener = vi.fn();
  const news = { on: vi.fn() };
  const tourView = { isOnShow: false, renderTourView: () => ended('tour') };
  const ctx = {
    // The same listener mock serves whatever element is asked for, so its last call holds the
    // panel's click handler.
    $: () => ({ classList: { contains: () => true }, addEventListener }),
    S: { ts: {} },
    env: { reportingMap: () => false },
    neighbours: { spot: { closeReadout() {} }, tourView },
    news: { range: news, ground: { on() {} } },
    mqPhone: { matches: false },
    panelRoom: { close() {} },
    runtime: fakeRuntime(),
    openSheet() {},
    closeSheet: ended,
  };
  const lines = { onLineLanded() {} } as unknown as Parameters<typeof createMeasuring>[1];
  const { measure } = createMeasuring(ctx as unknown as ShellContext, lines);
  const hit = {} as GroundHit;

  measure.start(hit);
  // Evaluated from left to right: the first escape ends the measurement, and the second finds
  // nothing to end and says so.
  expect([measure.escape(), measure.state, measure.escape()]).toEqual([true, 'idle', false]);
  measure.start(hit);
  news.on.mock.lastCall![1](); // another range: the place lies elsewhere there
  tourView.isOnShow = true;
  measure.start(hit);
  measure.end();
  // Escape and the change of range each close the sheet; with a tour on show, the sheet stays and
  // the tour is drawn in it again.
  expect(ended.mock.calls).toEqual([['sheetMeasure'], ['sheetMeasure'], ['tour']]);

  const press = { target: { closest: () => ({}) }, stopPropagation: vi.fn() };
  measure.start(hit);
  addEventListener.mock.lastCall![1](press); // the panel's close button
  expect(ended).toHaveBeenLastCalledWith('tour');
  addEventListener.mock.lastCall![1](press); // now the tour's own
  // Only the press during a measurement is kept from other listeners; the second one passes
  // through.
  expect(press.stopPropagation).toHaveBeenCalledOnce();
});
