// What Camptocamp tells of mapped routes lies in files of many routes each. Pure. Outside data.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { addressOf } from '../../core/published.ts';
import type { PhotoRecord } from './photo.ts';

const BUCKETS = 64;

/** Null for what is no route of theirs. */
export function detailsFile(route: string | number | null | undefined): string | null {
  if (!/^\d+$/.test(asText(route))) return null;
  const bucket = String(Number(route) % BUCKETS).padStart(2, '0');
  return addressOf('tourDetails', bucket);
}

/** Each a list of what is known of it, or a record that names a file. */
export const routePhotos = (pictures: unknown): PhotoRecord[] =>
  listOf(pictures).flatMap((picture): PhotoRecord[] => {
    if (isRecord(picture)) {
      const file = asText(picture.f);
      return file ? [{ src: 'camptocamp', file, imageId: asText(picture.id) }] : [];
    }
    const [name, title = '', author = '', imageId = ''] = listOf(picture).map(asText);
    return name ? [{ src: 'camptocamp', name, title, author, imageId }] : [];
  });
