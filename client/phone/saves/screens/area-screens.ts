// Drawing an area, from the first press to its download.
import { checkKeepFits } from '../../index/budget.ts';
import { areaName } from '../area/area-name.ts';
import type { OfflineHostApi } from '../offline-host.ts';
import { estimatePlan } from '../plan/estimate.ts';
import { type Parse, planTour } from '../plan/save-plan.ts';
import { countingReader, fetchJSONVia } from '../plan-reader.ts';
import { AREA_MIN } from '../requests.ts';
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
  /** Of this drawing: who draws once more waits for none of them again. */
  const lists = new Map<string, Promise<unknown>>();
  const listBytes = new Map<string, number>();

  function readList(url: string, parse?: Parse): Promise<unknown> {
    const known = lists.get(url);
    if (known) return known;
    const reading = fetchJSONVia(env, url, parse, (bytes) => listBytes.set(url, bytes));
    lists.set(url, reading);
    reading.catch(() => lists.delete(url));
    return reading;
  }

  async function estimate({ center, radius }: Circle) {
    const roots = env.roots();
    if (!roots.terrain) return null;
    const reader = countingReader(readList);
    const { entries } = await planTour([[center]], roots, reader, radius);
    // Without a network, most of the files may be unknown.
    const heldBytes = (url: string) => listBytes.get(url) ?? store.bytesOf(url);
    return reader.unread ? null : estimatePlan(entries, heldBytes);
  }

  /** While a finger draws, the lists come that tell how much lies in its circle. */
  function readAhead(): void {
    const middle = host.pick(innerWidth / 2, innerHeight / 2);
    if (!middle) return;
    const center = host.toGeo(middle.x, middle.z);
    estimate({ center, radius: AREA_MIN }).catch(() => {}); // the card tells of what fails then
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
  const drawing: AreaDrawing = createAreaDrawing(host, {
    began: readAhead,
    drawn: card.show,
    closeCard: card.close,
    ended() {
      lists.clear();
      listBytes.clear();
    },
  });
  return drawing;
}
