// Pictures beside a tour, each with its credit and a link to its own page.
import './photos.css';
import { h, outsideLink } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { creditOf, type PhotoRecord, photoPage, photoUrls } from './photo.ts';
import type { PhotoSet } from './photo-set.ts';

const WHY: Readonly<Partial<Record<PhotoSet['why'], string>>> = {
  place: 'another tour through this place',
  wiki: 'the place on Wikipedia',
};

const pageLink = (photo: PhotoRecord, page: string) =>
  outsideLink(page, t(photo.src === 'wikipedia' ? 'Wikipedia' : 'photo page'));

/** Null for a record that names no picture. */
function photoFigure(photo: PhotoRecord, why: PhotoSet['why']): HTMLElement | null {
  const [address, ...others] = photoUrls(photo);
  if (!address) return null;
  const picture = h('img', 'tp-img');
  // Set before src, because setting src can start the download at once.
  picture.loading = 'lazy';
  picture.decoding = 'async';
  picture.alt = photo.title || t('photo of the tour');
  picture.src = address;

  const page = photoPage(photo);
  const reason = WHY[why];
  // Missing parts are dropped before joining, so that no separator stands at an end or doubled.
  // Credit and reason without a page give "credit · reason".
  const parts = [
    creditOf(photo),
    page && pageLink(photo, page),
    reason && h('span', 'tp-why', t(reason)),
  ].filter((part) => part !== null && part !== undefined && part !== '');
  const caption = h('figcaption', '', ...parts.flatMap((part, i) => (i ? [' · ', part] : [part])));
  const figure = h('figure', 'tp', picture, caption);
  // Each failure moves on to the next address, and the listener stays for that one's failure too.
  // The list shrinks every time, so this ends; with none left the figure is hidden together with
  // its caption.
  picture.addEventListener('error', () => {
    const next = others.shift();
    if (next) picture.src = next;
    else figure.hidden = true;
  });
  return figure;
}

/** Null without pictures. */
export function photoRow({ why, list }: PhotoSet): HTMLElement | null {
  // Records without an address vanish here, so a list that is not empty can still give no row.
  const figures = list.flatMap((photo) => photoFigure(photo, why) ?? []);
  return figures.length ? h('div', 'tv-photos', ...figures) : null;
}
