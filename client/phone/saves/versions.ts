// Which save a tour belongs to. What a person has saved and what others have made of the same tour lie side by side,
// each under an id of its own.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import { findTour, isSameWork, type KnownTour, versionId } from '../../route/document/same-tour.ts';
import { serialize } from '../../route/document/text.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { OfflineManifest } from '../records.ts';

type Saves = ReadonlyMap<string, OfflineManifest>;

/** Whoever opens the save and saves it anew finds it again by this id. */
export const textUnder = (id: string, tour: TourDocument): string =>
  serialize({ ...tour, velmora: { ...tour.velmora, id } });

function tourIn({ tour }: OfflineManifest): TourDocument | null {
  const document = parsed(tour);
  const isTour = isRecord(document) && isRecord(document.velmora);
  return isTour ? (document as unknown as TourDocument) : null;
}

const toursIn = (saves: Saves) => [...saves.values()].filter(({ kind }) => kind === 'tour');

/** The save that a person would not tell from the tour. */
const findSame = (saves: Saves, tour: TourDocument, { linesKey }: Required<KnownTour>) =>
  toursIn(saves).find((save) => {
    const kept = save.linesKey === linesKey ? tourIn(save) : null;
    return kept !== null && isSameWork(kept, tour);
  });

/** The save under an id, then its other versions. Only opened ones make way for another. */
function versionsOf(saves: Saves, firstId: string) {
  const versions: OfflineManifest[] = [];
  let id = firstId;
  for (let save = saves.get(id); save; save = saves.get(id)) {
    versions.push(save);
    id = versionId(id);
  }
  return { versions, freeId: versions.find(({ pin }) => !pin)?.id ?? id };
}

/**
 * For a tour that was only opened: what the person has saved stays as it is. `link` brought it, under a new id each
 * time.
 */
export function placeOpened(
  saves: Saves,
  tour: TourDocument,
  known: Required<KnownTour>,
  link: string | null,
): string {
  const same = findSame(saves, tour, known);
  if (same) return same.id;
  const { versions, freeId } = versionsOf(saves, known.id);
  const opened = toursIn(saves).filter(({ pin }) => !pin);
  const earlier = opened.find((save) => link && save.link === link) ?? findTour(opened, known);
  return (!versions.length && earlier?.id) || freeId;
}

/**
 * For a tour that the person saves. It takes the place of the version that it was made from: `aside` is another one,
 * which has to leave that place.
 */
export function placeSaved(
  saves: Saves,
  tour: TourDocument,
  known: Required<KnownTour>,
): { readonly id: string; readonly aside?: OfflineManifest } {
  const same = findSame(saves, tour, known);
  if (same) return { id: same.id };
  const { id } = known;
  const { versions, freeId } = versionsOf(saves, id);
  const [own] = versions;
  const kept = own?.pin ? tourIn(own) : null;
  // Each save counts up.
  const countOf = (save: OfflineManifest) => tourIn(save)?.velmora.rev ?? 0;
  const [origin = own] = versions
    .filter((save) => countOf(save) < tour.velmora.rev)
    .sort((a, b) => countOf(b) - countOf(a) || b.usedAt - a.usedAt);
  if (!own || !kept || origin === own) return { id };
  return { id, aside: { ...own, id: freeId, tour: textUnder(freeId, kept) } };
}
