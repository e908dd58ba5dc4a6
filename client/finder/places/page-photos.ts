// The photos on a place's page: a strip for each group, and a credit under each picture.
import { h, outsideLink } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import { isSecure, photoPage, photoUrls } from '../../tour/photos/photo.ts';
import type { PageModel, PhotoSection } from './place-model.ts';
import { type PlacePhoto, photoCaption } from './place-photos.ts';

/**
 * The photo's own page comes first, then its url if that is specific enough; with neither, the
 * bare name goes in as text. A nameless photo with a page still gets a link, worded by
 * t('source').
 */
function sourceOf(photo: PlacePhoto, name: string): HTMLElement | string {
  const page = photoPage(photo) ?? (isSpecificSourceUrl(photo.url) ? photo.url : null);
  return page ? outsideLink(page, name || t('source')) : name;
}

/** Null for a photo that names no picture. */
function figure(photo: PlacePhoto): HTMLElement | null {
  // A queue of addresses: the first is shown, and the error handler below takes the rest in turn.
  // The two added fields must pass isSecure.
  const others = [...photoUrls(photo), ...[photo.thumb_url, photo.url].filter(isSecure)];
  const address = others.shift();
  if (!address) return null;
  const picture = h('img', '');
  picture.loading = 'lazy';
  picture.decoding = 'async';
  picture.alt = photo.title ?? '';
  picture.src = address;
  const { who, src, lic } = photoCaption(photo);
  // Empty parts go before the separators come in, so a missing author leaves no stray dot.
  const parts = [who, sourceOf(photo, src), t(lic)].filter(Boolean);
  const caption = parts.flatMap((part, i) => (i ? [' · ', part] : [part]));
  const shown = h('figure', 'tg-photo', picture, h('figcaption', '', ...caption));
  // Each failure uses up one address, so the attempts end; when none is left, the whole figure is
  // hidden, credit included.
  picture.addEventListener('error', () => {
    const next = others.shift();
    if (next) picture.src = next;
    else shown.hidden = true;
  });
  return shown;
}

export function photosHTML(
  { groups }: PhotoSection,
  { kind }: Pick<PageModel, 'kind'>,
): HTMLElement[] {
  const strips = groups.flatMap(({ title, photos }) => {
    // Dropping nulls here lets a group without pictures lose its heading too.
    const figures = photos.flatMap((photo) => figure(photo) ?? []);
    return figures.length ? [h('h4', '', t(title)), h('div', 'tg-photos', ...figures)] : [];
  });
  if (strips.length) return strips;
  const none = t(
    kind === 'connection'
      ? 'No photo along this stretch in the tour graph yet.'
      : 'No photo of this place in the tour graph yet.',
  );
  return [h('p', 'hint', none)];
}
