import { expect, test } from 'vitest';
import { createOpenOverlays } from './overlay-entry.ts';

function setUp() {
  const steps: string[] = [];
  const overlays = createOpenOverlays({
    pushState: () => void steps.push('push'),
    back: () => void steps.push('back'),
  });
  return { overlays, steps };
}

test('all open overlays share one entry, which goes with the last', async () => {
  const { overlays, steps } = setUp();
  overlays.opened('sheetMenu');
  overlays.opened('sheetHelp');
  overlays.closed('sheetMenu');
  await Promise.resolve();
  expect(steps).toEqual(['push']);
  overlays.closed('sheetHelp');
  expect(steps).toEqual(['push']);
  await Promise.resolve();
  expect(steps).toEqual(['push', 'back']);
  // Until that step has landed, the entry is still there.
  overlays.opened('sheetDates');
  expect([steps.length, overlays.entry, overlays.backPending]).toEqual([2, false, true]);
});

test('one overlay may take the place of another, and a step of the history adds none', async () => {
  const { overlays, steps } = setUp();
  overlays.opened('readout');
  overlays.closed('readout');
  overlays.opened('sheetStation');
  await Promise.resolve();
  expect(steps).toEqual(['push']);
  const shown = setUp();
  shown.overlays.quiet++;
  shown.overlays.opened('sheetPlace');
  shown.overlays.quiet--;
  shown.overlays.closed('sheetPlace');
  await Promise.resolve();
  expect(shown.steps).toEqual([]);
});
