// Opens the tour finder. Its code comes when somebody first wants it.
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import type { OpenFinder } from '../../finder/panel/finder-parts.ts';
import type { Neighbours } from '../neighbours.ts';
import type { ShellContext } from '../shell-context.ts';
import type { FinderHostParts } from './finder-host.ts';

const SAID_MS = 4000;

export function createFinderDoor(
  ctx: ShellContext,
  parts: FinderHostParts,
): Neighbours['openTourFinder'] {
  const { $, env, neighbours } = ctx;

  const load = loadOnce(async () => {
    const [{ createFinderHost }, data] = await Promise.all([
      loadModule(() => import('./finder-host.ts')),
      neighbours.tourPlaces.data(),
    ]);
    return createFinderHost(ctx, parts, data);
  });

  async function openTourFinder(how?: OpenFinder): Promise<void> {
    neighbours.search.close();
    ctx.makeWay();
    neighbours.spot.closeReadout();
    neighbours.mapOv.closeCard();
    try {
      const finder = await load();
      // Not before: without a signal, nobody could open the tour on show again.
      ctx.closeSheets();
      finder.open(how);
    } catch (error) {
      console.warn('the tour finder', error);
      env.toast(missingPart(ctx.S, 'could not open the tour finder'), SAID_MS);
    }
  }

  $('mFind').hidden = false;
  $('mFind').addEventListener('click', () => void openTourFinder());
  return openTourFinder;
}
