// Reads the line of a GPX file, a recorded track or a planned route, whoever wrote it.
import { isOneOf } from '../../core/foreign-json.ts';
import { cutText } from './cut-text.ts';
import { GPX_EXTENSION } from './gpx.ts';
import { MODES, type Mode } from './types.ts';
import { attribute, firstInside, inside, readXml, textOf, type XmlElement } from './xml.ts';

const LONGEST_NAME = 80;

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

export interface ParsedGpx {
  /** Empty when the file names nothing. */
  name: string;
  segs: GpxSegment[];
}

const wordsOf = (element?: XmlElement): string => (element ? textOf(element).trim() : '');

/** Throws with a message for the person. */
export function parseGpx(text: string): ParsedGpx {
  const all = readXml(text);
  if (!all || !/gpx$/i.test(all[0].name)) throw new Error('that file is not a GPX file');
  const find = (name: string, outer = all[0]) => inside(all, outer, name);
  const first = (name: string, outer = all[0]) => firstInside(all, outer, name);
  // This page's own files hold the variants too, which nobody skis after the tour.
  const main = text.includes(GPX_EXTENSION) ? first('trk') : undefined;
  const lines = (lineName: string, pointName: string) =>
    outermost(find(lineName, main))
      .filter(({ at, end }) => end - at > 2) // it holds two elements at least
      .map((line) => ({
        ...segment(outermost(find(pointName, line)), (point) => first('ele', point)),
        ...(main && { leg: ownLeg((name) => wordsOf(first(name, line))) }),
      }))
      .filter(({ lon }) => lon.length > 1);

  const tracks = lines('trkseg', 'trkpt');
  const segs = tracks.length ? tracks : lines('rte', 'rtept');
  if (!segs.length) throw new Error('no tour in that file');

  const line = first('trk') ?? first('rte');
  const name = (line && first('name', line)) ?? first('name');
  return { name: cutText(wordsOf(name), LONGEST_NAME), segs };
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

/** A stop, many points at one place, adds nothing to the line. */
function segment(
  points: readonly XmlElement[],
  heightOf: (point: XmlElement) => XmlElement | undefined,
): GpxSegment {
  const line: GpxSegment = { lon: [], lat: [], ele: [] };
  for (const point of points) {
    const lon = number(attribute(point, 'lon'));
    const lat = number(attribute(point, 'lat'));
    if (!(Math.abs(lon) <= 180 && Math.abs(lat) <= 90)) continue;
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
