// The photos of places and stretches as the tour network tells of them: resolved, grouped by where they were taken,
// and credited. Pure.
import { isRecord } from '../../core/foreign-json.ts';
import type { PhotoRecord } from '../../tour/photos/photo.ts';

export interface PlacePhoto extends PhotoRecord {
  readonly thumb_url?: string;
  readonly credit_source?: string;
  readonly source_licence?: string;
  /** How well its place is known. */
  readonly placement?: string;
}

export interface PhotoGroup {
  readonly key: keyof typeof GROUPS;
  readonly title: string;
  readonly photos: readonly PlacePhoto[];
}

/** In the order in which they are shown. */
const GROUPS = {
  own_position: 'Located photos',
  along: 'Along this stretch',
  reachable: 'Reachable from here',
} as const;

const isWhole = (photo: PlacePhoto) => Boolean(photo.embed_small || photo.thumb_url || photo.url);

/**
 * Entries are photos, or only name the source and its number for one: then `index` has the photo, or all photos of
 * that report. What it lacks is never shown.
 */
export function resolveMedia(
  list: unknown,
  index: Readonly<Record<string, unknown>> = {},
): PlacePhoto[] {
  const photos: PlacePhoto[] = [];
  for (const entry of Array.isArray(list) ? (list as unknown[]) : []) {
    if (!isRecord(entry)) continue;
    const named = entry as PlacePhoto & { readonly src_id?: string | number };
    if (isWhole(named)) {
      photos.push(named);
      continue;
    }
    const key = `${named.src}|${named.src_id}`;
    const found = Object.hasOwn(index, key) ? [index[key]].flat().filter(isRecord) : [];
    for (const row of found as PlacePhoto[]) {
      if ((row.kind ?? 'photo') !== 'photo') continue;
      const placement = named.placement || row.placement || 'reachable';
      photos.push({ ...row, src: row.src || named.src, placement });
    }
  }
  return photos;
}

/** Whether any entry needs the index. */
export const hasReferences = (list: unknown): boolean =>
  Array.isArray(list) && list.some((entry) => isRecord(entry) && !isWhole(entry));

export function mediaGroups(photos: readonly PlacePhoto[]): PhotoGroup[] {
  const keys = Object.keys(GROUPS) as (keyof typeof GROUPS)[];
  const keyOf = ({ placement }: PlacePhoto) => keys.find((key) => key === placement) ?? 'reachable';
  return keys
    .map((key) => ({
      key,
      title: GROUPS[key],
      photos: photos.filter((photo) => keyOf(photo) === key),
    }))
    .filter((group) => group.photos.length > 0);
}

const SOURCE_NAMES: Readonly<Record<string, string>> = {
  alpenvereinaktiv: 'alpenvereinaktiv',
  camptocamp: 'Camptocamp',
  oeav_network: 'Skitourenguru routes',
};

/** The licence is English, for the caller to translate. */
export function photoCaption({
  author,
  credit_source: credit,
  src = '',
  licence,
  source_licence: atSource,
}: PlacePhoto): { readonly who: string; readonly src: string; readonly lic: string } {
  const isPending = String(atSource ?? '').includes('pending');
  return {
    who: author || credit || '',
    src: Object.hasOwn(SOURCE_NAMES, src) ? (SOURCE_NAMES[src] as string) : src,
    lic: licence || (isPending ? 'licence pending at the source' : 'licence: see the source page'),
  };
}
