// All lines of the map's extras: pistes and lifts, tours, roads and paths. It lays them on the ground, finds the
// one that is meant, and opens its card.
import type { LonLat } from '../geo/lon-lat.ts';
import './map-lines.css';
import { afterQuiet } from '../core/after-quiet.ts';
import { h } from '../core/dom.ts';
import { scheduleIdle } from '../core/idle.ts';
import type { Clock } from '../core/runtime.ts';
import type { PlaceOnMap } from '../look/panel-room.ts';
import type { ExtraRow, OverlayManager } from '../map/ports/extras.ts';
import type { CardFrame } from '../places/card/card-frame.ts';
import type { DrawnBy } from './all.ts';
import { hazardTeller } from './cards/hazard-card.ts';
import { pisteTeller, tourTeller } from './cards/line-card.ts';
import { type OpenLineCard, openLineCard } from './cards/open-line-card.ts';
import { roadTeller } from './cards/road-card.ts';
import type { Teller } from './cards/teller.ts';
import { createCutSchedule } from './cut-schedule.ts';
import { type DbTour, dbTour } from './db-tour.ts';
import { type ConnectionRecord, type RibbonFeature, ribbonId } from './graph/graph-files.ts';
import { HazardLayer } from './graph/hazard-layer.ts';
import { type TourGraph, TourRibbonLayer } from './graph/ribbon-layer.ts';
import { RIBBON_WORDS } from './graph/ribbon-words.ts';
import { UNSORTED_TOURS } from './graph/unsorted-tours.ts';
import { type LiftStop, liftAt } from './lifts/lift-at.ts';
import { createLineGlow, indexOf } from './line-glow.ts';
import { createLineHover } from './line-hover.ts';
import type { LineFeature, TourFeature } from './lines/line-feature.ts';
import type { LineLayerApi } from './lines/line-layer-api.ts';
import type { LineOverlay } from './lines/line-overlay.ts';
import { type PisteGeometry, PisteLayer } from './lines/piste-layer.ts';
import { TourLayer } from './lines/tour-layer.ts';
import { type LineAt, nearestLine } from './nearest-line.ts';
import type { Pass } from './passes/pass.ts';
import { RoadsLayer } from './roads/roads-layer.ts';
import type { SkiStatus } from './status/live-status.ts';
import { statusCard } from './status/ski-status-text.ts';

export interface MapLinesApi extends Omit<LineLayerApi, 'cutNow'> {
  readonly clock: LineLayerApi['clock'] & Pick<Clock, 'nowMs'>;
  readonly card: CardFrame;
  /** Sun and snow temperature along a run, in its card. */
  readonly snowAlong: {
    show(host: HTMLElement, run: PisteGeometry): void;
    hide(): void;
  };
  /** Where the ground lies under a point of the window. */
  groundAt(x: number, y: number): PlaceOnMap | undefined;
  /** The day on the map, YYYY-MM-DD. */
  date(): string | null;
  /** A field report has the map for itself. */
  reporting(): boolean;
  /** Its code may come after the lines. */
  readonly skiStatus: Promise<SkiStatus>;
  /** Opens the page of a connection; `region` is the folder that its id is good in. False when it can't be read now. */
  openConnection(pick: { readonly conn: ConnectionRecord; readonly region: string }): boolean;
  /** Shows a mapped tour whole; false when that can't be now. */
  openDbTour(tour: DbTour): boolean;
}

export interface MapLines
  extends Pick<
    OverlayManager,
    | 'pick'
    | 'hoverLine'
    | 'lightConnection'
    | 'clearLine'
    | 'flyingTo'
    | 'frame'
    | 'relocate'
    | 'redrape'
    | 'cutNow'
    | 'cutting'
  > {
  /** Extras that are no lines are passed over. */
  setOn(id: ExtraRow, on: boolean): void;
  /** The ski pass that pistes and lifts are drawn by. */
  setPass(pass: Pass | null): void;
  /** Pistes whose files are there, also those that lie in two of them. */
  runs(): readonly LineFeature[];
  /** Of the files under the points and others that are there, also while the map shows none. */
  liftsAt(points: readonly LonLat[]): Promise<readonly LineFeature[]>;
  /** Lifts and runs as they are drawn now. */
  pistes(): Pick<PisteLayer, 'visible' | 'feats' | 'linesAt' | 'pick'>;
  /** The tours' network, as far as it has been read; null for nothing. */
  tourGraph(): TourGraph | null;
  /** Outlines of what the tour on show runs into. */
  readonly hazards: Pick<HazardLayer, 'showHazardsFor' | 'hideHazards'>;
  /** Reads it under the points, also while it is not shown. */
  readTourGraph(points: readonly LonLat[]): Promise<void>;
}

/** CSS pixels around a line: what skis use, and roads. */
const REACH = { touch: [26, 20], mouse: [14, 9], hover: [8, 7] } as const;

/** By then the lines have been laid on ground that has changed. */
const LAID_MS = 600;

/** What signs beside the lines ask of them. */
interface AskedBySigns {
  /** They hold more than roads. */
  readonly roadFiles: RoadsLayer['files'];
  /** Tells what the resort says of the lift that has a station there, if it does; null where none is drawn. */
  liftNews(stop: LiftStop): (() => ReturnType<typeof statusCard> | null) | null;
}

export function createMapLines({
  card: frame,
  snowAlong,
  ...api
}: MapLinesApi): MapLines & AskedBySigns {
  const layerApi: LineLayerApi = { ...api, cutNow: () => cuts.cutNow() };
  const pistes = new PisteLayer(layerApi);
  void api.skiStatus.then((status) => {
    pistes.setStatus(status);
    status.onChange(() => card?.refresh());
  });
  const tours = new TourLayer({ api: layerApi, ...UNSORTED_TOURS });
  const ribbons = new TourRibbonLayer({ api: layerApi, date: api.date });
  const traverses = new TourLayer({ api: layerApi, set: 'traverses' });
  const roads = new RoadsLayer({ api: layerApi, mode: 'roads' });
  const paths = new RoadsLayer({ api: layerApi, mode: 'paths', files: roads.files });

  const ofExtra: Readonly<Record<DrawnBy<'lines'>, readonly LineOverlay[]>> = {
    pistes: [pistes],
    tours: [tours, ribbons],
    traverses: [traverses],
    roads: [roads],
    paths: [paths],
  };
  const hazards = new HazardLayer(layerApi);
  const layers = [...Object.values(ofExtra).flat(), hazards];
  const tellers = new Map<LineOverlay, Teller>([
    [pistes, pisteTeller(pistes, api.clock.nowMs, api.date)],
    [roads, roadTeller(roads)],
    [paths, roadTeller(paths)],
    [hazards, hazardTeller(hazards)],
  ]);

  const hints = new Map<LineOverlay, Pick<Teller, 'words'>>([
    ...tellers,
    [tours, tourTeller(tours)],
    [traverses, tourTeller(traverses)],
    [ribbons, RIBBON_WORDS],
  ]);

  const cuts = createCutSchedule(layers, { ...api, whenIdle: scheduleIdle });
  const glow = createLineGlow();
  const hover = createLineHover((x, y) => find(x, y, 'hover'), glow, api.clock);
  let card: OpenLineCard | null = null;
  const refreshCard = afterQuiet(api.clock, LAID_MS, () => card?.refresh());

  function find(
    x: number,
    y: number,
    how: keyof typeof REACH,
    isPassedOver?: (line: LineAt) => boolean,
  ): LineAt | null {
    const [ski, road] = REACH[how];
    const groups = [
      { layers: [ribbons, pistes, tours, traverses, hazards], radius: ski },
      { layers: [roads, paths], radius: road },
    ];
    return nearestLine(groups, x, y, isPassedOver);
  }

  const readLines = (wanted: LineFeature['type']) =>
    [...pistes.files.tiles.values()].flat().filter(({ type }) => type === wanted);

  /** Of a run that is groomed. */
  function groomedRun({ layer, feat }: LineAt, index: number): PisteGeometry | null {
    const run = layer === pistes ? pistes.geometryOf(index) : null;
    const isGroomed = run && !['freeride', 'skiroute'].includes(run.difficulty);
    return isGroomed && (feat as LineFeature).type === 'run' ? run : null;
  }

  function openConnection({ layer, feat }: LineAt): boolean {
    const pick = layer === ribbons && ribbons.connectionOf(feat as RibbonFeature);
    return Boolean(pick && api.openConnection(pick));
  }

  function openCard(line: LineAt, at: PlaceOnMap | undefined): boolean {
    const { layer, feat } = line;
    const told = card?.line;
    const isTold = (part: number) => layer.feats[part]?.id === told?.feat.id;
    // Its card is open, and stays where the reader is in it.
    if (told?.layer === layer && layer.partsOf(line.index).some(isTold)) return true;
    const teller = tellers.get(layer);
    const run = groomedRun(line, indexOf(line));
    const figure = run && h('div', 'pt-mount');
    const opened =
      teller &&
      openLineCard(
        frame,
        line,
        {
          heading: teller.heading(feat),
          view: (facts) => teller.view(feat, facts),
          read: (index) => layer.describe(index),
        },
        {
          at,
          more: figure ? [figure] : [],
          ended() {
            if (figure) snowAlong.hide();
            card = null;
            glow.choose(null);
          },
        },
      );
    if (!opened) return false;
    card = opened;
    if (figure) snowAlong.show(figure, run);
    glow.choose(line);
    return true;
  }

  function openWhole({ layer, feat, index }: LineAt): boolean {
    if (!(layer instanceof TourLayer)) return false;
    const line = layer.tourLine(index);
    const tour = feat as TourFeature;
    return line !== null && api.openDbTour(dbTour(tour, { line, traverse: layer === traverses }));
  }

  return {
    ...cuts,
    hazards,
    roadFiles: roads.files,
    clearLine: hover.clear,
    pistes: () => pistes,
    tourGraph: () => ribbons.graph(),
    readTourGraph: (points) => ribbons.readAt(points),
    runs: () => readLines('run'),
    liftsAt: (points) => pistes.readAt(points).then(() => readLines('lift')),

    setOn(id, on) {
      for (const layer of ofExtra[id as DrawnBy<'lines'>] ?? []) {
        layer.setOn(on);
        if (!on && card?.line.layer === layer) frame.close();
      }
    },

    setPass(pass) {
      pistes.setPass(pass);
      card?.refresh();
    },

    pick(x, y, touch, { beforeLines, yieldPistes } = {}) {
      if (beforeLines?.()) return true;
      const isPassedOver = ({ layer, feat }: LineAt) =>
        Boolean(layer === pistes && yieldPistes?.(feat));
      // A mouse means what glows under it; a click beside a line is forgiven where nothing does.
      const glowing = touch ? null : find(x, y, 'hover');
      if (glowing && isPassedOver(glowing)) return false;
      const line = glowing ?? find(x, y, touch ? 'touch' : 'mouse', isPassedOver);
      return (
        line !== null &&
        (openConnection(line) || openWhole(line) || openCard(line, api.groundAt(x, y)))
      );
    },

    hoverLine(x, y) {
      const line = hover.at(x, y);
      if (!line) return null;
      const [name, ...what] = hints.get(line.layer)?.words(line.feat) ?? [''];
      const [first, ...others] = [name, ...what].filter(Boolean);
      return [h('b', '', first), others.map((words) => ` · ${words}`).join('')];
    },

    liftNews(stop) {
      const lift = liftAt(stop, pistes.feats);
      return (
        lift &&
        (() => {
          const told = pistes.statusOf(lift);
          return told && statusCard(told, api.clock.nowMs(), api.date());
        })
      );
    },

    lightConnection(id) {
      if (id !== null) glow.choose({ layer: ribbons, feat: { id: ribbonId(id) } });
      else if (!card) glow.choose(null);
    },

    flyingTo(lon, lat, dist) {
      for (const layer of layers) void layer.prefetch(lon, lat, dist);
    },

    frame(w, h, pixelRatio, exag) {
      const hide = api.reporting();
      for (const layer of layers) layer.frame(w, h, pixelRatio, exag, hide);
      // One layer's in a frame: what is sent to the graphics card holds it up.
      if (layers.some((layer) => layer.showMore())) api.poke();
      glow.follow();
    },

    relocate() {
      if (card) frame.close();
      for (const layer of layers) layer.relocate();
    },

    redrape() {
      for (const layer of layers) layer.redrape();
      if (card) refreshCard();
      cuts.cutNow();
    },
  };
}
