// What the shell does for the pages of tour places: their panel, the day, and the map beside them.

import { onChange as onUnits } from '../../core/language/units.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { readServices } from '../../core/services.ts';
import type { GraphTourRow } from '../../finder/places/graph-rows.ts';
import { writeLink } from '../../finder/places/page-link.ts';
import type { PlaceData } from '../../finder/places/place-data.ts';
import { createPlacePages, type PlacePages } from '../../finder/places/place-pages.ts';
import { loadWiki } from '../../places/card/wiki-load.ts';
import type { ShellContext } from '../shell-context.ts';

export interface TourPlaceParts {
  readonly data: PlaceData;
  openTour(tour: GraphTourRow, folder: string): void;
}

const PLACE_M = 8000;

export function createTourPlaceHost(
  ctx: ShellContext,
  { data, openTour }: TourPlaceParts,
): PlacePages {
  const { $, env, map, mqPhone, neighbours, news, overlays, panelRoom } = ctx;
  const sheet = $('sheetTgPlace');
  const refreshDay = () => void pages.refreshDay();
  const pages = createPlacePages({
    body: $('tgPlaceBody'),
    heading: sheet.querySelector('h2') as HTMLElement,
    data,
    openTour,
    open(link) {
      data.followDay(refreshDay);
      neighbours.openNames.open({ kind: 'page', id: writeLink(link) }, () => {
        neighbours.spot.closeReadout();
        neighbours.mapOv.closeCard();
        ctx.openSheet('sheetTgPlace');
        overlays.finder?.close({ fromHistory: true });
      });
    },
    isOpen: () => isOpen(sheet),
    date: () => env.row()?.date ?? null,
    isOffline: () => ctx.S.offline,
    ...(readServices().encyclopedia && { loadWiki }),

    shown({ at, connection }) {
      neighbours.mapOv.lightConnection(connection);
      // In flight the place is not yet where it will stand.
      if (map.fly) panelRoom.open(sheet);
      else panelRoom.open(sheet, at);
    },

    hut: (id, at) => neighbours.mapOv.networkHut(id, at),

    flyTo([lon, lat], { name, kind }) {
      // There the panel lies over most of the map.
      if (mqPhone.matches) ctx.closeSheet('sheetTgPlace');
      else panelRoom.open(sheet);
      // A hut opens its own card there.
      if (kind === 'hut') void neighbours.places.flyThere(lon, lat, { dist: PLACE_M });
      else {
        const place = { name, kind: kind === 'summit' ? 'peak' : kind, lon, lat };
        void neighbours.places.showPlace(place, { pose: { d: PLACE_M } });
      }
    },
  });

  ctx.onSheetClosed('sheetTgPlace', () => {
    pages.closed();
    panelRoom.close(sheet);
    neighbours.mapOv.lightConnection(null);
    neighbours.openNames.closed();
  });
  news.day.on('tourPlace', refreshDay);
  onUnits(refreshDay);
  return pages;
}
