// Reads back the main line of a tour that this page has written as GPX, leg by leg.
import { isOneOf } from '../../core/foreign-json.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { GPX_EXTENSION } from './gpx.ts';
import { isPosition } from './position.ts';
import { MODES, type Mode } from './types.ts';
import { attribute, inside, readXml, type XmlElement } from './xml.ts';

export interface OwnLeg {
  readonly coords: readonly LonLat[];
  readonly mode: Mode;
  /** The lift or run that it follows; empty for none. */
  readonly ref: string;
}

/** Null for files of others, which don't say how one travels. */
export function readOwnGpx(text: string): readonly OwnLeg[] | null {
  const all = text.includes(GPX_EXTENSION) ? readXml(text) : null;
  const [main] = all ? inside(all, all[0], 'trk') : [];
  if (!all || !main) return null;
  const legs = inside(all, main, 'trkseg').flatMap((stretch): OwnLeg[] => {
    const textOf = (name: string) => inside(all, stretch, name)[0]?.text.trim() ?? '';
    const degrees = (point: XmlElement, name: string) =>
      Number.parseFloat(attribute(point, name) ?? '');
    const coords = inside(all, stretch, 'trkpt')
      .map((point): LonLat => [degrees(point, 'lon'), degrees(point, 'lat')])
      .filter(isPosition);
    // What is no mode makes the whole file one of others.
    const mode = textOf('mode') as Mode;
    return coords.length > 1 ? [{ coords, mode, ref: textOf('ref') }] : [];
  });
  return legs.length && legs.every(({ mode }) => isOneOf(MODES, mode)) ? legs : null;
}
