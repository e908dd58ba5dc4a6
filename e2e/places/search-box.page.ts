// The search with rows of its own.
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import type { PlaceRow } from '../../client/map/ports/places.ts';
import { createSearchBox, type SearchBox } from '../../client/places/search/search-box.ts';

const told: string[] = [];
let box: SearchBox;
let preview = '';
let isComplete = true;
let endReading = () => {};
let endTours = () => {};
let areToursMissing = false;

const place = (name: string, kind = 'peak'): PlaceRow => {
  return { name, kind, lat: 47, lon: 11, terms: name.toLowerCase() };
};
const tour = (name: string) => ({ name, lat: 47, lon: 11, terms: name.toLowerCase() });

export function build({ hasTours = false } = {}): void {
  document.body.innerHTML = `<button id="opener">Open</button>
    <section hidden><input><div id="list" style="height: 160px; overflow: auto"></div><button id="close"></button></section>`;
  const root = document.querySelector('section')!;
  const find = <Element extends HTMLElement>(selector: string) =>
    root.querySelector<Element>(selector)!;
  box = createSearchBox(
    {
      root,
      input: find<HTMLInputElement>('input'),
      list: find('#list'),
      closeBtn: find('#close'),
    },
    {
      panelFocus: createPanelFocus(),
      onPick: ({ name }) => told.push(`picked ${name}`),
      onOpen: () => told.push('opened'),
      onClose: () => told.push('closed'),
      onNeedAll: () =>
        new Promise<void>((done) => {
          endReading = done;
        }),
      ...(hasTours && {
        onNeedTours: () =>
          new Promise<void>((done) => {
            endTours = done;
          }),
        areToursMissing: () => areToursMissing,
      }),
      isComplete: () => isComplete,
      missingWords: () => 'Some places are missing',
      regionNames: { alps: 'Alps', pyrenees: 'Pyrenees' },
      onTourFinder: (text) => told.push(`finder for "${text}"`),
      tourPreview: () => preview,
    },
  );
  box.setRegion('alps');
  document.getElementById('opener')!.addEventListener('click', box.open);
}

export function addPlaces(): void {
  box.setRegionIndex('alps', [place('Hochalm'), place('Hochalm <b>Nord</b>')]);
}

/** Of all places, or of some that could not be read. */
export function endsReading(isWhole = true): void {
  isComplete = isWhole;
  endReading();
}

export function endsTours({ hasFailed = false } = {}): void {
  areToursMissing = hasFailed;
  endTours();
}

export function addNamesake(): void {
  box.setRegionIndex('alps', [{ ...place('Navis', 'village'), terms: 'navis|navijs' }]);
}

export function addSkiAreas(): void {
  box.setRegionIndex('pyrenees', [place('Hochalm Sud', 'ski')]);
}

export function addTours(): void {
  box.setTourIndex('alps', [tour('Hochalm Runde')]);
  box.setPublishedTours([tour('Hochalm bei Nacht'), tour('Serles')]);
}

export const shareTours = (count: number): void =>
  box.setPublishedTours(Array.from({ length: count }, (_, i) => tour(`Runde ${i + 1}`)));

export function learnDays(): void {
  preview = '20 cm new';
  box.paintTourPreviews();
}

export const heard = () => told.splice(0);

/** Lines of the list; the marked one begins with ">". */
export const lines = () =>
  [...document.querySelectorAll('#list :is(.sr, .sr-adv, .sr-div, .sr-msg)')].map((line) => {
    const texts = [...line.querySelectorAll('span')].map(({ textContent }) => textContent);
    const mark = line.ariaSelected === 'true' ? '> ' : '';
    return mark + (texts.length ? texts.filter(Boolean).join(', ') : line.textContent);
  });
