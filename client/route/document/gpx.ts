// A tour as GPX for other programs, and a recording as a tour.
import { asText } from '../../core/foreign-json.ts';
import { SITE_HOST } from '../../core/site.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from './edit.ts';
import { newRoute, timeStamp } from './new-route.ts';
import { noteAnchor, notes } from './notes.ts';
import type { GpxLine } from './parse-gpx.ts';
import { rounded } from './position.ts';
import { legs, nodes } from './read.ts';
import { MODE_LABEL, type TourDocument, type TourLeg, type TourVariant } from './types.ts';
import { escXml } from './xml.ts';

/** Of the elements that keep a leg's mode and lift. */
export const GPX_EXTENSION = `https://${SITE_HOST}/ns/route/1`;

/** The type of a place that is a note. */
export const NOTE = 'note';

/** Degrees between the end of a segment and the start of the next that still make one line. */
const JOINED = 0.00002;

/** Metres; anything but a number where the ground is not known. */
export type HeightAt = (lon: number, lat: number) => number | null | undefined;

export function toGpx(document: TourDocument, heightAt?: HeightAt): string {
  const { velmora: header } = document;
  const point = (tag: string, [lon, lat]: LonLat, inner = '') => {
    const height = heightAt?.(lon, lat);
    const ele = Number.isFinite(height) ? element('ele', height!.toFixed(1)) : '';
    return `<${tag} lat="${decimal(lat)}" lon="${decimal(lon)}">${ele}${inner}</${tag}>`;
  };
  const place = (at: LonLat, name: unknown, type: unknown) =>
    point('wpt', at, element('name', name) + element('type', type));

  const forks = new Set(header.variants.map(({ from }) => from));
  const places = nodes(document)
    .filter(({ id, properties: { name, kind } }) => {
      const isJoin = kind === 'decision' && !forks.has(id);
      return name || (kind !== 'via' && !isJoin);
    })
    .map(({ geometry, properties: { name, kind } }) =>
      place(geometry.coordinates, name || kind, kind),
    );
  const warnings = notes(document).flatMap((note) => {
    const text = asText(note.properties.text).trim();
    return text ? [place(noteAnchor(note)!, text, NOTE)] : [];
  });
  const segment = ({ geometry: { coordinates }, properties: { back, mode, ref } }: TourLeg) => {
    const way = back ? [...coordinates, ...coordinates.slice(0, -1).reverse()] : coordinates;
    const points = way.map((at) => point('trkpt', at)).join('');
    const extensions = element('velmora:mode', mode) + optional('velmora:ref', ref?.name);
    return `<trkseg>${points}<extensions>${extensions}</extensions></trkseg>`;
  };
  const track = ({ id, name, condition }: TourVariant) => {
    const own = legs(document, id);
    if (!own.length) return [];
    const title = id === 'main' ? header.title || 'Main route' : `Variant ${asText(name)}`;
    const modes = own.map(({ properties }) => MODE_LABEL[properties.mode]).join(' / ');
    const about = element('name', title) + element('cmt', modes) + optional('desc', condition);
    return [`<trk>${about}`, ...own.map(segment), '</trk>'];
  };

  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<gpx version="1.1" creator="${SITE_HOST}" xmlns="http://www.topografix.com/GPX/1/1" xmlns:velmora="${GPX_EXTENSION}">`,
    `<metadata>${metadata(header)}</metadata>`,
    ...places,
    ...warnings,
    ...header.variants.flatMap(track),
    '</gpx>',
    '',
  ].join('\n');
}

function metadata({ title, description, author, updated }: TourDocument['velmora']): string {
  const savedMs = Date.parse(asText(updated));
  return [
    element('name', title || 'Velmora route'),
    optional('desc', description),
    author?.name ? `<author>${element('name', author.name)}</author>` : '',
    // An empty time would make the whole file invalid.
    Number.isNaN(savedMs) ? '' : element('time', timeStamp(savedMs)),
  ].join('');
}

const element = (tag: string, text: unknown) => `<${tag}>${escXml(asText(text))}</${tag}>`;

const optional = (tag: string, text: unknown) => (asText(text) ? element(tag, text) : '');

/** GPX knows no exponents, and so small a part of a degree is nothing. */
const decimal = (deg: number) => (Math.abs(deg) < 1e-6 ? '0' : String(deg));

/** One leg a segment, whose ways of travel are not known. The page opens files by `gpxLegs` instead. */
export function fromGpx({ name, segs }: GpxLine): TourDocument {
  const document = newRoute({ title: name });
  let end: { readonly at: LonLat; readonly node: string } | undefined;
  for (const { lon, lat } of segs) {
    if (lon.length < 2) continue;
    const coords = lon.map((deg, i): LonLat => rounded([deg, lat[i]]));
    const joint = end?.at.every((deg, axis) => Math.abs(coords[0][axis] - deg) < JOINED)
      ? end.node
      : undefined;
    addLeg(document, { coords, from: joint, brk: end !== undefined && !joint });
    const last = legs(document).at(-1)!;
    end = { at: coords[coords.length - 1], node: last.properties.to };
  }
  const lastNode = nodes(document).at(-1);
  if (lastNode) lastNode.properties.kind = 'end';
  return document;
}
