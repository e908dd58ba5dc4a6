// What the shell does for the map's extras, and where their rows stand.
import { legacyLink } from '../../core/address/urlstate.ts';
import { isOffline, missingPart } from '../../core/missing-part.ts';
import type { MapLinesApi } from '../../extras/map-lines.ts';
import type { MapSignsApi } from '../../extras/map-signs.ts';
import { createOverlays, type Overlays } from '../../extras/overlays.ts';
import { CAM_FLAT_D0, CAM_FLAT_D1 } from '../../geo/view-ramps.ts';
import { BG_KEY, OLD_BG_KEY } from '../../look/background-control.ts';
import { legacyWinterPick } from '../../look/background-rules.ts';
import type { Places } from '../../map/ports/places.ts';
import type { SuggestedTours } from '../../neighbours/tours.ts';
import type { CardFrame } from '../../places/card/card-frame.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import type { LateParts } from '../late-parts.ts';
import type { ShellContext } from '../shell-context.ts';
import { mapForExtras } from './map-for-extras.ts';

export interface ExtrasHostParts {
  onWinter(on: boolean): void;
  /** By the reader, and not by a clock that shows its hour. */
  onShadowsSwitched(): void;
  writeUrl(change: (address: URL) => void): void;
  /** One card tells of whatever was opened. */
  readonly card: CardFrame;
  readonly snowAlong: MapLinesApi['snowAlong'];
  readonly openDbTour: MapLinesApi['openDbTour'];
  readonly placeWeather: MapSignsApi['weather'];
  /** The names of ski areas follow the chosen pass. */
  onPass(): void;
  /** Whoever presses a switch early has the extras before what is told of lifts and passes. */
  readonly late: Promise<Pick<LateParts, 'skiPasses' | 'skiStatus'>>;
  readonly suggestedTours: SuggestedTours;
  readonly places: Pick<Places, 'setLabelGroupOff'>;
  readonly labels: MapSignsApi['labels'];
  readonly webcamSheet: MapSheet;
  readonly signSheet: MapSheet;
}

const WEBCAM_FLIGHT_MS = 1700;

function linesApi(
  ctx: ShellContext,
  { card, snowAlong, openDbTour, late }: ExtrasHostParts,
): MapLinesApi {
  const { S, map, neighbours } = ctx;
  return {
    ...mapForExtras(ctx),
    card: {
      ...card,
      open(content) {
        card.open(content);
        neighbours.placeNav.opened(null); // huts name themselves after that
      },
    },
    snowAlong,
    openDbTour,
    fade: { d0: CAM_FLAT_D0, d1: CAM_FLAT_D1 },
    tellMissing: () => ctx.env.toast(missingPart(S)),
    skiStatus: late.then(({ skiStatus }) => skiStatus),
    openConnection({ conn, region }) {
      // Whoever taps a slope beside a mapped tour, and has no signal, is to be told its danger.
      if (isOffline(S)) return false;
      void neighbours.tourPlaces.openConnectionPage(conn, { region });
      return true;
    },
    groundAt(x, y) {
      const hit = map.hitAt(x, y);
      return hit && S.frame ? [...S.frame.toGeo(hit.x, hit.z), hit.h] : undefined;
    },
  };
}

/** `init` follows once the layer controls stand. */
export function createExtras(ctx: ShellContext, parts: ExtrasHostParts): Overlays {
  const { q, neighbours, runtime } = ctx;
  const { local } = runtime;
  const noQuery = new URLSearchParams();
  const lines = linesApi(ctx, parts);
  const extras = createOverlays({
    rows: ctx.$('overlayRows'),
    lines,
    signs: {
      ...lines,
      weather: parts.placeWeather,
      // Webcams stay while others make way for what lies over the map.
      sheetOf: (id) => (id === 'webcams' ? parts.webcamSheet : parts.signSheet),
      clock: runtime,
      labels: parts.labels,
      toast: (text) => ctx.env.toast(text),
      hutTours: (hut) => neighbours.tourPlaces.hutTours(hut),
      placeOpened: (place) => neighbours.placeNav.opened(place),
      isOffline: () => isOffline(ctx.S),
      matchView(pose) {
        parts.card.leavePlace();
        void ctx.map.view.flyTo(pose, { dur: WEBCAM_FLIGHT_MS });
      },
    },
    skiPass: {
      passRow: ctx.$('passRow'),
      runtime,
      passes: {
        listPasses: async () => (await parts.late).skiPasses.listPasses(),
        loadPass: async (id) => (await parts.late).skiPasses.loadPass(id),
      },
      toast: ctx.env.toast,
    },
    onPass: parts.onPass,
    local,
    query: q,
    isLegacyLink: legacyLink,
    linkedWinter: legacyWinterPick({ query: q, stored: null, storedOld: null }),
    keptWinter: legacyWinterPick({
      query: noQuery,
      stored: local.read(BG_KEY),
      storedOld: local.read(OLD_BG_KEY),
    }),
    writeUrl: parts.writeUrl,
    onWinter: parts.onWinter,
    onSuggest: parts.suggestedTours.setOn,
    onShadows: (on) => ctx.map.castShadows.setOn(on),
    onStations: (on) => neighbours.stations.setShowStations(on),
    setLabelGroupOff: parts.places.setLabelGroupOff,
    onChange(id, _on, keep) {
      if (id === 'shadows' && keep) parts.onShadowsSwitched();
      ctx.paintLayerSummaries();
    },
    onUserOn: (id) => ctx.map.focusLayer(id),
    poke: () => ctx.map.poke(),
  });
  ctx.map.setFlyHook(extras.flyingTo);
  return extras;
}
