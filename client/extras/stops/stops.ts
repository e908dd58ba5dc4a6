// The stops of the range's trains, buses and cable cars.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { readServices } from '../../core/services.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { NearStop } from '../../map/ports/extras.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import { cutShort } from '../cards/card-parts.ts';
import type { Note } from '../extra.ts';
import { createSignLayer } from '../signs/create-sign-layer.ts';
import type { SignHost, SignKind } from '../signs/sign-layer.ts';
import { createSignTiles } from '../signs/sign-tiles.ts';
import { type StopCardHost, stopCard } from './stop-card.ts';
import { isRail, KINDS } from './stop-kind.ts';
import { decodeStops, type StopRecord } from './stop-record.ts';

/** Metres of ground between the camera and a stop, up to which it is drawn, by tier from 1. */
const REACHES_M = [40_000, 20_000, 10_500, 5000];
/** Whoever looks from so close wants to know where the bus leaves, and has read the village's name. */
const BEFORE_NAMES_M = 1000;
const LONGEST_LINES = 40;

export const STOPS_NOTE: Note = {
  samples: [
    ['train', KINDS.R.face],
    ['bus', KINDS.B.face],
  ],
  short: 'Check the timetable before you go.',
  more: ['Stations and bus stops from OpenStreetMap.'],
};

export interface Stops extends SignKind<StopRecord> {
  /** Those close to any of the points, whether they are drawn or not. */
  around(points: readonly LonLat[]): Promise<readonly NearStop[]>;
}

export function createStops(
  host: SignHost,
  sheet: MapSheet,
  liftNews: StopCardHost['liftNews'],
): Stops {
  const source = createSignTiles<StopRecord>({
    host,
    kind: 'transit',
    label: 'bus & train',
    extra: 'transit',
    missing: t('bus and train stops are unavailable right now'),
    reach: (d) => Math.min(48_000, Math.max(14_000, 1.7 * d)),
    decode: decodeStops,
  });

  return {
    layer: createSignLayer<StopRecord>({
      host,
      sheet,
      source,
      areaPx2: 160_000,
      hasMast: true,
      standsAlone: ({ t: tier }) => tier === 1,
      firmWithin: () => BEFORE_NAMES_M,
      reachOf: ({ t: tier }) => REACHES_M[tier - 1],
      radiusOf: ({ k }) => KINDS[k].r,
      faceOf: ({ k }) => KINDS[k].face,
    }),

    async around(points) {
      const found = await source.around(points);
      return found
        .filter(({ k, o }) => k !== 'C' || o) // a lift for skiers alone takes nobody to a tour's start
        .map(({ lon, lat, n, k }) => ({ lon, lat, n, kind: isRail(k) ? 'train' : 'bus' }));
    },

    words({ n: name, k, r: lines }) {
      const label = t(KINDS[k].label);
      const about = [name && label, cutShort(lines, LONGEST_LINES)].filter(Boolean);
      return [h('b', '', name || label), ...about.map((words) => ` · ${words}`)];
    },

    card: (stop) =>
      stopCard(stop, {
        clock: host.clock,
        liftNews,
        sites: readServices().timetables,
        groundM: host.ts()?.finestHeightAt(stop.x, stop.z) ?? Number.NaN,
        built: String(source.index?.meta.built ?? ''),
      }),
  };
}
