// Signs from published tiles: read around the look point while their layer is on, and around any points that
// somebody asks about.
import { fetchVec } from '../../core/net/downloads.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { onRest } from '../../map/camera/on-rest.ts';
import type { CountedPose } from '../../map/camera/pose-moved.ts';
import type { ExtraId } from '../../map/ports/extras.ts';
import {
  type TileAddresses,
  TileFiles,
  type TileIndex,
  type TileReader,
} from '../files/tile-files.ts';
import { closeTo, tilesNear } from '../files/tiles-near.ts';
import { tilesAround } from '../files/wanted-tiles.ts';
import type { SignSource } from './create-sign-layer.ts';
import type { Sign, SignHost } from './sign-layer.ts';

/** What a sign gets from its place in a tile. */
export type SignPlace = Pick<Sign, 'lon' | 'lat' | 'x' | 'z' | '_k'>;

export interface SignTilesOptions<Item extends Sign>
  extends Pick<TileAddresses, 'boxOf' | 'emptyBytes'> {
  readonly host: SignHost;
  /** Their folder. */
  readonly kind: string;
  /** What the download indicator calls them. */
  readonly label: string;
  readonly extra: ExtraId;
  /** Told to the reader once in each range where they cannot be had. */
  readonly missing: string;
  /** No view from farther away shows any; unless given, none that lies flat. */
  readonly farthestM?: number;
  /** Metres around the look point within which tiles are wanted, with the camera `d` metres away. */
  reach(d: number): number;
  /** `placeOf` takes a record's number in the tile and its degrees. */
  decode(
    json: unknown,
    placeOf: (at: number, lon: number, lat: number) => SignPlace,
  ): readonly Item[];
}

export interface SignTiles<Item extends Sign> extends SignSource<Item> {
  readonly index: TileIndex | null;
  /** On or off, and never rejects. */
  around(points: readonly LonLat[]): Promise<readonly Item[]>;
}

const NEAR_DEG = 0.02;

export const byImportance = (a: Sign, b: Sign): number =>
  b.sc - a.sc || Number(a._k > b._k) - Number(a._k < b._k);

export function createSignTiles<Item extends Sign>(
  options: SignTilesOptions<Item>,
): SignTiles<Item> {
  const { host, kind, label, extra, missing, reach, decode, ...addresses } = options;
  const { farthestM = host.fade.d1 } = options;
  let signs: readonly Item[] = [];
  let on = false;
  let isToldMissing = false;
  let wanted: ReadonlySet<string> = new Set();
  /** What `signs` was made from. */
  let held = '';
  let dueMs = Number.POSITIVE_INFINITY;
  let cancelTimer: (() => void) | undefined;

  const files = new TileFiles<readonly Item[]>({
    kind,
    label,
    extra,
    root: host.root,
    clock: host.clock,
    read: host.read ?? fetchVec,
    addresses,
    decode(json, key) {
      const frame = host.frame();
      if (!frame) return [];
      return decode(json, (at, lon, lat) => {
        const [x, z] = frame.toWorld(lon, lat);
        return { lon, lat, x, z, _k: `${key}:${at}` };
      });
    },
  });

  const reader: TileReader = {
    keeps: (key) => on && wanted.has(key),
    schedule(waitMs = 0) {
      const atMs = host.clock.ticksMs() + waitMs;
      if (!on || dueMs <= atMs) return;
      cancelTimer?.();
      dueMs = atMs;
      cancelTimer = host.clock.after(waitMs, () => {
        dueMs = Number.POSITIVE_INFINITY;
        void refresh();
      });
    },
    failed() {
      if (!on || isToldMissing) return;
      isToldMissing = true;
      host.toast(missing);
    },
  };
  files.readers.add(reader);
  whenOnline(() => files.retry());
  const followToRest = onRest(host.clock, () => void refresh());

  function poseNow(): CountedPose {
    const { x, z } = host.target();
    return { x, z, d: host.viewDist() };
  }

  async function refresh(): Promise<void> {
    const [region, frame, pose] = [host.region(), host.frame(), poseNow()];
    if (!on || !region || !frame || pose.d >= farthestM) return;
    const index = await files.loadIndex(region);
    if (!index || !on || region !== host.region()) return;
    const keys = tilesAround(index.boxes, ...frame.toGeo(pose.x, pose.z), reach(pose.d));
    wanted = new Set(keys);
    for (const key of keys) void files.loadTile(region, key, index);
    collect();
  }

  function collect(): void {
    const now = [...files.tiles.keys()].join();
    if (now === held) return;
    held = now;
    signs = [...files.tiles.values()].flat().sort(byImportance);
    host.poke();
  }

  return {
    get signs() {
      return signs;
    },
    get index() {
      return files.index;
    },

    setOn(next) {
      on = next;
      reader.schedule(0);
    },

    relocate() {
      files.relocate();
      signs = [];
      held = '';
      wanted = new Set();
      isToldMissing = false;
      reader.schedule(0);
    },

    follow: () => followToRest(poseNow()),

    async around(points) {
      const region = host.region();
      if (!region) return [];
      const tiles = await tilesNear(files, region, points, NEAR_DEG);
      return tiles.flat().filter(closeTo(points, NEAR_DEG));
    },
  };
}
