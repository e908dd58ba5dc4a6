// The tour document: one GeoJSON collection that any map program can draw, with all that makes it a
// tour under `velmora`. Members that are not listed here may come along and stay as they are.
import type { LonLat } from '../../geo/lon-lat.ts';

export const SCHEMA = 'velmora.route.v1';
export const EXT = '.tour';
export const MIME = 'application/vnd.velmora.tour+json';
/** What a field offers for a tour to be read from. */
export const TOUR_FILES = '.tour,.velmora,.gpx,.json,application/json,application/gpx+xml';

export const MODES = [
  'skin',
  'ski',
  'piste',
  'lift',
  'boot',
  'walk',
  'transit',
  'unknown',
] as const;
export type Mode = (typeof MODES)[number];

export const MODE_LABEL: Readonly<Record<Mode, string>> = {
  skin: 'Skin up',
  ski: 'Ski down',
  piste: 'Piste',
  lift: 'Lift',
  boot: 'Bootpack',
  walk: 'Walk',
  transit: 'Bus / train',
  unknown: 'Leg',
};

export const NODE_KINDS = [
  'start',
  'parking',
  'transition',
  'decision',
  'summit',
  'depot',
  'hut',
  'bus',
  'train',
  'via',
  'end',
  'lift_bottom',
  'lift_top',
  'pass',
  'fork',
] as const;
export type NodeKind = (typeof NODE_KINDS)[number];

/** Each paints one variant, and A the main line. */
export const VARIANT_BRUSHES = ['B', 'C'] as const;
export const BRUSHES = ['A', ...VARIANT_BRUSHES] as const;
export type Brush = (typeof BRUSHES)[number];

/** UTF-16 code units of a note's text. */
export const NOTE_MAX = 280;

export interface TourDocument {
  type: 'FeatureCollection';
  velmora: TourHeader;
  /** The legs of each variant stand in the order of travel. */
  features: TourFeature[];
}

/** UTC in whole seconds, such as "2027-01-20T08:30:00Z". */
export type TimeStamp = string;

/** Lifts, runs and roads of the map; some sources count, others name. */
export type MapId = string | number;

export interface TourHeader {
  schema: typeof SCHEMA;
  kind: string;
  /** Made with the tour and never changed. */
  id: string;
  /** Counts the saves, from 1. */
  rev: number;
  title: string;
  description: string;
  author: { name: string | null };
  created: TimeStamp;
  updated: TimeStamp;
  app: string;
  /** The main line first. */
  variants: TourVariant[];
  /** False once a person has typed the title: it is not made from the route again. */
  titleAuto?: boolean;
  view?: SavedMapView;
  strokes?: TourStroke[];
  waypoints?: TourWaypoint[];
  unsnapped?: UnsnappedObjective[];
  unsnappedRoads?: UnsnappedRoad[];
  rebuilt?: RouteReading;
  /**
   * Instead of `rebuilt` while the main line is behind: ids of the legs that are to be read again, besides new strokes,
   * of the waypoints that they were dragged to, and of the tour's start if that was dragged. Without either, all of it
   * is.
   */
  unread?: string[];
  graph?: { tour: string | null; build: string | null; aliases: unknown[] };
  mapped?: MappedBy;
}

/** Of a tour that was taken from the map: its sources and their licences, in a row of texts and links. */
export interface MappedBy {
  traverse: boolean;
  difficulty: string;
  credit: { text: string; href?: string }[];
}

export interface PointGeometry {
  type: 'Point';
  coordinates: LonLat;
}

export interface LineGeometry {
  type: 'LineString';
  coordinates: LonLat[];
}

export interface PolygonGeometry {
  type: 'Polygon';
  coordinates: LonLat[][];
}

export type TourFeature = TourNode | TourLeg | TourNote | ForeignFeature;

/** Of another program: kept, but no part of the tour. */
export interface ForeignFeature {
  type: 'Feature';
  id?: MapId;
  geometry: unknown;
  properties: { velmora?: undefined } | null;
}

/** Where the tour changes: its start, a summit, a hut, a fork. */
export interface TourNode {
  type: 'Feature';
  id: string;
  geometry: PointGeometry;
  properties: {
    velmora: 'node';
    kind: NodeKind;
    name?: string;
    place?: { id: string; kind: string; osm?: MapId; wd?: string; area?: string };
  };
}

/** One line in one mode of travel. */
export interface TourLeg {
  type: 'Feature';
  id: string;
  /** After a leg with `back` the next one starts at this line's first position, not at the node `to`. */
  geometry: LineGeometry;
  properties: {
    velmora: 'leg';
    variant: string;
    from: string;
    to: string;
    mode: Mode;
    /** Travelled to the end and back again. */
    back?: true;
    /** Nothing joins the leg to the one before. */
    break?: true;
    ref?: LegRef;
    /** Between which points the route was searched. */
    anchors?: LonLat[];
    router?: { profile: string; risk: number; v: 1 };
    note?: string;
    /** Of a recording: seconds since `t0`, one for each position. */
    times?: number[];
    t0?: TimeStamp | null;
    /** Read off the painted strokes; without it the leg is the person's own. */
    by?: 'paint';
    /** How many legs of the main line were the person's own when the stroke was drawn. */
    after?: number;
    /** The mode that the reading chose. */
    auto?: Mode;
    /** The second half of a leg that was cut in two. */
    cut?: true;
    conn?: { id: MapId; line?: number; dir?: 'up' | 'down' }[];
    part?: 'climb' | 'ski' | 'descent' | 'glide' | 'slog' | 'boot' | 'lift';
    evidence?: { how: string }[];
  };
}

/** The lift, run or road that a leg follows. */
export type LegRef =
  | ({ src: 'openskimap'; kind: 'lift'; type?: string } & SkiRef)
  | ({ src: 'openskimap'; kind: 'run'; difficulty?: string } & SkiRef)
  | { src: 'osm'; kind: 'road'; id: MapId; name: string; cls: string; group: string }
  | { src: 'gpx'; kind: 'lift' | 'run'; name: string };

interface SkiRef {
  id: MapId;
  name: string;
  /** The ski area's short id and its name. */
  area?: [id: string, name: string];
  /** The lift's key in the resort's live status. */
  k?: string;
}

/** A drawing on the map with a text that floats over it. */
export interface TourNote {
  type: 'Feature';
  id: string;
  geometry: LineGeometry | PolygonGeometry;
  properties: { velmora: 'note'; text: string; t: TimeStamp };
}

export interface TourVariant {
  /** "main" for the main line, which needs only its name besides. */
  id: string;
  name: string;
  /** The nodes of the main line where it leaves and rejoins; the same one twice makes a lap. */
  from?: string | null;
  to?: string | null;
  /** When to take it. */
  condition?: string;
  brush?: (typeof VARIANT_BRUSHES)[number];
  kind?: 'approach' | 'descent';
  /** The person chose `kind`. */
  kindBy?: 'hand';
  /** Where the person put the end that touches the main line. */
  split?: { at: LonLat };
  /** The person's word on whether it comes back to the main line. */
  returns?: boolean;
  /** As it was last read. Older files have none. */
  fits?: VariantFit;
  rebuilt?: { t: TimeStamp; strokes: number; ms: number; pieces: ReadPiece[]; guess?: object };
}

/**
 * The kind that each end on the main line fits, if any: another way up leaves and joins the way up, another way down
 * the way down. The variant may be of the other kind by now.
 */
export interface VariantFit {
  from: TourVariant['kind'] | null;
  to: TourVariant['kind'] | null;
}

/** Which ground a stretch of paint was read as; metres along the paint. */
export interface ReadPiece {
  kind: 'terrain' | 'lift' | 'run' | 'road';
  id?: MapId;
  name?: string;
  from: number;
  to: number;
}

export interface TourStroke {
  t: TimeStamp;
  /** Strokes of older files have none and paint the main line. */
  brush?: Brush;
  radius: number;
  path: LonLat[];
  /** How often the brush was kept from jumping over hidden ground. */
  guarded: number;
  /** The legs that came of it. */
  legs: string[];
  view?: { lon: number; lat: number; ele: number; target?: LonLat };
  /** How many legs of the main line were the person's own when it was drawn. */
  after?: number;
  /** How it was last read. */
  pistes?: boolean;
  risk?: number;
  terrain?: string;
  build?: string;
  pieces?: ReadPiece[];
  error?: string;
  /** The lift whose line it climbs on skins. */
  beside?: MapId;
}

/** A place that the route must pass, with at most one of `lift`, `road` and `span`. */
export interface TourWaypoint {
  id: string;
  /** Where the route was taken hold of, and where it was dragged. */
  at: LonLat;
  to: LonLat;
  lift?: { id: MapId; name: string };
  road?: { id: MapId; name: string };
  span?: WaypointSpan;
  offRoad?: true;
  roadId?: MapId;
}

/** The bend that a drag made; metres. */
export interface WaypointSpan {
  r: number;
  /** Along the route, before and after the waypoint. */
  back: number;
  fwd: number;
  /** The bent paint, newest last. */
  bands: LonLat[][];
}

export interface UnsnappedObjective {
  kind: string;
  name?: string;
  lon: number;
  lat: number;
}

export interface UnsnappedRoad {
  id: MapId;
  at?: LonLat;
}

/** How the main line was last read from its strokes. */
export interface RouteReading {
  t: TimeStamp;
  /** Strokes of the main line, and those among them that were read. */
  strokes: number;
  live: number;
  waypoints?: number;
  peaks?: { name: string; score: number; down: boolean; bagged: boolean; by?: 'waypoint' }[];
  after: number;
  ms: number;
  pieces: ReadPiece[];
}

/** The map's look when the tour was saved. */
export interface SavedMapView {
  v: 1;
  at?: TimeStamp;
  bg?: 'satellite' | 'topo';
  /** The provider of the aerial pictures. */
  imagery?: string;
  layer?: string;
  /** Of the terrain cover, in per cent. */
  opacity?: number;
  overlays?: Record<string, boolean>;
  labels?: Record<string, boolean>;
}
