// All signs of the map's extras: huts, stops, webcams, car parks, toilets. It gives each kind its turn in every
// frame, finds the sign that is meant, and opens its card.
import './map-signs.css';
import type { ExtraRow, OverlayManager } from '../map/ports/extras.ts';
import type { OpenedPlace } from '../map/ports/place-navigation.ts';
import type { CardFrame } from '../places/card/card-frame.ts';
import type { MapSheet } from '../places/map-sheets.ts';
import { createCarParks } from './car-parks/car-parks.ts';
import type { OwnSigns } from './extra.ts';
import { hutGraphIds } from './graph/hut-places.ts';
import { findHut } from './huts/hut-tile.ts';
import { createHuts, type HutsOptions, type PlaceWeather } from './huts/huts.ts';
import type { RoadsLayer } from './roads/roads-layer.ts';
import { nearestSign, type SignAt } from './signs/nearest-sign.ts';
import { signFrame } from './signs/sign-frame.ts';
import type { SignHost, SignKind } from './signs/sign-layer.ts';
import type { StopCardHost } from './stops/stop-card.ts';
import { createStops } from './stops/stops.ts';
import { createWebcams, type WebcamsHost } from './webcams/webcams.ts';

export interface MapSignsApi extends SignHost, Pick<WebcamsHost, 'matchView' | 'isOffline'> {
  readonly card: CardFrame;
  /** By the extra that switches them; several may share one. */
  sheetOf(id: ExtraRow): MapSheet;
  readonly weather: PlaceWeather;
  readonly hutTours: HutsOptions['hutTours'];
  /** The card of a place has opened, which the address names from now on. */
  placeOpened(place: OpenedPlace): void;
  /** Made here with the others. */
  readonly ownSigns: ReadonlyMap<ExtraRow, Pick<OwnSigns, 'createSigns'>>;
  /** Car parks come with the roads. */
  readonly roadFiles: RoadsLayer['files'];
  /** Some stations of lifts are stops as well. */
  readonly liftNews: StopCardHost['liftNews'];
}

export interface MapSigns
  extends Pick<
    OverlayManager,
    | 'webcams'
    | 'openWebcam'
    | 'signAt'
    | 'hoverHut'
    | 'hoverHit'
    | 'clearHover'
    | 'hutsAround'
    | 'stopsAround'
    | 'namedHut'
    | 'networkHut'
    | 'selectHut'
    | 'update'
    | 'relocate'
  > {
  /** Extras without signs are passed over. */
  setOn(id: ExtraRow, on: boolean): void;
}

/** CSS pixels around the middle of a sign. */
const TOUCH_REACH = 28;
const MOUSE_REACH = 16;

export function createMapSigns(api: MapSignsApi): MapSigns {
  const { card: frame, weather, sheetOf } = api;
  const huts = createHuts({
    host: api,
    sheet: sheetOf('huts'),
    weather,
    hutTours: api.hutTours,
    opened: api.placeOpened,
  });
  const carParks = createCarParks(api, sheetOf('roads'), api.roadFiles);
  const stops = createStops(api, sheetOf('transit'), api.liftNews);
  const webcams = createWebcams(api, sheetOf('webcams'));
  /** With the extra that switches each. The first has the first choice of room. */
  const kinds: readonly (readonly [extra: ExtraRow, kind: SignKind])[] = [
    ['huts', huts],
    ['transit', stops],
    ['webcams', webcams],
    ...[...api.ownSigns].map(
      ([id, { createSigns }]) => [id, createSigns(api, sheetOf(id))] as const,
    ),
    ['roads', carParks],
  ];
  const all = kinds.map(([, kind]) => kind);
  let open: SignAt | null = null;
  let hovered: SignAt | null = null;

  function hover(next: SignAt | null): void {
    if (hovered?.kind !== next?.kind) hovered?.kind.layer.setHover(null);
    next?.kind.layer.setHover(next.sign._k);
    hovered = next;
  }

  /** `isFlownTo`: it has its place on the screen only once the map has arrived. */
  function openCard(at: SignAt, isFlownTo = false): void {
    const { kind, sign } = at;
    if (open?.sign === sign) return;
    const { opened, ended, ...content } = kind.card(sign);
    const height = api.ts()?.finestHeightAt(sign.x, sign.z) ?? Number.NaN;
    frame.open({
      ...content,
      ...(!isFlownTo && {
        at: [sign.lon, sign.lat, Number.isFinite(height) ? height : undefined],
      }),
      ended() {
        open = null;
        kind.layer.select(null);
        ended?.();
      },
    });
    open = at;
    opened?.(); // ends the glow of the place before, which may be a hut as well
    kind.layer.select(sign._k);
  }

  return {
    setOn(id, on) {
      for (const [extra, kind] of kinds) {
        if (extra !== id) continue;
        kind.layer.setOn(on);
        if (!on && open?.kind === kind) frame.close();
      }
    },

    signAt(x, y, touch) {
      const at = nearestSign(all, x, y, touch ? TOUCH_REACH : MOUSE_REACH);
      return at && { at: [at.sign.lon, at.sign.lat], open: () => openCard(at) };
    },

    hoverHut(x, y) {
      const at = nearestSign(all, x, y, MOUSE_REACH);
      hover(at);
      return at?.kind.words(at.sign) ?? null;
    },

    hoverHit: (x, y) => nearestSign(all, x, y, MOUSE_REACH) !== null,
    clearHover: () => hover(null),
    hutsAround: huts.around,
    stopsAround: stops.around,
    selectHut: huts.layer.select,

    async namedHut(place) {
      const sign = findHut(await huts.around([[place.lon, place.lat]]), place);
      if (!sign) return null;
      return { key: sign._k, open: (isFlownTo) => openCard({ kind: huts, sign }, isFlownTo) };
    },

    async networkHut(id, at) {
      const sign = (await huts.around([at])).find((hut) => hutGraphIds(hut).includes(id));
      return sign ? { facts: huts.facts(sign), open: () => openCard({ kind: huts, sign }) } : null;
    },

    webcams: webcams.list,
    openWebcam(slug) {
      const sign = webcams.find(slug);
      if (sign) openCard({ kind: webcams, sign });
    },

    update(w, h) {
      const drawn = signFrame(api, w, h);
      for (const { layer } of all) layer.update(drawn);
      const { labels } = api;
      labels.signs = drawn?.room.firm ?? [];
      // The next frame's names would make way, but a map at rest draws none.
      if (drawn?.room.isCrowded) labels.poke?.();
    },

    relocate() {
      if (open) frame.close();
      for (const { layer } of all) layer.relocate();
    },
  };
}
