// Picks a place that tours start from, pass or lead to, or any other of the map, to see the tours around it.
import { h } from '../../../core/dom.ts';
import { t } from '../../../core/language/i18n.ts';
import { normalizeSearchText } from '../../../core/search-text.ts';
import type { PlaceRow } from '../../../map/ports/places.ts';
import { NO_TYPOS, rankScored } from '../../../places/search/rank.ts';
import { placeKind } from '../../../places/search/result-words.ts';
import { findsWords } from '../../../places/search/variants.ts';
import { filterGraph } from '../../core/filters.ts';
import type { FinderPlace } from '../../core/finder-filter.ts';
import { type IndexedPlace, PLACE_KINDS } from '../../core/place-index.ts';
import { toursText } from '../../core/texts.ts';
import { isOfMap, type Search } from '../question.ts';
import { hint } from './fields.ts';
import type { Popover } from './popover.ts';

/**
 * Searches two sources with one field: the places indexed with the tours, and those of the whole
 * map. Index places stand first, and the map adds only names that they lack. The rows are built
 * anew on typing, when the map's places arrive and when the list is refreshed; pressing one hands
 * its place to `pickPlace`. Index places bring their number of tours along, while for map places
 * the tours within the radius are counted.
 */
const MOST = 12;
const MOST_OF_MAP = 5;

/**
 * Keeps the order of `places` and cuts after twelve, so that order decides which of many matches
 * are seen.
 */
export function findPlaces(places: readonly IndexedPlace[], text: string): IndexedPlace[] {
  const finds = findsWords(normalizeSearchText(text));
  return places.filter(({ folded }) => finds(folded)).slice(0, MOST);
}

/** What resembles the text is asked for only where nothing else answers, and `listed` ones are not named twice. */
export function findOnMap(
  places: readonly PlaceRow[],
  text: string,
  listed: readonly IndexedPlace[],
): PlaceRow[] {
  // Names already listed are dropped before the cut to five, so they take no room from others.
  const names = new Set(listed.map(({ folded }) => folded));
  return rankScored(places, text, MOST, listed.length ? NO_TYPOS : 0)
    .map(({ item }) => item)
    .filter(({ name }) => !names.has(normalizeSearchText(name)))
    .slice(0, MOST_OF_MAP);
}

/**
 * Ids are compared as text, so 7 and '7' are the same. A place of the map never equals one of the
 * index.
 */
const isSame = (a: Search['place'], b: FinderPlace) =>
  a !== null && !isOfMap(a) && a.kind === b.kind && String(a.id) === String(b.id);

export const fromPlace: Popover = {
  title: 'From a place',
  fields: [],
  mount(body, context) {
    const { place, places, pickPlace, parts, state } = context;
    const { mapPlaces } = parts;
    /** Null until they have come. */
    let ofMap: readonly PlaceRow[] | null = null;
    const field = h('input');
    field.type = 'search';
    field.placeholder = t('Filter places…');
    field.ariaLabel = t('Find a place');
    field.autocomplete = 'off';
    field.spellcheck = false;
    const list = h('div', 'places');
    list.role = 'listbox';
    list.ariaLabel = t('From a place');
    // The rows as last drawn, in the order of the list; the keys find their way by it.
    let rows: HTMLElement[] = [];

    function row(
      picked: NonNullable<Search['place']>,
      about: readonly string[],
      isPicked: boolean,
    ): HTMLElement {
      const small = h('small', '', about.join(' · '));
      const option = h('button', 'lrow', h('span', '', picked.name, small));
      option.role = 'option';
      option.classList.toggle('on', isPicked);
      option.ariaSelected = String(isPicked);
      option.addEventListener('click', () => pickPlace(picked));
      return option;
    }

    function tourRow(found: IndexedPlace): HTMLElement {
      const { name, kind, id, n } = found;
      return row({ kind, id, name }, [t(PLACE_KINDS[kind]), toursText(n)], isSame(place, found));
    }

    function mapRow({ name, kind, lon, lat }: PlaceRow): HTMLElement {
      const km = state.radius;
      // Goes through the tours once for each map row at every drawing, which the limit of five
      // keeps in bounds. Before the tours have come the count is 0.
      const around = filterGraph(context.tours() ?? [], { near: { lon, lat, km } });
      const about = [placeKind(kind), toursText(around.length), t('within {r} km', { r: km })];
      const isPicked = isOfMap(place) && place.lon === lon && place.lat === lat;
      return row({ name, lon, lat }, about, isPicked);
    }

    // That no place has the name is said only once both sources have come and the map's index is
    // complete; until then the words tell what is still awaited or lacking.
    function withoutAnswer(): string {
      if (!places()) return t('Loading the tour database…');
      if (!ofMap) return t('Loading places…');
      return mapPlaces.isIndexComplete() ? t('No place of that name.') : mapPlaces.missingWords();
    }

    function draw(): void {
      const known = places();
      const found = findPlaces(known ?? [], field.value);
      // Map places wait for the index ones: without these it is not known which names would stand
      // twice, nor whether similar spellings are wanted.
      const others = known && ofMap ? findOnMap(ofMap, field.value, found) : [];
      rows = [...found.map(tourRow), ...others.map(mapRow)];
      list.replaceChildren(...(rows.length ? rows : [h('p', 'empty', withoutAnswer())]));
    }

    async function readMap(): Promise<void> {
      ofMap = await mapPlaces.loadSearchIndex({ all: true });
      // Loading may outlast the popover, and then there is nothing left to draw.
      if (context.isOpen()) draw();
    }

    field.addEventListener('input', draw);
    body.addEventListener('keydown', (event) => {
      // The field is no row and gives -1, so ArrowDown leads from it to row 0. ArrowUp on row 0
      // finds no row -1 and returns to the field; ArrowDown on the last row moves nothing.
      const at = rows.indexOf(event.target as HTMLElement);
      const isInField = event.target === field;
      // Enter in the field picks the first row. On a row it falls through to the return, which
      // leaves the button its own click.
      if (isInField && event.key === 'Enter') rows[0]?.click();
      else if (event.key === 'ArrowDown') rows[at + 1]?.focus();
      else if (event.key === 'ArrowUp' && !isInField) (rows[at - 1] ?? field).focus();
      else return;
      event.preventDefault();
    });
    // Drawn before the map is asked for, so that index places or the words about loading show at
    // once.
    draw();
    void readMap();
    const starts = t(
      'Tours that start at a village or car park, or start at, pass or end at a hut, or end at a peak.',
    );
    body.append(
      h('div', 'field', h('i', 'i i-search'), field),
      list,
      hint(starts),
      ...(place && !isOfMap(place)
        ? [hint(t('Now showing tours from {name}.', { name: place.name }))]
        : []),
    );
    return { refreshed: draw };
  },
};
