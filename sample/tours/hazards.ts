// Stretches of the network that ask for extra caution, in tiles of the map's own pyramid.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { key, tileOf } from '../../client/geo/mercator.ts';
import { writeJson } from '../files.ts';
import type { World } from '../stage.ts';

const Z = 10;

interface Hazard {
  readonly kind: string;
  readonly label: string;
  readonly quote: string;
  readonly src: string;
  readonly credit: string;
  /** The outline, and what in it is harmless. */
  readonly rings: readonly (readonly LonLat[])[];
}

const box = (w: number, s: number, e: number, n: number): LonLat[] => [
  [w, s],
  [e, s],
  [e, n],
  [w, n],
  [w, s],
];

/** The first lies in two tiles. */
const HAZARDS: readonly Hazard[] = [
  {
    kind: 'caution',
    label: 'Extra caution here',
    src: 'oeav_network',
    quote: 'Bei Neuschnee und Erwärmung droht Gefahr aus den Hängen über dem Talboden.',
    credit: 'ÖAV / DAV / AVS',
    rings: [box(11.236, 46.928, 11.262, 46.95)],
  },
  {
    kind: 'caution',
    label: 'Extra caution here',
    src: 'oeav_network',
    quote: 'Der Sattel ist überwächtet. Abstände halten.',
    credit: 'ÖAV / DAV / AVS',
    rings: [box(11.152, 46.961, 11.17, 46.972)],
  },
  {
    kind: 'crevasses',
    label: 'Open crevasses',
    src: 'camptocamp',
    quote: 'En automne les crevasses sont mal bouchées ; la rive droite passe.',
    credit: 'Camptocamp',
    rings: [box(11.08, 47.02, 11.1, 47.04), box(11.091, 47.024, 11.098, 47.03).toReversed()],
  },
];

export function writeHazards(world: World, folder: string): void {
  const tiles = new Map<string, object[]>();
  for (const [at, { rings, ...facts }] of HAZARDS.entries()) {
    const feature = {
      type: 'Feature',
      properties: { id: at + 1, ...facts, src_id: `h${at + 1}` },
      geometry: { type: 'Polygon', coordinates: rings },
    };
    const under = rings[0].map(([lon, lat]) => key(Z, ...tileOf(lon, lat, Z)));
    for (const tile of new Set(under)) tiles.set(tile, [...(tiles.get(tile) ?? []), feature]);
  }
  for (const [tile, features] of tiles) {
    writeJson(world, `${folder}/hazards/${tile}.json`, { type: 'FeatureCollection', features });
  }
}
