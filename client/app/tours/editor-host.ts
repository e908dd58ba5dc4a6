// What the shell does for the tour editor.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { isForgetful } from '../../core/lasting-storage.ts';
import { fetchBytes } from '../../core/net/fetches.ts';
import { getJSON } from '../../core/net/netcache.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { addressOf } from '../../core/published.ts';
import type { TourDrafts } from '../../editor/document/drafts.ts';
import { createTourEditor, type OpenTourEditor } from '../../editor/editor.ts';
import { createHazardSource } from '../../editor/hazards/hazard-source.ts';
import type { RouteSun, TourEditorHost } from '../../editor/host.ts';
import type { Overlays } from '../../extras/overlays.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { fmtSnow } from '../../spot/snow-text.ts';
import { profileStrip } from '../../tour/strip/profile-strip.ts';
import { dockPx } from '../chrome/dock.ts';
import type { LateParts } from '../late-parts.ts';
import { createCoverage } from '../position/coverage.ts';
import { strokesToUndo } from '../sheets/history-steps.ts';
import { keepSteps } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';
import { handOver } from './hand-over.ts';
import { createKnownHazards } from './known-hazards.ts';
import { lookBeside } from './look-beside.ts';
import { mapLookNow } from './map-look.ts';
import { showRangeOf } from './show-range.ts';

export interface EditorParts extends Pick<LateParts, 'lines' | 'skiStatus'> {
  readonly drafts: TourDrafts;
  readonly bulletin: ShownBulletin;
  readonly extras: Pick<Overlays, 'liftsAt' | 'pistes' | 'tourGraph' | 'hazards' | 'readTourGraph'>;
  readonly sun: RouteSun;
  /** The hour that the tour's strip shows. */
  readonly time: TourEditorHost['time'];
  /** Its close button, and new numbers of the tour on show. */
  onClose(): void;
  onSummary(): void;
  readonly publishTour: TourEditorHost['publishTour'];
}

/** Above the bar that floats over the map's lower edge. */
const BAR_PX = 80;
/** Between the editor's panel and its tools. */
const ASIDE_PX = 14;
/** Places that are as small as a tour's end. Other names stand for whole areas. */
const GOALS: ReadonlySet<string> = new Set(['peak', 'pass', 'hut']);
/** For a tile of mobile coverage. */
const TILE_MS = 10_000;
const LEAST = { width: 200, height: 150 };
/** Of a phone's window, at most, below a map that is looked at. */
const SHEET_SHARE = 0.65;

export function createEditorHost(
  ctx: ShellContext,
  {
    drafts,
    lines,
    skiStatus,
    bulletin,
    extras,
    sun,
    time,
    onClose,
    onSummary,
    publishTour,
  }: EditorParts,
): OpenTourEditor {
  const { $, S, env, map, mqPhone, neighbours, runtime } = ctx;
  const { mapOv } = neighbours;

  /** What panels, bars and controls leave of the map; CSS pixels. */
  function room() {
    const { clientWidth: width, clientHeight: height } = map.canvas;
    const { isOnShow } = neighbours.tourView;
    const panel = $(isOnShow ? 'sheetMeasure' : 'sheetTour');
    const isPhone = mqPhone.matches;
    const isSheet = isPhone && panel.offsetWidth > 0.7 * width;
    const boxOf = (id: 'top' | 'layerMenu' | 'ctlNorth' | 'suggestPanel') =>
      $(id).getBoundingClientRect();

    function sides(): readonly [left: number, right: number] {
      // A phone on its side has the panel at the right, and little room for the compass.
      const edge = !isPhone || isSheet || !isOpen(panel) ? width : panel.offsetLeft;
      const right = boxOf('ctlNorth').left || edge;
      if (isPhone) return [0, right];
      if (isOpen(panel) && !isOnShow) {
        // The editor's tools float beside its panel, once that has slid in: under them, one would neither see nor paint.
        const tools = document.getElementById('teMapTools')?.offsetWidth;
        const left = dockPx('--tqL');
        const beside = left + (tools ? tools + ASIDE_PX : 0);
        return [right - beside < LEAST.width ? left : beside, right];
      }
      // Who picks one suggested tour after another keeps their list, which stands at the left of wide windows.
      const list = boxOf('suggestPanel');
      const listRight = list.left < width / 2 ? list.right : 0;
      return [Math.max(boxOf('layerMenu').right, listRight), right];
    }
    function takenBelow(): number {
      // A sheet that has been pulled up goes down again. Beside a tour on show, the button for layers stands on it.
      if (isSheet) {
        return Math.min(panel.offsetHeight, SHEET_SHARE * height) + $('ctlLayers').offsetHeight;
      }
      return (isPhone ? 0 : dockPx('--tqB')) + BAR_PX;
    }

    const [l, r] = sides();
    const t = boxOf('top').bottom;
    const b = height - takenBelow();
    return {
      l: r - l < LEAST.width ? 0 : l,
      t: b - t < LEAST.height ? 0 : t,
      r,
      b: b < LEAST.height ? height : b,
    };
  }

  /** Where to look for a place to show beside the panels, from `distM` away. */
  function lookFor([lon, lat]: LonLat, distM = map.viewDistance()) {
    if (!S.frame) return null;
    const { clientWidth: width, clientHeight: height } = map.canvas;
    const [x, z] = S.frame.toWorld(lon, lat);
    const [east, south] = lookBeside(map.camera, map.target(), room(), { width, height });
    const share = distM / map.viewDistance();
    const y = S.ts?.finestHeightAt(x, z) ?? Number.NaN;
    return { x: x + share * east, y, z: z + share * south };
  }

  const coverage = createCoverage(S);

  return createTourEditor({
    runtime,
    drafts,
    isForgetful: () => isForgetful() && !neighbours.phone.nativeOn(),
    scene: map.scene,
    camera: map.camera,
    canvas: map.canvas,
    onClose,
    onSummary,
    publishTour,
    room,
    fmtSnow,
    sun,
    dialogOpened(close) {
      ctx.overlays.opened('ownTours', close);
      keepSteps(ctx.overlays, history, strokesToUndo(ctx) + 1);
      return () => ctx.overlays.closed('ownTours');
    },
    ts: () => S.ts,
    frame: () => S.frame,
    exag: () => S.exag,
    exagUser: () => S.exagUser,
    poke: map.poke,
    toast: env.toast,
    pick: map.hitAt,
    signAt(...point) {
      const named = neighbours.places.labelPlaceAt(...point)?.place;
      if (named && GOALS.has(named.kind)) return [named.lon, named.lat];
      return mapOv.signAt(...point)?.at ?? null;
    },

    snowAt: (lon, lat) => lines.lineSource().valueAt(lon, lat),
    landcoverAt: (lon, lat) => lines.lineSource().landcoverAt(lon, lat),
    onLanded: (landed) => void lines.onLineLanded(landed),
    linePending: lines.linePending,
    since: () => S.since,
    danger: createHazardSource({
      bulletin,
      known: (landed) => createKnownHazards(ctx, extras.hazards, landed),
      coverage: ctx.roots.COVERAGE,
      nowMs: runtime.nowMs,
      readJson: getJSON,
      readBytes: (url) =>
        fetchBytes(url, '', { silent: true, signal: AbortSignal.timeout(TILE_MS) }),
    }),

    flyTo: (lon, lat, options) => map.flyTo(lon, lat, options),
    show(at, dist) {
      const look = lookFor(at, dist);
      if (!look || !S.frame) return;
      const y = Number.isFinite(look.y) ? look.y : undefined;
      map.flyTo(...S.frame.toGeo(look.x, look.z), { dist, y });
    },
    follow(at) {
      const look = lookFor(at);
      if (look) map.moveTargetTo(look.x, look.y * S.exag, look.z);
    },
    showRange(starts) {
      if (!starts.some((at) => coverage(...at)?.covered ?? true)) return false;
      showRangeOf(ctx, starts[0]);
      return true;
    },
    cursor: lines.lineCursor,

    places: () => S.places ?? [],
    huts: async (points) =>
      (await mapOv.hutsAround(points)).map(({ n = '', lon, lat, e }) => ({
        kind: 'hut',
        name: n,
        lon,
        lat,
        ele: e,
      })),
    stops: async (points) =>
      (await mapOv.stopsAround(points)).map(({ n, kind, lon, lat }) => ({
        kind,
        name: n,
        lon,
        lat,
      })),
    build: () => $('buildStamp').textContent ?? '',
    roadsUrl: (cell) =>
      `${ctx.roots.SITE}/${addressOf('overlay', 'roads', S.region?.id ?? 'alps', cell)}`,
    skiStatus: () => skiStatus,
    passOn: mapOv.skiStatus,
    pistes: extras.pistes,
    liftsAt: extras.liftsAt,
    tourGraph: extras.tourGraph,
    readTourGraph: extras.readTourGraph,
    showPistes() {
      if (mapOv.isOn('pistes')) return;
      map.focusLayer('pistes');
      mapOv.set('pistes', true);
    },

    panel: $('sheetTour'),
    strip: profileStrip(),
    time,
    viewState: (points: readonly LonLat[]) => mapLookNow(ctx, points),
    handOver: (name, text, type) => handOver({ name, text, type }, neighbours.phone, env.toast),
  });
}
