// The webcams of the range: one small catalogue, read when they are switched on.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fetchVec } from '../../core/net/downloads.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { addressOf } from '../../core/published.ts';
import { readServices } from '../../core/services.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { WantedPose } from '../../map/camera/pose.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import type { Note } from '../extra.ts';
import { TileFiles, type TileIndex } from '../files/tile-files.ts';
import { createSignLayer } from '../signs/create-sign-layer.ts';
import type { SignHost, SignKind } from '../signs/sign-layer.ts';
import { webcamCard } from './webcam-card.ts';
import { createWebcamView, WEBCAM_FACE } from './webcam-face.ts';
import { decodeWebcams, type WebcamRecord } from './webcam-record.ts';
import { matchWebcamView } from './webcam-view.ts';

const REACH_M = 70_000;
const MOST = 60;

export const WEBCAMS_NOTE: Note = { short: 'The wedge shows where each camera looks.' };

export interface WebcamsHost extends SignHost {
  /** Turns the map into what a camera sees from there. */
  matchView(pose: WantedPose): void;
  readonly card: { close(): boolean };
  isOffline(): boolean;
}

export interface Webcams extends SignKind<WebcamRecord> {
  /** All of the range, whether they are drawn or not; none while the catalogue cannot be had. */
  list(): Promise<readonly WebcamRecord[]>;
  find(slug: string): WebcamRecord | undefined;
}

/**
 * `signs` is filled by list() alone, whether the layer, a reader of `files` or another caller
 * asks, and everything else reads what is there. find() therefore knows nothing until a catalogue
 * has been read.
 */
export function createWebcams(host: WebcamsHost, sheet: MapSheet): Webcams {
  const network = readServices().webcams;
  let on = false;
  let signs: readonly WebcamRecord[] = [];
  /** What `signs` was read from, and the range that was asked about last. */
  let catalogue: TileIndex | null = null;
  let asked: RegionId | null = null;
  let isToldMissing = false;

  const files = new TileFiles<never>({
    kind: 'webcams',
    label: 'webcams',
    extra: 'webcams',
    root: host.root,
    clock: host.clock,
    read: host.read ?? fetchVec,
    addresses: {
      indexUrl: (region) => addressOf('webcams', region),
      tileUrl: () => '', // the catalogue is all there is
    },
    decode: (none) => none as never,
  });
  files.readers.add({
    keeps: () => false,
    schedule: () => on && void list(),
    failed() {
      if (on && !isToldMissing) host.toast(t('webcams are unavailable right now'));
      // Set even while the layer is off, when nothing is said; setOn() has to clear it, or the
      // first failure after switching on would stay silent.
      isToldMissing = true;
    },
  });
  whenOnline(() => files.retry());

  async function list(): Promise<readonly WebcamRecord[]> {
    const [region, frame] = [host.region(), host.frame()];
    // Returns before `asked` is set, so follow() tries again later.
    if (!region || !frame) return [];
    // Noted before the wait, so that follow() does not ask for the same range again while the
    // answer is under way.
    asked = region;
    const index = await files.loadIndex(region);
    // The range may have changed during the wait, and a late answer must not replace the signs of
    // the new one. An index that is already decoded returns the same array, without another
    // poke().
    if (region !== host.region() || index === catalogue) return signs;
    catalogue = index;
    signs = decodeWebcams(index?.meta, frame);
    host.poke();
    return signs;
  }

  const layer = createSignLayer<WebcamRecord>({
    host,
    sheet,
    source: {
      // A getter, because `signs` is replaced and not filled: a plain property would hold on to
      // the first, empty array.
      get signs() {
        return signs;
      },
      setOn(next) {
        on = next;
        if (!on) return;
        // Whoever switches them on waits for no pause, and is told when that fails too.
        isToldMissing = false;
        files.retry();
        void list();
      },
      relocate() {
        files.relocate();
        signs = [];
        // Without this an index that is the same object as before would pass for decoded, and
        // list() would return the signs emptied above.
        catalogue = null;
        asked = null;
        isToldMissing = false;
        if (on) void list();
      },
      follow() {
        // Compares with the last range asked about, not the last one answered, so a range whose
        // catalogue failed is not asked for again from here.
        if (asked !== host.region()) void list();
      },
    },
    extra: createWebcamView(),
    isNearestFirst: true,
    most: MOST,
    hasMast: true,
    reachOf: () => REACH_M,
    radiusOf: () => 11,
    faceOf: () => WEBCAM_FACE,
  });

  return {
    layer,
    list,
    find: (wanted) => signs.find(({ slug }) => slug === wanted),
    words: ({ title }) => [h('b', '', title), ` · ${t('Webcam')}`],
    card: (cam) =>
      webcamCard(cam, {
        clock: host.clock,
        network,
        matchView: (cam) => matchWebcamView(host, cam),
        close: host.card.close,
        isOffline: host.isOffline,
      }),
  };
}
