// A tour from a file: as it was saved, or from a track that somebody recorded, cut by the ground under it.

import { METRES_PER_DEGREE } from '../../geo/frame.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg, splitLeg } from '../../route/document/edit.ts';
import { drawUuid, newRoute } from '../../route/document/new-route.ts';
import { addNote, carryNotes } from '../../route/document/notes.ts';
import type { GpxPlace } from '../../route/document/parse-gpx.ts';
import { legs, nodeById, nodes } from '../../route/document/read.ts';
import { parse } from '../../route/document/text.ts';
import { setTitle } from '../../route/document/title.ts';
import type { Mode, TourDocument } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import type { DenseLine } from '../../route/line/densify.ts';
import { lineOf, metresApart, project } from '../../route/line/polyline.ts';
import { type MeasuredLine, trackLegs } from '../../route/stats/auto-legs.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import { fileText } from '../../tour/gpx/file-text.ts';
import { readGpx } from '../../tour/gpx/read-gpx.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { nearby } from '../../tour/name/near-places.ts';
import { soundTour } from '../document/sound-tour.ts';
import { isHollow, isTooMuch, isTooWide } from '../document/tour-size.ts';
import type { TourEditorHost } from '../host.ts';
import { isPlace } from '../panel/places.ts';

export interface TourFileParts {
  readonly host: Pick<TourEditorHost, 'huts' | 'stops' | 'places'>;
  readonly terrain: Pick<RouteTerrainStore, 'ensure' | 'heightAt'>;
}

/** Ends this near to each other are one place; metres, as all below. */
const JOINED_M = 20;
const HUT_M = 150;
const STOP_M = 150;
const PEAK_M = 120;
const AT_END_M = 25;
/** Files round their degrees. */
const SAME_M = 1;
/** Around a place that a GPX file has a note of: notes are drawings. */
const NOTE_M = 20;
const NOTE_CORNERS = 8;

/** Cuts recorded tours anew whose ground could not all be read: far coarser heights may have stood in for it. */
const lacking = new WeakMap<TourDocument, () => void>();

/** Rejects with a message for the person, in English. */
export async function readTourFile(
  file: Pick<File, 'name' | 'text'>,
  parts: TourFileParts,
): Promise<TourDocument> {
  const { name } = file;
  const isNamedGpx = /\.gpx$/i.test(name);
  let gpx: Blob;
  // The worker takes over a recording as it is: even its text alone would hold the page up.
  if (isNamedGpx && file instanceof Blob) gpx = file;
  else {
    const text = await fileText(file);
    if (!isNamedGpx && !/^\s*<(\?xml|gpx)/i.test(text)) {
      const doc = readDocument(text);
      // What a friend has made of one's own tour must not take its place in the saves or under its link.
      doc.velmora.id = drawUuid();
      return doc;
    }
    gpx = file instanceof Blob ? file : new Blob([text]);
  }
  const read = await readGpx({ file: gpx, reading: 'legs' });
  // Reading the ground under its lines comes before there is a tour to judge.
  if (isTooWide(read.lines.map(lineOf))) throw new Error('could not read that file');
  const title = read.name || name.replace(/\.gpx$/i, '');
  const doc = read.own ? newRoute() : await tourOfLines(title, read.lines, parts);
  for (const { coords, ...leg } of read.own ?? []) append(doc, coords, leg);
  if (read.own) namePlaces(doc, read.places);
  for (const { at, text } of read.notes) addNote(doc, { coords: ringAround(at), area: true, text });
  setTitle(doc, title, false);
  const [fault] = validate(doc);
  if (fault || isTooMuch(doc)) throw new Error('could not read that file', { cause: fault });
  return doc;
}

function ringAround([lon, lat]: LonLat): LonLat[] {
  const north = NOTE_M / METRES_PER_DEGREE;
  const east = north / Math.max(0.01, Math.cos((lat * Math.PI) / 180));
  return Array.from({ length: NOTE_CORNERS }, (_, i): LonLat => {
    const angle = (2 * Math.PI * i) / NOTE_CORNERS;
    return [lon + east * Math.cos(angle), lat + north * Math.sin(angle)];
  });
}

/** Of a way that somebody recorded or drew: its legs are told by the ground, which has to be there by now. */
export async function tourOfLines(
  title: string,
  lines: readonly DenseLine[],
  parts: TourFileParts,
): Promise<TourDocument> {
  const doc = newRoute();
  setTitle(doc, title, false);
  await appendTrack(doc, lines, parts);
  return doc;
}

/** What exactly is wrong with it helps only whoever wrote the program that made it. */
export function readDocument(text: string): TourDocument {
  try {
    const doc = isHollow(text) ? null : soundTour(parse(text));
    if (!doc || isTooMuch(doc)) throw new Error('more than any tour has');
    return doc;
  } catch (cause) {
    throw new Error('could not read that file', { cause });
  }
}

/**
 * Somebody has shared it here. Who has mapped a tour is for the map alone to tell: a phone that keeps the tour would
 * believe this one.
 */
export function readSharedTour(text: string): TourDocument {
  const doc = readDocument(text);
  delete doc.velmora.mapped;
  return doc;
}

function endOf(doc: TourDocument): { readonly node: string; readonly at: LonLat } | null {
  const last = legs(doc, 'main').at(-1);
  const at = last?.geometry.coordinates.at(-1);
  return last && at ? { node: last.properties.to, at } : null;
}

function append(
  doc: TourDocument,
  coords: readonly LonLat[],
  { mode, ref }: { readonly mode: Mode; readonly ref?: string },
): void {
  const end = endOf(doc);
  const isJoined = end !== null && metresApart(end.at, coords[0]) < JOINED_M;
  const kind = mode === 'lift' ? ('lift' as const) : ('run' as const);
  addLeg(doc, {
    coords: isJoined ? [end.at, ...coords.slice(1)] : coords,
    mode,
    from: isJoined ? end.node : undefined,
    brk: end !== null && !isJoined,
    ...(ref && { ref: { src: 'gpx' as const, kind, name: ref } }),
  });
}

async function appendTrack(
  doc: TourDocument,
  lines: readonly DenseLine[],
  { host, terrain }: TourFileParts,
): Promise<void> {
  const all = lines.flatMap(lineOf);
  const [huts, stops] = await Promise.all([
    host.huts(all),
    host.stops([all[0], all[all.length - 1]]),
  ]);
  const measure = (line: DenseLine): MeasuredLine => ({
    ...line,
    h: line.lon.map((lon, i) => terrain.heightAt(lon, line.lat[i])),
  });
  function cut(measured: readonly MeasuredLine[]): void {
    doc.features = carryNotes(doc, []);
    for (const { coords, mode } of trackLegs(measured)) append(doc, coords, { mode });
    for (const hut of huts) if (hut.name) nameHut(doc, hut);
    nameEnds(doc, stops, host.places());
  }
  const measured: MeasuredLine[] = [];
  let isWhole = true;
  for (const line of lines) {
    isWhole = (await terrain.ensure(lineOf(line))) && isWhole;
    measured.push(measure(line));
  }
  cut(measured);
  if (!isWhole) lacking.set(doc, () => cut(lines.map(measure)));
}

/** By the ground that has come since, where that lacked some. Whatever a hand has done to its legs is lost. */
export const cutAnew = (doc: TourDocument): void => lacking.get(doc)?.();

/** By the file itself: nothing else would tell which stop or hut its maker meant. */
function namePlaces(doc: TourDocument, places: readonly GpxPlace[]): void {
  for (const { at, kind, name } of places) {
    if (!isPlace(kind)) continue;
    for (const { geometry, properties } of nodes(doc)) {
      if (metresApart(at, geometry.coordinates) > SAME_M) continue;
      Object.assign(properties, { kind, ...(name !== kind && { name }) });
    }
  }
}

function nameHut(doc: TourDocument, hut: NamedPlace): void {
  const [near] = legs(doc, 'main')
    .flatMap((leg) => {
      const place = project(leg.geometry.coordinates, [hut.lon, hut.lat]);
      return place && place.d <= HUT_M ? [{ leg, place }] : [];
    })
    .sort((a, b) => a.place.d - b.place.d);
  if (!near) return;
  const { leg, place } = near;
  const line = leg.geometry.coordinates;
  const { from, to } = leg.properties;
  const isAt = (end: LonLat) => metresApart(place.at, end) <= AT_END_M;
  let id: string | undefined;
  if (isAt(line[0])) id = from;
  else if (isAt(line[line.length - 1])) id = to;
  else id = splitLeg(doc, leg.id, place.i, place.at)?.node;
  const node = nodeById(doc, id);
  if (node && node.properties.kind !== 'summit') {
    Object.assign(node.properties, { kind: 'hut', name: hut.name });
  }
}

function nameEnds(
  doc: TourDocument,
  stops: readonly NamedPlace[],
  places: readonly NamedPlace[],
): void {
  const main = legs(doc, 'main');
  for (const id of [main[0]?.properties.from, main.at(-1)?.properties.to]) {
    const node = nodeById(doc, id);
    if (!node || node.properties.kind === 'hut') continue;
    const at = node.geometry.coordinates;
    const [peak] = nearby(places, at, PEAK_M, ['peak']);
    const [stop] = nearby(stops, at, STOP_M, ['bus', 'train']);
    if (peak) Object.assign(node.properties, { kind: 'summit', name: peak.name });
    else if (stop && node.properties.kind !== 'summit') {
      Object.assign(node.properties, { kind: stop.kind, name: stop.name });
    }
  }
}
