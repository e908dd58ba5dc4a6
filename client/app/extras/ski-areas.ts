// Ski areas on the map. Their code comes when an outline could first be seen, or when somebody asks for an area.
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import type { SkiAreaController } from '../../extras/ski-areas/ski-areas.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import type { SkiAreas } from '../../neighbours/ski-areas.ts';
import type { ShellContext } from '../shell-context.ts';
import type { SkiAreaParts } from './ski-area-host.ts';

/** Metres to the look point; outlines fade in somewhat nearer. */
const NEAR_M = 110_000;
/** Nobody asks again so soon after a load that failed. */
const WAIT_MS = 30_000;

export function createSkiAreaDoor(
  ctx: ShellContext,
  getParts: () => Promise<SkiAreaParts>,
): SkiAreas {
  const { S, env, map, neighbours, overlays, runtime } = ctx;
  let areas: SkiAreaController | null = null;
  let restsUntilMs = Number.NEGATIVE_INFINITY;

  const loadCode = loadOnce(async () => {
    const parts = await getParts();
    const { createSkiAreaHost } = await loadModule(() => import('./ski-area-host.ts'));
    areas = createSkiAreaHost(ctx, parts);
  });

  async function load(): Promise<SkiAreaController | null> {
    if (areas || runtime.ticksMs() < restsUntilMs) return areas;
    try {
      await loadCode();
    } catch (error) {
      console.warn('ski areas failed to load', error);
      restsUntilMs = runtime.ticksMs() + WAIT_MS;
    }
    return areas;
  }

  /** The area's panel takes the place of what told of the ground there. */
  function closeOthers(): void {
    neighbours.spot.closeReadout();
    neighbours.mapOv.closeCard();
  }

  function openLabel(place: PlaceRow): boolean {
    const isOpen = areas?.openLabel(place) ?? false;
    if (isOpen) closeOthers();
    return isOpen;
  }

  async function openWhenLoaded(place: PlaceRow, isNewest: () => boolean): Promise<void> {
    // A step through the history goes on adding no entry.
    const quiet = overlays.quiet > 0 ? 1 : 0;
    const loaded = await load();
    await loaded?.load();
    if (!isNewest() || env.reportingMap()) return;
    overlays.quiet += quiet;
    if (loaded?.loaded) openLabel(place);
    else env.toast(t('The ski areas could not be loaded'));
    overlays.quiet -= quiet;
  }

  async function openLinked(slug: string): Promise<void> {
    const loaded = await load();
    await loaded?.openBy({ slug });
    // Before a range is on the map, there is nothing to load yet.
    if (S.region && !loaded?.loaded) env.toast(t('The ski areas could not be loaded'));
  }
  const linked = ctx.q.get('area');
  if (linked) void openLinked(linked);
  if (ctx.q.has('debug')) Object.assign(globalThis, { __skiArea: () => areas });

  return {
    skiAreaLabelTap(place, isNewest) {
      if (areas?.loaded) return openLabel(place);
      if (!place.sid) return false;
      void openWhenLoaded(place, isNewest);
      return true;
    },

    skiAreaAtHit: (hit) => (hit && areas?.pickGround(hit)) ?? null,

    openSkiAreaSummary(slug) {
      void areas?.openBy({ slug, fly: false });
      closeOthers();
    },

    dismiss: () => areas?.dismiss() ?? false,
    hoverAt: (x, z) => areas?.hoverAt(x, z),
    hoverClear: () => areas?.hoverClear(),
    get hovering() {
      return areas?.hovering ?? false;
    },

    frame(...view) {
      if (areas) areas.frame(...view);
      else if (neighbours.mapOv.isOn('pistes') && map.viewDistance() < NEAR_M) void load();
    },
  };
}
