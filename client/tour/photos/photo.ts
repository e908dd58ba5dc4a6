// Pictures of tours as their sources tell of them: where each lies, who made it, and its own page.
import { type PhotoSites, readServices } from '../../core/services.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';

/** Outside data: any member may be missing. */
export interface PhotoRecord {
  readonly src?: string;
  readonly kind?: string;
  /** Ready addresses in two sizes. */
  readonly embed_small?: string;
  readonly embed_large?: string;
  readonly url?: string;
  /** A picture's name, of which there are several sizes. */
  readonly name?: string;
  /** A file as it stands. */
  readonly file?: string;
  readonly id?: string | number;
  readonly imageId?: string | number | null;
  readonly tourId?: string | number;
  readonly page?: string;
  readonly page_url?: string;
  readonly title?: string;
  readonly author?: string;
  readonly licence?: string;
  readonly source?: string;
}

/** A row of pictures, and one alone; each source has its own word for it. */
const SIZE = {
  strip: { camptocamp: 'MI', alpenvereinaktiv: '600x300r' },
  viewer: { camptocamp: 'BI', alpenvereinaktiv: '1200x600r' },
} as const;
export type PhotoSize = keyof typeof SIZE;

const SOURCES: Readonly<Record<string, { readonly name: string; readonly licence?: string }>> = {
  camptocamp: { name: 'Camptocamp', licence: 'CC BY-SA 3.0' },
  alpenvereinaktiv: { name: '© Alpenverein / alpenvereinaktiv' },
  wikipedia: { name: 'Wikipedia' },
};

export const isSecure = (url: unknown): url is string =>
  typeof url === 'string' && url.startsWith('https://');

/** Where it lies, then where else should that fail; none for a record that names no picture. */
export function photoUrls(
  photo: PhotoRecord,
  size: PhotoSize = 'strip',
  sites: PhotoSites = readServices().photos ?? {},
): string[] {
  const { src, name, file, id, url, embed_small: small, embed_large: large } = photo;
  const own = size === 'viewer' ? large || small : small;
  if (isSecure(own)) return [own];
  const { camptocamp, alpenvereinaktiv } = sites;
  if (src === 'camptocamp' && file && camptocamp) {
    return [`${camptocamp.pictures}/${encodeURIComponent(file)}`];
  }
  if (src === 'camptocamp' && name && camptocamp) {
    const [, stem, extension = '.jpg'] = /^(.*?)(\.[^.]*)?$/.exec(name)!;
    return [
      `${camptocamp.pictures}/${encodeURIComponent(stem! + SIZE[size].camptocamp + extension)}`,
    ];
  }
  if (src === 'alpenvereinaktiv' && /^\d+$/.test(String(id)) && alpenvereinaktiv) {
    const file = `img2/${id}/${SIZE[size].alpenvereinaktiv}/variant.jpg`;
    return alpenvereinaktiv.pictures.map((host) => `${host}/${file}`);
  }
  return src === 'wikipedia' && isSecure(url) ? [url] : [];
}

export function creditOf({ src = '', author, source, licence }: PhotoRecord): string {
  const known = Object.hasOwn(SOURCES, src) ? SOURCES[src] : undefined;
  return [author, source || known?.name, licence || known?.licence].filter(Boolean).join(' · ');
}

/** Null without one of its own. */
export function photoPage(
  { src, page, page_url: pageUrl, imageId, tourId }: PhotoRecord,
  { camptocamp, alpenvereinaktiv }: PhotoSites = readServices().photos ?? {},
): string | null {
  const named = [page, pageUrl].find(isSpecificSourceUrl);
  if (named) return named;
  if (src === 'camptocamp' && imageId && camptocamp) return `${camptocamp.site}/images/${imageId}`;
  if (src === 'alpenvereinaktiv' && tourId && alpenvereinaktiv) {
    return `${alpenvereinaktiv.site}/de/tour/${tourId}/`;
  }
  return null;
}
