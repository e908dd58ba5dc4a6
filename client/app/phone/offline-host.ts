// What the shell does for the tours and areas that are kept on the phone.
import type { OfflineHostApi } from '../../phone/saves/offline-host.ts';
import type { SheetId } from '../page-elements.ts';
import type { Sheets } from '../sheets/sheets.ts';
import type { ShellContext } from '../shell-context.ts';
import { showRangeOf } from '../tours/show-range.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import { offlineCtx } from './offline-roots.ts';

/** Metres from which an area is looked at. */
const NEAREST = 3000;
const FARTHEST = 30_000;

/**
 * Frame, heights and places are read from `S` at each call, not copied here, so the host may be
 * made before they are known and follows a change of range.
 */
export function createOfflineHost(
  ctx: ShellContext,
  { registerMenuPanel }: Pick<Sheets, 'registerMenuPanel'>,
  tours: Pick<TourDoor, 'openKeptTour' | 'openPublished'>,
): OfflineHostApi {
  const { S, env, map } = ctx;
  return {
    ctx: () => offlineCtx(ctx),
    async openTour({ tour, name, link, pin }) {
      ctx.closeSheets();
      const slug = link?.match(/([^/]+)\.tour$/)?.[1];
      // Only what a person has kept stays as it was.
      if (slug && !pin) await tours.openPublished(slug, { name, kept: tour });
      else await tours.openKeptTour(tour, name);
    },
    openArea({ center, radius }) {
      if (!center) return;
      // Three times the radius, within the limits: 5000 m gives 15,000, 12,000 m would give 36,000
      // and is cut to 30,000, and a missing radius counts as 1000 m and gives 3000.
      const dist = Math.min(FARTHEST, Math.max(NEAREST, 3 * (radius ?? 1000)));
      showRangeOf(ctx, center);
      map.flyTo(...center, { dist });
    },
    toast: env.toast,
    openSheet: (id) => ctx.openSheet(id as SheetId),
    closeSheet: (id) => ctx.closeSheet(id as SheetId),
    registerMenuPanel: (id) => registerMenuPanel(id as SheetId),
    pick: map.hitAt,
    // Without a frame both numbers are NaN, as is the height below without its terrain, so callers
    // have to test for NaN and not for null.
    toGeo: (x, z) => S.frame?.toGeo(x, z) ?? [Number.NaN, Number.NaN],
    heightAt: (x, z) => S.ts?.finestHeightAt(x, z) ?? Number.NaN,
    frame: () => S.frame,
    canvas: map.canvas,
    makeDraped: map.makeDraped,
    poke: map.poke,
    whenSharp: ctx.whenSharp,
    places: () => S.places ?? [],
  };
}
