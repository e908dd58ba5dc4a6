// Runs in the page: the sources of a mapped tour, on their way through its file.
import { mappedBy, sourceOf } from '../../client/app/tours/mapped-by.ts';
import { outsideLink } from '../../client/core/dom.ts';
import { newRoute } from '../../client/route/document/new-route.ts';
import type { TourDocument } from '../../client/route/document/types.ts';

/** What is read of them then, or null. `rev` counts the saves. */
export function reopened(href: string, rev: number): string | null {
  const credit = new DocumentFragment();
  credit.append(outsideLink(href, 'Camptocamp'), ' (A. Guide, CC BY-SA 3.0)');
  const tour = newRoute({ title: 'Ridge' });
  Object.assign(tour.velmora, {
    rev,
    mapped: mappedBy({ traverse: false, difficulty: '', credit }),
  });
  const source = sourceOf(JSON.parse(JSON.stringify(tour)) as TourDocument);
  if (!source?.credit) return null;
  const box = document.createElement('div');
  box.append(source.credit);
  return box.innerHTML;
}
