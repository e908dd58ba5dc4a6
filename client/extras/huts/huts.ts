// The mountain huts, bivouacs and shelters of the range.

import { innsbruckToday } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { readServices } from '../../core/services.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { measuredHeightAt } from '../../ground/readouts/measured-height.ts';
import type { OpenedPlace } from '../../map/ports/place-navigation.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import { linkedRows, signCard } from '../cards/sign-card.ts';
import type { Note } from '../extra.ts';
import type { MappedHut } from '../graph/hut-places.ts';
import { createSignLayer } from '../signs/create-sign-layer.ts';
import type { SignHost, SignKind } from '../signs/sign-layer.ts';
import { createSignTiles } from '../signs/sign-tiles.ts';
import { hutCard, hutFacts, kindWords } from './hut-card.ts';
import { CLASSES, hutFace } from './hut-class.ts';
import { createHutNames } from './hut-names.ts';
import { decodeHuts, type Hut, hutReach } from './hut-tile.ts';

export interface HutsOptions {
  readonly host: SignHost;
  readonly sheet: MapSheet;
  readonly weather: PlaceWeather;
  /** Shows the tours to a hut and from it; null for a hut without any. */
  hutTours(hut: MappedHut): Promise<(() => void) | null>;
  /** The card of a hut with a name has opened. */
  opened(hut: OpenedPlace): void;
}

export const HUTS_NOTE: Note = {
  samples: [
    ['staffed', CLASSES.s.face],
    ['self-catering', CLASSES.c.face],
    ['bivouac', CLASSES.b.face],
    ['winter room', hutFace('s', true)],
  ],
  short: 'Check with the hut before you go.',
  more: ['From OpenStreetMap and lists of shelters.'],
};

/** Fills a card's box with the weather of a place. */
export interface PlaceWeather {
  show(
    box: HTMLElement,
    place: { readonly lon: number; readonly lat: number; readonly ele?: number },
  ): void;
  close(): void;
}

export interface Huts extends SignKind<Hut> {
  /** Those close to any of the points, whether they are drawn or not. */
  around(points: readonly LonLat[]): Promise<readonly Hut[]>;
  facts(hut: Hut): readonly HTMLElement[];
}

export function createHuts({ host, sheet, weather, hutTours, opened }: HutsOptions): Huts {
  const source = createSignTiles<Hut>({
    host,
    kind: 'huts',
    label: 'huts',
    extra: 'huts',
    missing: t('huts are unavailable right now'),
    // `d` times 1.7, held between 14 and 48 km: 5,000 gives the floor of 14,000, 20,000 gives
    // 34,000, and from about 28,200 on it stays at 48,000.
    reach: (d) => Math.min(48_000, Math.max(14_000, 1.7 * d)),
    decode: decodeHuts,
  });
  const layer = createSignLayer<Hut>({
    host,
    sheet,
    source,
    extra: createHutNames(host.poke),
    areaPx2: 160_000,
    reachOf: hutReach,
    // Read from the class of the hut, so one entry in `CLASSES` settles its size and how far its
    // name reaches.
    firmWithin: ({ k }) => CLASSES[k].nameReachM,
    radiusOf: ({ k }) => CLASSES[k].r,
    faceOf: ({ k, w }) => hutFace(k, w === 1),
  });

  return {
    layer,
    around: source.around,
    // The date is asked for at each call, so a page left open overnight shows facts for the new
    // day.
    facts: (hut) => linkedRows(hutFacts(hut, innsbruckToday())),

    words(hut) {
      // A hut whose placed sign has a caption adds no words, as its name would stand there twice.
      // The match is by identity: a copy of the hut with equal values would not be found.
      if (layer.placed.find(({ s }) => s === hut)?.caption) return [];
      const label = kindWords(hut);
      // With a name, the kind follows it; without one, the kind itself becomes the bold part below
      // and is not repeated here. A missing height, or one of 0, drops out in the filter.
      const about = [hut.n && label, hut.e && fmtH(hut.e)].filter(Boolean);
      return [h('b', '', hut.n ?? label), ...about.map((words) => ` · ${words}`)];
    },

    card(hut) {
      // Measured once for each card; the weather gets it below when the hut has no height of its
      // own.
      const groundM = measuredHeightAt(host.ts(), hut.x, hut.z);
      const box = h('div', 'ovc-weather');
      const tours = h('button', 'btn', t('Tours here'));
      // Stays hidden until `offerTours` has found some, so that a hut without tours never shows a
      // button that does nothing.
      tours.hidden = true;
      async function offerTours(): Promise<void> {
        const open = await hutTours(hut);
        if (!open) return;
        tours.addEventListener('click', open);
        tours.hidden = false;
      }
      return {
        ...signCard(hutCard(hut, groundM, readServices(), innsbruckToday()), [tours, box]),
        // The weather and the tours are asked for only when the card opens, not when it is made.
        // The box and the button are already part of the card, so late answers appear in place.
        opened() {
          const { n: name, lon, lat } = hut;
          weather.show(box, { lon, lat, ele: hut.e ?? groundM });
          if (name) opened({ name, kind: 'hut', lon, lat });
          // Not awaited: the card is usable meanwhile, and a failure is only logged and leaves the
          // button hidden.
          offerTours().catch((error) => console.warn('the tours of a hut', error));
        },
        ended: weather.close,
      };
    },
  };
}
