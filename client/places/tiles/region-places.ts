// Names the places that a range's own list lacks: reads them in squares around the view, and takes them off
// again when the view has left. Nothing of it runs within a frame.
import { addressOf } from '../../core/published.ts';
import type { Clock } from '../../core/runtime.ts';
import type { Frame } from '../../geo/frame.ts';
import { tileBox } from '../../geo/overlay-tiles.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import type { RegionId } from '../../geo/regions.ts';
import { onRest } from '../../map/camera/on-rest.ts';
import type { GroundFootprint } from '../../map/camera/pose.ts';
import type { RegionPlaces } from '../../map/ports/name-layers.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { mapTileRows } from '../files/place-table.ts';
import type { ReadFile } from '../files/range-files.ts';
import { boxDistance, growBox, loadDist, maxTierFlat, maxTierFor, overlap } from './tile-rules.ts';

const MAX_PENDING = 12;
const RETRY_MS = 30_000;
const EMPTY_BYTES = 60;
/** How flat the map must lie for the screen to be a rectangle of ground. */
const FLAT_ON = 0.5;
/** Room for a pan, as a share of the screen; and how much further a square may lie before it goes. */
const PAN_SHARE = 0.2;
const KEPT_SHARE = 0.4;
const KEPT_REACH = 1.4;

export interface RegionPlacesApi<Item> {
  readonly clock: Pick<Clock, 'after' | 'ticksMs'>;
  readonly read: ReadFile;
  /** The folder that holds `places/regions/`. */
  readonly root: string;
  /** Whether any of these names may show. */
  enabled(): boolean;
  region(): RegionId | undefined;
  frame(): Frame | null;
  target(): { readonly x: number; readonly z: number };
  viewDist(): number;
  /** 0 to 1. */
  flat(): number;
  footprint(): GroundFootprint | null;
  add(rows: readonly PlaceRow[]): readonly Item[];
  remove(rows: readonly PlaceRow[], items: readonly Item[]): void;
  poke(): void;
}

interface Tile<Item> {
  readonly rows: readonly PlaceRow[];
  shownRows: readonly PlaceRow[];
  its: readonly Item[];
}

export interface TiledPlaces extends RegionPlaces {
  /** All labels are gone: adds those of the squares anew. */
  showAgain(): void;
  /** The network is back: what failed need not wait. */
  retry(): void;
}

/** Everything that belongs to the range on the screen. What still comes for an older one is dropped. */
interface RangeTiles<Item> {
  readonly id: RegionId;
  readonly tiles: Map<string, Tile<Item>>;
  readonly pending: Set<string>;
  /** When a read failed; the index's own under "". */
  readonly failed: Map<string, number>;
  boxes: ReadonlyMap<string, GeoBox> | null;
  indexP: Promise<ReadonlyMap<string, GeoBox> | null> | null;
  /** Wanted tiles were left out because enough were being read. */
  more: boolean;
}

export function createRegionPlaces<Item>(api: RegionPlacesApi<Item>): TiledPlaces {
  const { clock } = api;
  let on = false;
  let range: RangeTiles<Item> | null = null;
  let maxTier = 4;
  const anew = () => onRest(clock, () => void refresh());
  let followToRest = anew();
  let wasFlat = false;

  const isFlat = () => api.flat() >= FLAT_ON;
  const pose = () => {
    const { x, z } = api.target();
    return { x, z, d: api.viewDist() };
  };

  function rangeNow(): RangeTiles<Item> | null {
    const id = api.region();
    if (!id) return null;
    range ??= {
      id,
      tiles: new Map(),
      pending: new Set(),
      failed: new Map(),
      boxes: null,
      indexP: null,
      more: false,
    };
    return range;
  }

  const hasJustFailed = ({ failed }: RangeTiles<Item>, key: string) =>
    clock.ticksMs() - (failed.get(key) ?? -Infinity) < RETRY_MS;

  function noteFailure(of: RangeTiles<Item>, key: string, error: unknown): void {
    of.failed.set(key, clock.ticksMs());
    if ((error as { status?: number }).status === 404) return;
    // Nothing else asks again on a map that nobody moves.
    clock.after(RETRY_MS, () => {
      if (of === range) void refresh();
    });
  }

  async function readIndex(of: RangeTiles<Item>): Promise<ReadonlyMap<string, GeoBox> | null> {
    try {
      const url = `${api.root}/${addressOf('placeTile', of.id, 'index')}`;
      const index = (await api.read(url, 'places')) as {
        tiles?: Record<string, { bytes?: number }>;
      };
      of.boxes = new Map(
        Object.entries(index.tiles ?? {}).flatMap(([key, { bytes = 0 }]) => {
          const box = bytes > EMPTY_BYTES && tileBox(key);
          return box ? [[key, box]] : [];
        }),
      );
    } catch (error) {
      console.warn('place tile index unavailable', error);
      noteFailure(of, '', error);
    }
    of.indexP = null;
    return of.boxes;
  }

  function loadIndex(of: RangeTiles<Item>) {
    if (of.boxes || hasJustFailed(of, '')) return of.boxes;
    of.indexP ??= readIndex(of);
    return of.indexP;
  }

  async function loadTile(of: RangeTiles<Item>, key: string): Promise<void> {
    if (of.tiles.has(key) || of.pending.has(key) || hasJustFailed(of, key)) return;
    if (of.pending.size >= MAX_PENDING) {
      of.more = true;
      return;
    }
    of.pending.add(key);
    try {
      const url = `${api.root}/${addressOf('placeTile', of.id, key)}`;
      const rows = mapTileRows(await api.read(url, 'places'));
      if (of === range && api.enabled()) {
        const tile = { rows, shownRows: [], its: [] };
        of.tiles.set(key, tile);
        show([tile]);
      }
    } catch (error) {
      console.warn(`place tile ${key} failed`, error);
      noteFailure(of, key, error);
    }
    of.pending.delete(key);
    if (of !== range) return;
    api.poke();
    if (of.more && of.pending.size === 0) {
      of.more = false;
      void refresh();
    }
  }

  const isShown = ({ tier = 3 }: PlaceRow) => tier <= maxTier;

  /** In one go: each time the whole range's list is gone through. */
  function hide(tiles: readonly Tile<Item>[]): void {
    const rows = tiles.flatMap(({ shownRows }) => shownRows);
    if (rows.length) {
      api.remove(
        rows,
        tiles.flatMap(({ its }) => its),
      );
    }
  }

  function show(tiles: readonly Tile<Item>[]): void {
    hide(tiles);
    for (const tile of tiles) {
      tile.shownRows = tile.rows.filter(isShown);
      tile.its = tile.shownRows.length ? api.add(tile.shownRows) : [];
    }
  }

  function drop({ tiles }: RangeTiles<Item>, keys: readonly string[]): void {
    if (!keys.length) return;
    hide(keys.flatMap((key) => tiles.get(key) ?? []));
    for (const key of keys) tiles.delete(key);
    api.poke();
  }

  const showAgain = () => show([...(range?.tiles.values() ?? [])]);

  /** The ground on the screen of a flat map, with room for a pan. */
  function flatBox(frame: Frame): GeoBox | null {
    const ground = isFlat() ? api.footprint() : null;
    if (!ground) return null;
    const [west, north] = frame.toGeo(ground.x0, ground.z0);
    const [east, south] = frame.toGeo(ground.x1, ground.z1);
    return growBox([west, south, east, north], PAN_SHARE);
  }

  async function refresh(): Promise<void> {
    const frame = api.frame();
    const of = on && api.enabled() && frame ? rangeNow() : null;
    if (!frame || !of) return;
    const { x, z, d } = pose();
    const screen = flatBox(frame);
    const boxes = await loadIndex(of);
    if (!boxes || of !== range || !api.enabled()) return;

    const [lon, lat] = frame.toGeo(x, z);
    const reach = loadDist(d);
    const near = [...boxes].map(([key, box]) => ({ key, box, away: boxDistance(box, lon, lat) }));
    const isWithin = (metres: number, part: GeoBox | null) => (tile: (typeof near)[number]) =>
      tile.away <= metres || (part !== null && overlap(tile.box, part));
    const isKept = isWithin(KEPT_REACH * reach, screen && growBox(screen, KEPT_SHARE));
    const far = near.filter((tile) => of.tiles.has(tile.key) && !isKept(tile));
    drop(
      of,
      far.map(({ key }) => key),
    );
    maxTier = screen ? maxTierFlat(d) : maxTierFor(d);
    const held = [...of.tiles.values()];
    show(held.filter(({ rows, shownRows }) => rows.filter(isShown).length !== shownRows.length));
    of.more = false;
    const wanted = near.filter(isWithin(reach, screen)).sort((a, b) => a.away - b.away);
    for (const { key } of wanted) void loadTile(of, key);
  }

  return {
    start() {
      if (on) return;
      on = true;
      void refresh();
    },

    update() {
      if (!on) return;
      const isOff = !api.enabled();
      // The map may lie down after the view has come to rest. What came while names were off was not kept.
      if (isOff || isFlat() !== wasFlat) followToRest = anew();
      wasFlat = isFlat();
      if (!isOff) followToRest(pose());
    },

    relocate() {
      const old = range;
      range = null;
      maxTier = 4;
      if (old) drop(old, [...old.tiles.keys()]);
      // The new range's frame and camera are put in place in this same turn.
      queueMicrotask(() => void refresh());
    },

    showAgain,

    retry() {
      range?.failed.clear();
      void refresh();
    },
  };
}
