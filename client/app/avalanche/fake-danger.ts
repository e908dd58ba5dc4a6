// The danger of one region for tests of its cards: all between the published files and the card's words is real.
import { createShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import { AvyLayer } from '../../avalanche/layer.ts';
import type { AvyPlace } from '../../avalanche/readout.ts';
import type { CliffFacts } from '../../avalanche/route/fall-line.ts';
import type { AvyWorkerReply, ToAvyWorker } from '../../avalanche/worker/protocol.ts';
import type { AvyWorkerPort } from '../../avalanche/worker/seat.ts';
import type { AvalancheCardModel } from '../../bulletins/card-model.ts';
import { OUTLINES_FILE, type RegionOutlines } from '../../bulletins/danger/region-index.ts';
import type { AvalancheDayFile, Bulletin } from '../../bulletins/day-file.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { CardMode } from './bulletin-card.ts';
import { avalancheCardModel, type CardPlace } from './cards.ts';

/** Where the region lies, and where its forest ends. */
export const LON_LAT = [10.5, 47.5] as const;
export const TREELINE_M = 2060;

/** Classes of the land cover. */
const TREES = 10;
const BARE = 60;

export type Region = 'here' | 'there';
export type Treelines = Readonly<Record<Region, number>>;
const TREELINES: Treelines = { here: TREELINE_M, there: TREELINE_M };

const square = (id: string, west: number, name: string, tl: number) => {
  const [w, s, e, n] = [west, 47, west + 1, 48];
  const ring = [
    [w, s],
    [e, s],
    [e, n],
    [w, n],
    [w, s],
  ];
  const geometry = { type: 'Polygon', coordinates: [ring] } as const;
  return { id, geometry, properties: { n: { en: name }, tl } };
};

const BORDER_LON = 11;

const outlinesOf = ({ here, there }: Treelines): RegionOutlines => ({
  features: [square('here', 10, 'Sellrain', here), square('there', BORDER_LON, 'Tux', there)],
});

/** Of the whole of 20 January, which is the page's today. */
export const dayOf = (bulletin: Partial<Bulletin>): AvalancheDayFile => {
  const times = { from: '2027-01-19T23:00:00Z', to: '2027-01-20T23:00:00Z' };
  return {
    day: '2027-01-20',
    bulletins: [{ src: 'A', max: 5, ...times, ...bulletin }],
    regions: { here: 0 },
    coverage: { A: { status: 'ok', ...times } },
  };
};

export interface FakeSlope {
  readonly region?: Region;
  /** Its metres from the border of both regions; without them it lies far away. */
  readonly fromBorderM?: number;
  readonly zM: number;
  /** Metres between the heights that are drawn there. */
  readonly spacingM?: number;
  /** Of the very spot. */
  readonly slopeDeg?: number;
  readonly aspectDeg?: number;
  /** Below the very spot. */
  readonly cliff?: CliffFacts;
  /** Metres: where the trees of this slope end. Without it there are none. */
  readonly forestM?: number;
  /** Of the ground around, where slopes have been computed: a rock wall is -1, and `mask` has an octant a bit. */
  readonly around?: { readonly deg: number; readonly mask: number; readonly coarse?: boolean };
}

const worker = ({ here, there }: Treelines): AvyWorkerPort => {
  const port: AvyWorkerPort = {
    onmessage: null,
    onerror: null,
    terminate() {},
    postMessage(message: ToAvyWorker) {
      if ('cancel' in message || message.op !== 'regions') return;
      const ids = [null, 'here', 'there'];
      const answer = { ids, names: [{}, {}, {}], treelines: [0, here, there] };
      const data = { id: message.id, ...answer } as unknown as AvyWorkerReply;
      queueMicrotask(() => port.onmessage?.({ data } as MessageEvent<AvyWorkerReply>));
    },
  };
  return port;
};

/** At 9 in the morning. What `files` lacks is not published; an error is a failed read. */
export async function openDanger(
  files: Record<string, object | Error>,
  hour = 9,
  treelines = TREELINES,
) {
  const runtime = fakeRuntime(Date.UTC(2027, 0, 20, 8));
  const clock = {
    nowMs: runtime.nowMs,
    setTimer: (run: () => void, ms: number) => runtime.after(ms, run),
    clearTimer: (cancel: unknown) => (cancel as (() => void) | null)?.(),
  };
  const bulletin = createShownBulletin({
    ...clock,
    base: '',
    minutes: () => 60 * hour,
    hasSun: () => true,
    async read(url) {
      const json = { [`/${OUTLINES_FILE}`]: outlinesOf(treelines), ...files }[url];
      if (json instanceof Error) throw json;
      if (!json) throw Object.assign(new Error(), { status: 404 });
      return { json, savedAt: runtime.nowMs(), cached: false };
    },
  });
  const layer = new AvyLayer({
    ...clock,
    base: '',
    days: bulletin.days,
    coverage: null,
    spawn: () => worker(treelines),
    lang: 'en',
  });
  bulletin.days.refreshDay();
  await runtime.advance(0);
  // The outlines are read when somebody first asks.
  bulletin.issue();
  await runtime.advance(0);

  function card(slope: FakeSlope, mode: CardMode = 'card'): AvalancheCardModel {
    const { region = 'here', zM, spacingM = 10, slopeDeg = 0, aspectDeg = 0 } = slope;
    const { fromBorderM = 37_500 } = slope;
    const [, lat] = LON_LAT;
    const lon = BORDER_LON + ((region === 'here' ? -1 : 1) * fromBorderM) / 75_000;
    const told = { slope_deg: slopeDeg, aspect_deg: aspectDeg };
    const isHover = mode === 'hover';
    const ts = {
      frame: { toGeo: () => [lon, lat] },
      avalancheAt: () => readingOf(slope),
      sightHeightAt: () => zM,
      finestResAt: () => spacingM,
      slopeAspectAt: () => (isHover ? told : null),
      drawnSpacingAt: () => null,
    };
    const place = { S: { ts, merc: null }, layer, bulletin } as unknown as CardPlace;
    // As pressed on the coarse relief of the whole range.
    const read = isHover ? null : { heightM: zM, slope: told, cliff: slope.cliff, terrain: null };
    return avalancheCardModel(place, { x: 0, z: 0, h: 1000 }, mode, read);
  }

  function readingOf({ region = 'here', around, zM, forestM = 0 }: FakeSlope): AvyPlace | null {
    if (!around) return null;
    const number = region === 'here' ? 1 : 2;
    // It rises by a metre with each metre to the east.
    const heightAt = (x: number) => zM + x;
    const landcoverAt = (x: number) => (heightAt(x) < forestM ? TREES : BARE);
    const spot = { x: 0, z: 0, heightAt, landcoverAt };
    layer.reader.forget(); // All slopes lie at one point of the map.
    const u8 = Uint8Array.of(around.deg < 0 ? 255 : 1 + 4 * around.deg, around.mask);
    const terrain = { u8, w: 1, n: 1, fn: 0, fineY: -1, coarse: around.coarse ?? false };
    const regions = { u8: Uint8Array.of(number, 0, 22, 0), n: 1 };
    return layer.at(terrain, regions, 0, 0, 0, 0, zM, spot);
  }

  return { runtime, bulletin, layer, card, reading: readingOf };
}
