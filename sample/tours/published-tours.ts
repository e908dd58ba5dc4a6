// Tours that people drew on the site and shared: each with the list's entry that its link is found by.
import { SITE_HOST } from '../../client/core/site.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type {
  Mode,
  NodeKind,
  TourDocument,
  TourLeg,
  TourNode,
  TourNote,
} from '../../client/route/document/types.ts';
import { writeJson } from '../files.ts';
import type { Size } from '../made-up/size.ts';
import type { World } from '../stage.ts';
import { thin } from '../ways/smooth.ts';
import { madeTours } from './made-tours.ts';
import { type Track, trackOf } from './skin.ts';
import { homeward, type Leg, MAPPED_TOURS, type MappedTour, type TourPlace } from './tour-map.ts';

const FINEST_M = 4;

interface Shared {
  readonly slug: string;
  /** The mapped tour whose way it takes. */
  readonly way: MappedTour;
  readonly id: string;
  readonly title: string;
  readonly author: string | null;
  readonly updated: string;
  readonly view?: TourDocument['velmora']['view'];
  readonly note?: { readonly text: string; readonly around: LonLat };
  /** From before the list told where tours start. */
  readonly isOld?: boolean;
}

const mapped = (wanted: string) => MAPPED_TOURS.find(({ name }) => name === wanted)!;

const SHARED: readonly Shared[] = [
  {
    slug: 'zuckerhuetl-und-hinaus-nach-ranalt',
    way: mapped('Zuckerhütl'),
    id: '5b0c6a54-0f1e-4d0c-9a57-3d1f6f2f8a01',
    title: 'Zuckerhütl und hinaus nach Ranalt',
    author: 'Lena',
    updated: '2026-03-28T17:12:40Z',
    view: { v: 1, bg: 'satellite', layer: 'slope', opacity: 55, overlays: { pistes: true } },
    note: { text: 'Spalten unter dem Sattel: Abstand halten.', around: [11.1602, 46.9668] },
  },
  {
    slug: 'habicht-firn',
    way: mapped('Habicht'),
    id: 'c1f7e2b6-58a9-4f5e-8d34-90b7a1c2de02',
    title: 'Habicht <im Firn> & zurück',
    author: null,
    updated: '2026-04-11T06:03:05Z',
  },
  {
    slug: 'aneto',
    way: mapped('Aneto'),
    id: '0e9d3f70-7b42-4c6b-a1f8-6c54d2e3bb03',
    title: 'Aneto',
    author: 'Marc',
    updated: '2025-02-02T19:45:00Z',
    isOld: true,
  },
];

const NODE_KINDS: Readonly<Record<string, NodeKind>> = {
  summit: 'summit',
  hut: 'hut',
  pass: 'pass',
  parking: 'parking',
  bus: 'bus',
  lift_bottom: 'lift_bottom',
  lift_top: 'lift_top',
};

function document(tour: Shared, tracks: readonly Track[]): TourDocument {
  const { up, down } = tour.way;
  const nodes = new Map<TourPlace, TourNode>();
  const nodeOf = (place: TourPlace): string => {
    const { kind, name, lon, lat } = place;
    const known = nodes.get(place);
    if (known) return known.id;
    const id = `n${nodes.size + 1}`;
    nodes.set(place, {
      type: 'Feature',
      id,
      geometry: { type: 'Point', coordinates: [lon, lat] },
      properties: { velmora: 'node', kind: NODE_KINDS[kind] ?? 'via', name },
    });
    return id;
  };
  const legOf = ({ stretch, isBack }: Leg, at: number, isDown: boolean): TourLeg => {
    const { from, to, isLift } = stretch;
    const [start, end] = isBack ? [to, from] : [from, to];
    const line = isLift
      ? [from, to].map(({ lon, lat }): LonLat => [lon, lat])
      : trackOf(stretch, tracks).lines[0];
    const mode: Mode = isLift ? (isDown ? 'piste' : 'lift') : isDown ? 'ski' : 'skin';
    const way = thin(isBack ? line.toReversed() : line, FINEST_M);
    return {
      type: 'Feature',
      id: `l${at + 1}`,
      geometry: {
        type: 'LineString',
        coordinates: way.map(([lon, lat]) => [fixed(lon), fixed(lat)]),
      },
      properties: { velmora: 'leg', variant: 'main', from: nodeOf(start), to: nodeOf(end), mode },
    };
  };
  const legs = [
    ...up.map((leg, at) => legOf(leg, at, false)),
    ...(down.length ? down : homeward(up)).map((leg, at) => legOf(leg, up.length + at, true)),
  ];
  return {
    type: 'FeatureCollection',
    velmora: {
      schema: 'velmora.route.v1',
      kind: 'plan',
      id: tour.id,
      rev: 2,
      title: tour.title,
      titleAuto: false,
      description: '',
      author: { name: tour.author },
      created: tour.updated,
      updated: tour.updated,
      app: SITE_HOST,
      variants: [{ id: 'main', name: 'A' }],
      ...(tour.view && { view: { ...tour.view, at: tour.updated } }),
    },
    features: [...nodes.values(), ...legs, ...(tour.note ? [noteOf(tour)] : [])],
  };
}

/** About a metre. */
const fixed = (deg: number) => Number(deg.toFixed(5));

function noteOf({ note, updated }: Shared): TourNote {
  const [lon, lat] = note!.around;
  const ring = Array.from({ length: 9 }, (_, i): LonLat => {
    const turn = ((i % 8) * Math.PI) / 4;
    return [fixed(lon + 0.0022 * Math.cos(turn)), fixed(lat + 0.0012 * Math.sin(turn))];
  });
  return {
    type: 'Feature',
    id: 'note1',
    geometry: { type: 'Polygon', coordinates: [ring] },
    properties: { velmora: 'note', text: note!.text, t: updated },
  };
}

const FIRST_MS = Date.UTC(2026, 0, 1);
const EVERY_MS = 8 * 3_600_000;

function madeShared(size: Size): Shared[] {
  const tours = madeTours(size);
  return Array.from({ length: size.publishedTours }, (_, i) => {
    const { tour } = tours[(17 * i) % tours.length];
    return {
      slug: `tour-${i}`,
      way: tour,
      id: `00000000-0000-4000-8000-${String(i).padStart(12, '0')}`,
      title: tour.name,
      author: null,
      updated: new Date(FIRST_MS + EVERY_MS * i).toISOString(),
    };
  });
}

export function writePublishedTours(world: World, tracks: readonly Track[]): void {
  const list = [...SHARED, ...madeShared(world.size)].map((tour) => {
    const shared = document(tour, tracks);
    writeJson(world, `tour/${tour.slug}.tour`, shared);
    const start = shared.features.find(
      ({ properties }) => properties?.velmora === 'leg',
    ) as TourLeg;
    const [lon, lat] = tour.isOld ? [null, null] : start.geometry.coordinates[0];
    return { slug: tour.slug, name: tour.title, lon, lat, created: tour.updated };
  });
  writeJson(
    world,
    'tour/index.json',
    list.toSorted((a, b) => (a.created < b.created ? 1 : -1)),
  );
}
