// The tours that people have shared, above the ranked ones. Filters ask for what nobody knows of them: only a text
// narrows them. The place where the reader looks puts the nearest first, and leaves out another range's.
import { h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { normalizeSearchText } from '../../core/search-text.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { spellingsOf } from '../../places/search/variants.ts';
import { km } from '../core/order.ts';
import { nearestFirst, type SharedTour } from '../core/shared-tours.ts';
import { awayText, toursText } from '../core/texts.ts';
import { fewFirst } from './few-first.ts';
import { groupBox } from './group-box.ts';

export interface SharedListView {
  /** What was searched for. */
  readonly text: string;
  /** The middle of where the reader looks for tours. */
  readonly around: LonLat | null;
  readonly me: LonLat | null;
}

export interface SharedList {
  render(view: SharedListView): void;
  setTours(tours: readonly SharedTour[]): void;
}

export function createSharedList(
  host: HTMLElement,
  parts: { open(slug: string): void; resized(): void },
): SharedList {
  let tours: readonly SharedTour[] = [];
  /** Null before anybody knows which are the nearest. */
  let view: SharedListView | null = null;

  function rowOf({ name, slug, at }: SharedTour, me: LonLat | null): HTMLElement {
    const away = me && at && awayText(km(...me, ...at));
    const about = [t('Published tour'), away].filter(Boolean).join(' · ');
    const button = h('button', 'lrow', h('span', '', name, h('small', '', about)));
    button.addEventListener('click', () => parts.open(slug));
    return button;
  }

  function draw(): void {
    if (!view) return;
    const { text, around, me } = view;
    const spellings = spellingsOf(normalizeSearchText(text));
    const range = around && !text ? regionOfLon(around[0]) : null;
    const found = tours.filter(({ name, slug, at }) => {
      if (range && at && regionOfLon(at[0]) !== range) return false;
      if (!text) return true;
      const folded = normalizeSearchText(`${name} ${slug}`);
      return spellings.some((spelling) => folded.includes(spelling));
    });
    host.replaceChildren();
    if (!found.length) return;
    const count = joined(toursText(found.length), t('not filtered, no avalanche check'));
    const group = groupBox(t('Published tours'), count);
    group.append(
      ...fewFirst(nearestFirst(found, around), (tour) => rowOf(tour, me), parts.resized),
    );
    host.append(group);
  }

  return {
    /** A filter that moves asks many times a second, and changes nothing here. */
    render({ text, around, me }) {
      const next = { text, around, me };
      const isSame = JSON.stringify(next) === JSON.stringify(view);
      view = next;
      if (!isSame) draw();
    },
    setTours(next) {
      tours = next;
      draw();
    },
  };
}
