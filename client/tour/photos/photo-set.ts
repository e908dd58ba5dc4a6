// Which pictures stand beside a tour: its own, else those of other tours to the same place, else the place's in the
// encyclopedia.
import { isRecord } from '../../core/foreign-json.ts';
import { readServices } from '../../core/services.ts';
import { memberOf, pageBucket, type TourPage, withSlash } from '../pages/tour-page.ts';
import type { PhotoRecord } from './photo.ts';
import { detailsFile, routePhotos } from './route-details.ts';

const PICTURE_PX = 600;

export type ReadLabelled = (url: string, label?: string) => Promise<unknown>;

export interface PhotoSet {
  readonly why: 'tour' | 'place' | 'wiki' | 'none';
  readonly list: readonly PhotoRecord[];
}

interface MediaReference {
  readonly src?: string;
  readonly src_id?: string | number | null;
}

/** Of a mapped route. */
export async function loadC2cPhotos(
  routeId: string | number,
  fetchJSON: ReadLabelled,
): Promise<PhotoRecord[]> {
  // Without a file for this id nothing is fetched. A failed read, too, ends as an empty list.
  const file = detailsFile(routeId);
  const detail = file && memberOf(await fetchJSON(file).catch(() => null), routeId);
  return isRecord(detail) ? routePhotos(detail.img) : [];
}

/** Photos that a tour's page names itself; there are videos too. */
export const pagePhotos = ({ media }: Pick<TourPage, 'media'>): PhotoRecord[] =>
  ((Array.isArray(media) ? media : []) as PhotoRecord[]).filter(
    (row) => row?.kind === 'photo' && (row.embed_small || row.id),
  );

/**
 * Looks references up in the one media.json of the range, keeping their order. Those that the
 * table lacks are skipped, and without references the table is not fetched.
 */
async function resolveMedia(
  references: readonly MediaReference[],
  fetchJSON: ReadLabelled,
  base: string,
): Promise<PhotoRecord[]> {
  if (!references.length) return [];
  const table = await fetchJSON(`${withSlash(base)}media.json`).catch(() => null);
  if (!isRecord(table)) return [];
  return references.flatMap(({ src, src_id: id }) => {
    // Source and id make the key, such as "camptocamp|123".
    const key = `${src}|${id}`;
    if (typeof src !== 'string' || !Object.hasOwn(table, key)) return [];
    // An entry may be one record or a list of them; flat() makes both a list. A row without a kind
    // counts as a photo, and one without a src takes that of its reference.
    return [table[key]]
      .flat()
      .filter((row): row is PhotoRecord => isRecord(row) && (row.kind ?? 'photo') === 'photo')
      .map((row) => ({ ...row, src: row.src || src }));
  });
}

/** Null for a thing without a picture. Rejects when the read fails. */
async function loadWikiPicture(wd: unknown, fetchJSON: ReadLabelled): Promise<PhotoRecord | null> {
  const sites = readServices().encyclopedia;
  // The id goes into the query as it stands, so only Q followed by digits may pass. Without
  // configured sites there is nothing to ask.
  if (typeof wd !== 'string' || !/^Q\d+$/.test(wd) || !sites) return null;
  const query = `action=wbgetentities&ids=${wd}&props=claims&format=json&origin=*`;
  // The cast checks nothing at run time, hence the optional steps down to the value and the string
  // check after them.
  const answer = (await fetchJSON(`${sites.items}/w/api.php?${query}`, 'wikidata picture')) as {
    readonly entities?: Readonly<
      Record<
        string,
        {
          readonly claims?: {
            readonly P18?: readonly {
              readonly mainsnak?: { readonly datavalue?: { readonly value?: unknown } };
            }[];
          };
        }
      >
    >;
  } | null;
  const file = answer?.entities?.[wd]?.claims?.P18?.[0]?.mainsnak?.datavalue?.value;
  if (typeof file !== 'string' || !file) return null;
  // Spaces become underscores before encoding: "Some Peak.jpg" gives the path "Some_Peak.jpg" and,
  // without its extension, the title "Some Peak".
  const path = encodeURIComponent(file.replaceAll(' ', '_'));
  return {
    src: 'wikipedia',
    url: `${sites.files}/wiki/Special:FilePath/${path}?width=${PICTURE_PX}`,
    page: `${sites.files}/wiki/File:${path}`,
    title: file.replace(/\.[^.]*$/, '').replaceAll('_', ' '),
    source: 'Wikimedia Commons',
  };
}

/** Each is read only when the one before it gives nothing. Never rejects. */
export async function photoSet({
  own,
  placeId,
  base,
  fetchJSON,
}: {
  readonly own: readonly PhotoRecord[];
  readonly placeId?: string | null;
  readonly base: string;
  readonly fetchJSON: ReadLabelled;
}): Promise<PhotoSet> {
  // Pictures of the tour itself settle it without any request.
  if (own.length) return { why: 'tour', list: own };
  // Also the answer when the place's file cannot be read, so a caller cannot tell a failed read
  // from a place without pictures.
  const none = { why: 'none', list: [] } as const;
  if (!placeId) return none;
  const url = `${withSlash(base)}place/${pageBucket(placeId)}.json`;
  // The file holds many places, of which only the member under this id counts.
  const page = memberOf(await fetchJSON(url).catch(() => null), placeId);
  if (!isRecord(page)) return none;
  const references = (Array.isArray(page.media) ? page.media : []).filter(isRecord);
  const list = await resolveMedia(references, fetchJSON, base);
  if (list.length) return { why: 'place', list };
  // The lookup may reject, and catching that here keeps the promise that this function never does.
  const picture = await loadWikiPicture(page.wd, fetchJSON).catch(() => null);
  return picture ? { why: 'wiki', list: [picture] } : none;
}
