// The way to the shown day's avalanche bulletin. Its code comes when somebody first asks.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { writeLayerAddress } from '../layers/layer-address.ts';
import type { ShellContext } from '../shell-context.ts';

export type LoadBulletin = () => Promise<ShownBulletin>;

export interface BulletinDoor {
  readonly loadBulletin: LoadBulletin;
  /** Into an address in its long form, which keeps a link's half until there is a bulletin. */
  writeHalf(address: URL): void;
}

export function bulletinDoor(ctx: ShellContext): BulletinDoor {
  let half: () => string | null = () => ctx.q.get('avyperiod');
  let named = half();

  return {
    loadBulletin: loadOnce(async () => {
      const { openBulletin } = await loadModule(() => import('./open-bulletin.ts'));
      const bulletin = openBulletin(ctx);
      half = bulletin.chosenHalf;
      bulletin.listen(() => {
        if (half() !== named) writeLayerAddress(ctx);
      });
      return bulletin;
    }),

    writeHalf({ searchParams }) {
      named = half();
      // Opened after noon, a link to the morning would tell too low a danger.
      if (named === 'afternoon') searchParams.set('avyperiod', named);
      else searchParams.delete('avyperiod');
    },
  };
}
