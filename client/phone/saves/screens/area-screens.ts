// Drawing an area, from the first press to its download.
import { checkKeepFits } from '../../index/budget.ts';
import { areaName } from '../area/area-name.ts';
import type { OfflineHostApi } from '../offline-host.ts';
import { estimatePlan } from '../plan/estimate.ts';
import { planTour } from '../plan/save-plan.ts';
import { countingReader, fetchJSONVia } from '../plan-reader.ts';
import type { Saves } from '../saves.ts';
import type { SavesEnv } from '../saves-env.ts';
import { createAreaCard } from './area-card.ts';
import { type AreaDrawing, createAreaDrawing } from './area-drawing.ts';
import type { Circle } from './area-stroke.ts';

export function createAreaScreens(
  env: SavesEnv,
  saves: Pick<Saves, 'keepArea' | 'setAreaEstimate'>,
  host: OfflineHostApi,
): AreaDrawing {
  const { store } = env;
  async function estimate({ center, radius }: Circle) {
    const roots = env.roots();
    if (!roots.terrain) return null;
    const reader = countingReader((url) => fetchJSONVia(env, url));
    const { entries } = await planTour([[center]], roots, reader, radius);
    // Without a network, most of the files may be unknown.
    return reader.unread ? null : estimatePlan(entries);
  }

  function download({ center, radius }: Circle, name: string, bytes = 0): void {
    drawing.cancel();
    saves.setAreaEstimate(bytes);
    saves.keepArea(center, radius, name);
  }

  const card = createAreaCard({
    nameOf: ({ center, radius }) => areaName(host.places(), ...center, radius),
    estimate,
    // Sizes are means: whether it fits is settled by the download, which may share files with other saves.
    refusal: (bytes) => checkKeepFits(store.index.keptBytes(), store.limit(), bytes).message,
    download,
    cancel: () => drawing.cancel(),
  });
  const drawing: AreaDrawing = createAreaDrawing(host, { drawn: card.show, closeCard: card.close });
  return drawing;
}
