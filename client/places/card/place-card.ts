// The card of a peak, town or ski area: what it is, its weather, and a picture with a few lines from an
// encyclopedia, which may come later or not at all.
import './place-card.css';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { readServices } from '../../core/services.ts';
import type { PlaceOnMap } from '../../look/panel-room.ts';
import type { MapHandle } from '../../map/map-handle.ts';
import type { LabelEngine, PassVerdict } from '../../map/ports/labels.ts';
import type { PlaceNav } from '../../map/ports/place-navigation.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { placeKind } from '../search/result-words.ts';
import type { CardFrame } from './card-frame.ts';
import { passVerdict } from './pass-verdict.ts';

export interface PlaceCardHost {
  readonly env: { readonly labels: Pick<LabelEngine, 'items'> };
  readonly map: { readonly view: Pick<MapHandle['view'], 'heightAt'> };
  readonly neighbours: { readonly placeNav: Pick<PlaceNav, 'opened'> };
}

export interface PlaceCardParts {
  readonly frame: Pick<CardFrame, 'open'>;
  /** Fills a box with the weather of a place. */
  placeWeather(box: HTMLElement, place: PlaceRow): void;
  closePlaceWeather(): void;
}

export interface PlaceCard {
  /**
   * `status`: of a name that was tapped, what the chosen ski pass says of it. Without it the map is on its
   * way to the place.
   */
  open(place: PlaceRow, status?: PassVerdict | null): void;
}

export function createPlaceCard(host: PlaceCardHost, parts: PlaceCardParts): PlaceCard {
  const { frame } = parts;

  function nameAt(place: PlaceRow): PlaceOnMap | undefined {
    const name = host.env.labels.items.find((label) => label.shown && label.place === place);
    const height = name && host.map.view.heightAt(name.x, name.z);
    return name && [place.lon, place.lat, height ?? place.ele];
  }

  return {
    open(place, status) {
      const heading = t('Place');
      const head = header(place);
      const at = status === undefined ? undefined : nameAt(place);
      if (place.kind === 'ski') {
        frame.open({ heading, head, more: status ? [passVerdict(status)] : [], at });
      } else {
        const weather = h('div', 'ovc-weather');
        const more: Node[] = [weather];
        if (place.wd && readServices().encyclopedia) more.push(encyclopediaBox(place.wd));
        frame.open({ heading, head, more, at, ended: parts.closePlaceWeather });
        parts.placeWeather(weather, place);
      }
      host.neighbours.placeNav.opened(place);
    },
  };
}

function header({ name, kind, ele = 0 }: PlaceRow): HTMLElement {
  const metres = ele > 0 && kind !== 'ski' ? ` · ${number(Math.round(ele))} m` : '';
  const about = `${placeKind(kind)}${metres}`;
  return h('div', 'ovc-head', h('h2', '', name), h('small', '', about));
}

/** A card that has gone by the time of the answer takes its box along. */
function encyclopediaBox(wd: string): HTMLElement {
  const box = h('div', 'ovc-wiki');
  async function fill(): Promise<void> {
    box.ariaBusy = 'true';
    box.replaceChildren(h('p', 'ovc-n', t('Loading Wikipedia…')));
    try {
      const { wikiBlock } = await loadModule(() => import('./wiki-block.ts'));
      box.replaceChildren(await wikiBlock(wd, fill));
    } catch (error) {
      console.warn('wikipedia unavailable', error);
      const words = t('The Wikipedia summary could not be loaded right now.');
      box.replaceChildren(h('p', 'ovc-n', words));
    }
    box.ariaBusy = null;
  }
  void fill();
  return box;
}
