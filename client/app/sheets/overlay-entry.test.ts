/*
 * Drives createOpenOverlays with a fake history that keeps pushed states and notes each push and
 * step, to show when the shared entry comes and goes. The look at what is still open runs as a
 * microtask after a close, so each test awaits a resolved promise before it expects a step back.
 */
import { expect, test } from 'vitest';
import { addOverlayEntry, createOpenOverlays } from './overlay-entry.ts';

function setUp() {
  const steps: string[] = [];
  const states: unknown[] = [null];
  const history = {
    get state() {
      return states.at(-1);
    },
    pushState(state: unknown) {
      states.push(state);
      steps.push('push');
    },
    // Nothing is popped and no landing is told, so backPending stays true once a step back was
    // asked for.
    go: (by: number) => void steps.push(`go ${by}`),
  };
  return { overlays: createOpenOverlays(history), history, steps };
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
  expect(steps).toEqual(['push', 'go -1']);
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
  // While quiet is above 0 a sheet counts as open but pushes no entry, so its closing finds none
  // to step back over.
  shown.overlays.quiet++;
  shown.overlays.opened('sheetPlace');
  shown.overlays.quiet--;
  shown.overlays.closed('sheetPlace');
  await Promise.resolve();
  expect(shown.steps).toEqual([]);
});

test('closing a panel leaves the entries of all its pages behind', async () => {
  const { overlays, history, steps } = setUp();
  overlays.opened('sheetTgPlace');
  addOverlayEntry(overlays, history);
  overlays.closed('sheetTgPlace');
  await Promise.resolve();
  expect(steps).toEqual(['push', 'push', 'go -2']);
});
