import { expect, test, vi } from 'vitest';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { ShellContext } from '../shell-context.ts';
import { createMeasuring } from './measuring.ts';

// The network is slow: its code has not come yet.
vi.mock('../../core/load-module.ts', () => ({ loadModule: () => new Promise(() => {}) }));
vi.stubGlobal('matchMedia', () => ({ matches: false }));
vi.stubGlobal('addEventListener', () => {});

test('a measurement that ends before its code has come leaves no empty panel', () => {
  const ended = vi.fn();
  const news = { on: vi.fn() };
  const tourView = { isOnShow: false, renderTourView: () => ended('tour') };
  const ctx = {
    $: () => ({ classList: { contains: () => true } }),
    S: { ts: {} },
    env: { reportingMap: () => false },
    neighbours: { spot: { closeReadout() {} }, tourView },
    news: { range: news, ground: { on() {} } },
    openSheet() {},
    closeSheet: ended,
  };
  const lines = { onLineLanded() {} } as unknown as Parameters<typeof createMeasuring>[1];
  const { measure } = createMeasuring(ctx as unknown as ShellContext, lines);
  const hit = {} as GroundHit;

  measure.start(hit);
  expect([measure.escape(), measure.state, measure.escape()]).toEqual([true, 'idle', false]);
  measure.start(hit);
  news.on.mock.lastCall![1](); // another range: the place lies elsewhere there
  tourView.isOnShow = true;
  measure.start(hit);
  measure.end();
  expect(ended.mock.calls).toEqual([['sheetMeasure'], ['sheetMeasure'], ['tour']]);
});
