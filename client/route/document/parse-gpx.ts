// Reads the line of a GPX file, a recorded track or a planned route, and what is noted beside it, whoever wrote it.
import { isOneOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { cutText } from './cut-text.ts';
import { GPX_EXTENSION, NOTE } from './gpx.ts';
import { isPosition } from './position.ts';
import { MODES, type Mode } from './types.ts';
import {
  attribute,
  childOf,
  firstInside,
  inside,
  readXml,
  textOf,
  type XmlElement,
} from './xml.ts';

const LONGEST_NAME = 80;
/** Some files list all huts of a country. */
const MOST_NOTES = 200;

/** A stretch without a gap, of two points at least. */
export interface GpxSegment {
  /** Degrees. */
  lon: number[];
  lat: number[];
  /** Metres as the file has them, NaN where it has none. */
  ele: number[];
  /** In files of this page, which say how one travels. */
  leg?: OwnLeg;
}

export interface OwnLeg {
  readonly mode: Mode;
  /** The lift or run that it follows; empty for none. */
  readonly ref: string;
}

export interface GpxNote {
  readonly at: LonLat;
  readonly text: string;
}

/** A point of the tour, as its huts and summits are. */
export interface GpxPlace {
  readonly at: LonLat;
  readonly kind: string;
  /** Its kind once more, where it has no name. */
  readonly name: string;
}

export interface GpxLine {
  /** Empty when the file names nothing. */
  name: string;
  segs: GpxSegment[];
}

export interface ParsedGpx extends GpxLine {
  notes: readonly GpxNote[];
  /** In files of this page, which tell them from notes. */
  places: readonly GpxPlace[];
}

const wordsOf = (element?: XmlElement): string => (element ? textOf(element).trim() : '');

/** Throws with a message for the person. */
export function parseGpx(text: string): ParsedGpx {
  const all = readXml(text);
  if (!all || !/gpx$/i.test(all[0].name)) throw new Error('that file is not a GPX file');
  const find = (name: string, outer = all[0]) => inside(all, outer, name);
  const first = (name: string, outer = all[0]) => firstInside(all, outer, name);
  /** Desktop programs write the way to the next point of a route inside the point that it leaves. */
  const wayFrom = (point: XmlElement) => outermost(find('rpt', point));
  // This page's own files hold the variants too, which nobody skis after the tour.
  const main = text.includes(GPX_EXTENSION) ? first('trk') : undefined;
  const lines = (lineName: string, pointName: string) =>
    outermost(find(lineName, main))
      .filter(({ at, end }) => end - at > 2) // it holds two elements at least
      .map((line) => ({
        ...segment(
          outermost(find(pointName, line)).flatMap((point) => [point, ...wayFrom(point)]),
          (point) => first('ele', point),
        ),
        ...(main && { leg: ownLeg((name) => wordsOf(first(name, line))) }),
      }))
      .filter(({ lon }) => lon.length > 1);

  const tracks = lines('trkseg', 'trkpt');
  const segs = tracks.length ? tracks : lines('rte', 'rtept');
  if (!segs.length) throw new Error('no tour in that file');

  // Authors, places and the points of a route have names too.
  const named = [first('trk') ?? first('rte'), first('metadata'), all[0]];
  const name = named.map((of) => of && childOf(all, of, 'name')).find(Boolean);
  const notes: GpxNote[] = [];
  const places: GpxPlace[] = [];
  for (const place of find('wpt')) {
    const wordOf = (tag: string) => wordsOf(first(tag, place));
    const [name, kind, at] = [wordOf('name'), wordOf('type'), placeOf(place)];
    if (!name || !at) continue;
    if (main && kind !== NOTE) places.push({ at, kind, name });
    else notes.push({ at, text: [...new Set([name, wordOf('desc')])].join('\n').trim() });
  }
  return {
    name: cutText(wordsOf(name), LONGEST_NAME),
    segs,
    notes: notes.slice(0, MOST_NOTES),
    places: places.slice(0, MOST_NOTES),
  };
}

function ownLeg(wordOf: (name: string) => string): OwnLeg | undefined {
  const mode = wordOf('mode');
  return isOneOf(MODES, mode) ? { mode, ref: wordOf('ref') } : undefined;
}

/** Without those inside another: a file of thousands in each other would take minutes. */
function outermost(found: readonly XmlElement[]): XmlElement[] {
  let end = 0;
  return found.filter((element) => {
    if (element.at < end) return false;
    end = element.end;
    return true;
  });
}

/** Some receivers write 0, 0 until they know where they are. */
function placeOf(point: XmlElement): LonLat | null {
  const at = [number(attribute(point, 'lon')), number(attribute(point, 'lat'))];
  return isPosition(at) && at.some((deg) => deg !== 0) ? at : null;
}

/** A stop, many points at one place, adds nothing to the line. */
function segment(
  points: readonly XmlElement[],
  heightOf: (point: XmlElement) => XmlElement | undefined,
): GpxSegment {
  const line: GpxSegment = { lon: [], lat: [], ele: [] };
  for (const point of points) {
    const at = placeOf(point);
    if (!at) continue;
    const [lon, lat] = at;
    if (lon === line.lon.at(-1) && lat === line.lat.at(-1)) continue;
    line.lon.push(lon);
    line.lat.push(lat);
    line.ele.push(number(wordsOf(heightOf(point))));
  }
  return line;
}

/** What follows the number, a unit say, does not count. */
function number(text = ''): number {
  const value = Number.parseFloat(text);
  return Number.isFinite(value) ? value : Number.NaN;
}
