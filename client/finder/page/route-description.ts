// What the community that describes a route tells of it: words, photos and trip reports. Pure. Outside data.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { PhotoRecord } from '../../tour/photos/photo.ts';
import { routePhotos } from '../../tour/photos/route-details.ts';
import type { TourId } from '../core/finder-tour.ts';

export interface TripReport {
  readonly date: string;
  readonly quality: string;
  readonly comment: string;
}

export interface RouteDescription {
  readonly grade: string;
  readonly paragraphs: readonly string[];
  readonly remarks: string;
  readonly photos: readonly PhotoRecord[];
  /** Those worth reading; the newest first. */
  readonly reports: readonly TripReport[];
  /** How many there are, where none can be read here. */
  readonly reportCount: number;
  readonly lastReport: string;
  readonly conditions: string;
}

const SHOWN_REPORTS = 3;

function gradeOf(rating: unknown): string {
  if (!isRecord(rating)) return asText(rating);
  const ski = asText(rating.ski);
  return [asText(rating.global), ski && `ski ${ski}`, asText(rating.expo)]
    .filter(Boolean)
    .join(' · ');
}

export function routeDescription(file: unknown, route: TourId): RouteDescription | null {
  const id = String(route);
  const detail = isRecord(file) && Object.hasOwn(file, id) ? file[id] : null;
  if (!isRecord(detail)) return null;
  const { outings } = detail;
  const reports = listOf(outings)
    .filter(isRecord)
    .map(({ d, q, c }) => ({ date: asText(d), quality: asText(q), comment: asText(c) }))
    .filter(({ date, quality, comment }) => date || quality || comment);
  const count = Array.isArray(outings) ? outings.length : Number(outings);
  return {
    grade: gradeOf(detail.rating),
    paragraphs: asText(detail.text)
      .split(/\n\s*\n/)
      .map((text) => text.trim())
      .filter(Boolean),
    remarks: asText(detail.remarks).trim(),
    photos: routePhotos(detail.img),
    reports: reports.slice(0, SHOWN_REPORTS),
    reportCount: reports.length ? 0 : Math.max(0, count || 0),
    lastReport: asText(detail.last),
    conditions: asText(detail.cond),
  };
}
