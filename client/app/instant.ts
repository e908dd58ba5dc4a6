// The one day and hour that the map and every clock on the page show, and each clock's hold on them.
import type { SharedInstant } from '../neighbours/shared-instant.ts';
import { orderedSlots } from './ordered-slots.ts';
import type { ShellContext } from './shell-context.ts';

/** The tour strip's clock shows its hour on the map, so it borrows the shadows' switch. */
const STRIP = 'strip';

/** Minutes after midnight, null for now. What a weather chart shows for a moment is nobody's choice. */
export const chosenMinutes = ({ map, neighbours }: Pick<ShellContext, 'map' | 'neighbours'>) =>
  (neighbours.wxPreview.before ?? map.castShadows).override;

export interface SharedInstants {
  timeFor(owner: string): SharedInstant;
  /** The reader has used the shadows' switch: the strip leaves it there. */
  shadowsSwitched(): void;
}

export function createSharedInstants(
  ctx: Pick<ShellContext, 'S' | 'env' | 'map' | 'news' | 'neighbours' | 'setDate'>,
): SharedInstants {
  const { S, env, map, news, neighbours } = ctx;
  const shadows = map.castShadows;
  const holders = new Set<string>();
  const clocks = orderedSlots<'clock', void>(['clock']);
  let borrowed: { readonly wasOn: boolean; isUsers: boolean } | null = null;

  shadows.listen(() => clocks.tell());
  news.day.on('instant', ({ preview }) => {
    if (!preview) clocks.tell();
  });

  const rowOf = (iso: string) => S.rows.findIndex(({ date }) => date === iso);
  const switchShadows = (on: boolean) => neighbours.mapOv.set('shadows', on, { keep: false });

  function borrow(): void {
    const isOn = neighbours.mapOv.isOn('shadows');
    borrowed ??= { wasOn: isOn, isUsers: false };
    if (!isOn || !shadows.on) switchShadows(true);
  }

  /** Gives the switch back after the strip. */
  function revertStripShadows(): void {
    const was = borrowed;
    borrowed = null;
    if (!was || was.isUsers) return;
    if (neighbours.mapOv.isOn('shadows') !== was.wasOn) switchShadows(was.wasOn);
    if (!was.wasOn && !shadows.on) shadows.setTime(null);
  }

  return {
    shadowsSwitched() {
      if (borrowed) borrowed.isUsers = true;
    },

    timeFor: (owner) => ({
      when: () => ({ date: env.row()?.date ?? null, minutes: shadows.minutes() }),
      onWhen: (changed) => clocks.on('clock', () => changed()),
      setMinutes(minutes) {
        if (owner === STRIP) borrow();
        shadows.setTime(minutes);
      },
      hasDate: (iso) => rowOf(iso) >= 0,
      setDate(iso) {
        if (iso !== env.row()?.date) void ctx.setDate(rowOf(iso));
      },
      hold: () => void holders.add(owner),
      release() {
        holders.delete(owner);
        if (owner === STRIP && !neighbours.tourView.isOnShow) revertStripShadows();
        // With the shadows on, the sun's ring keeps the hour.
        if (!holders.size && !shadows.on) shadows.setTime(null);
      },
    }),
  };
}
