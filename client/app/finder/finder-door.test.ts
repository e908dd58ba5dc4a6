import { expect, test } from 'vitest';
import type { ShellContext } from '../shell-context.ts';
import { createFinderDoor } from './finder-door.ts';
import type { FinderHostParts } from './finder-host.ts';

test('a finder that does not load leaves the tour on show open', async () => {
  const did: string[] = [];
  const note = (what: string) => () => void did.push(what);
  const ctx = {
    $: () => ({ addEventListener() {} }),
    S: { offline: true },
    env: { toast: note('told') },
    makeWay: note('menu closed'),
    closeSheets: note('tour closed'),
    neighbours: {
      search: { close() {} },
      spot: { closeReadout() {} },
      mapOv: { closeCard() {} },
      tourPlaces: { data: () => Promise.reject(new TypeError('Failed to fetch')) },
    },
  };
  await createFinderDoor(ctx as unknown as ShellContext, {} as FinderHostParts)();
  expect(did).toEqual(['menu closed', 'told']);
});
