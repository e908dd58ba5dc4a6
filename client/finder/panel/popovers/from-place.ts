// Picks a place that tours start from, pass or lead to.
import { h } from '../../../core/dom.ts';
import { t } from '../../../core/language/i18n.ts';
import { normalizeSearchText } from '../../../core/search-text.ts';
import { findsWords } from '../../../places/search/variants.ts';
import type { FinderPlace } from '../../core/finder-filter.ts';
import { type IndexedPlace, PLACE_KINDS } from '../../core/place-index.ts';
import { toursText } from '../../core/texts.ts';
import { hint } from './fields.ts';
import type { Popover } from './popover.ts';

const MOST = 12;

export function findPlaces(places: readonly IndexedPlace[], text: string): IndexedPlace[] {
  const finds = findsWords(normalizeSearchText(text));
  return places.filter(({ folded }) => finds(folded)).slice(0, MOST);
}

const isSame = (a: FinderPlace | null, b: FinderPlace) =>
  a?.kind === b.kind && String(a.id) === String(b.id);

export const fromPlace: Popover = {
  title: 'From a place',
  fields: [],
  mount(body, context) {
    const { place, places, pickPlace } = context;
    const field = h('input');
    field.type = 'search';
    field.placeholder = t('Filter places…');
    field.ariaLabel = t('Find a place');
    field.autocomplete = 'off';
    field.spellcheck = false;
    const list = h('div', 'places');
    list.role = 'listbox';
    list.ariaLabel = t('From a place');
    let rows: HTMLElement[] = [];

    function row(found: IndexedPlace): HTMLElement {
      const { name, kind, n } = found;
      const about = `${t(PLACE_KINDS[kind])} · ${toursText(n)}`;
      const option = h('button', 'lrow', h('span', '', name, h('small', '', about)));
      option.role = 'option';
      const isPicked = isSame(place, found);
      option.classList.toggle('on', isPicked);
      option.ariaSelected = String(isPicked);
      option.addEventListener('click', () => pickPlace({ kind, id: found.id, name }));
      return option;
    }

    function draw(): void {
      const known = places();
      rows = findPlaces(known ?? [], field.value).map(row);
      const none = t(known ? 'No place of that name.' : 'Loading the tour database…');
      list.replaceChildren(...(rows.length ? rows : [h('p', 'empty', none)]));
    }

    field.addEventListener('input', draw);
    body.addEventListener('keydown', (event) => {
      const at = rows.indexOf(event.target as HTMLElement);
      const isInField = event.target === field;
      if (isInField && event.key === 'Enter') rows[0]?.click();
      else if (event.key === 'ArrowDown') rows[at + 1]?.focus();
      else if (event.key === 'ArrowUp' && !isInField) (rows[at - 1] ?? field).focus();
      else return;
      event.preventDefault();
    });
    draw();
    const starts = t(
      'Tours that start at a village or car park, or start at, pass or end at a hut, or end at a peak.',
    );
    body.append(
      h('div', 'field', h('i', 'i i-search'), field),
      list,
      hint(starts),
      ...(place ? [hint(t('Now showing tours from {name}.', { name: place.name }))] : []),
    );
    return { refreshed: draw };
  },
};
