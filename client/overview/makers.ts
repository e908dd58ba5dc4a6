// The range from far out as the page draws it: its parts with their reads over the network.
import { fetchImageBitmap, fetchJSON } from '../core/net/fetches.ts';
import { nq } from '../core/raster/nq.ts';
import { browserRuntime } from '../core/runtime.ts';
import type { OverviewMakers } from '../map/ports/overview.ts';
import { EarthGlobe } from './globe.ts';
import { type ImageReads, RangeImage } from './overview-image.ts';
import { OverviewRelief, type ReliefReads } from './overview-terrain.ts';

const RELIEF: ReliefReads = {
  json: (url) => fetchJSON(url, 'overview terrain index'),
  heights: (plan, bytes) =>
    nq.loadSheet(plan, { bytes, label: 'overview terrain', tag: { what: 'overview' } }),
};

const DAYS: ImageReads = {
  json: (url) => fetchJSON(url, 'overview index'),
  bitmap: (url, bytes, label, meta) => fetchImageBitmap(url, bytes, label, 0, undefined, meta),
};

export const overviewMakers: OverviewMakers = {
  terrain: (store, scene, frame, options) =>
    new OverviewRelief(store, scene, frame, { ...options, reads: RELIEF, clock: browserRuntime }),

  image: (store, frame, options) =>
    new RangeImage(store, frame, {
      ...options,
      reads: DAYS,
      // A store without a queue of uploads leaves them to the first drawing.
      upload: store.upload ?? (async () => true),
      clock: browserRuntime,
    }),

  globe: (scene, options) => new EarthGlobe(scene, { ...options, reads: DAYS }),
};
