// The registry of imagery sources; one a page. The pictures themselves are the terrain scene's.
import { statusError } from '../../core/net/fetches.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { browserRuntime, type Clock } from '../../core/runtime.ts';
import { readServices, type Services } from '../../core/services.ts';
import { u2lon, v2lat } from '../../geo/mercator.ts';
import type { GeoBox } from '../../geo/rectangles.ts';
import { isInRing } from '../../geo/ring.ts';
import type {
  Coverage,
  ImageryProvider,
  ProviderModule,
  Ring,
} from '../../imagery-providers/imagery-provider.ts';
import type { UploadQueue } from '../upload-queue.ts';
import { coverageMask } from './coverage-mask.ts';
import type {
  CoverageRaster,
  ImageryRegistry,
  ImageryStats,
  ProviderEntry,
  ProviderRow,
  Season,
  TileBitmap,
  WinterIndex,
} from './imagery-registry.ts';

/**
 * Draws each place that no switched-on source covers.
 */
export const PRIMARY = 'bing';
/** For tiles that the primary source fails to answer. */
export const FALLBACK = 'eox';
const WINTER = 'winter';

/**
 * By rank: the first set with an index wins.
 */
const WINTER_SETS = ['winter_flights', 'winter_xyz_raw', 'winter_xyz'];
/**
 * These levels and the box below stand in where an index names none, and for a template, which
 * comes with an empty index.
 */
const WINTER_ZOOMS = [10, 17];
const WINTER_BOX: GeoBox = [10.0, 46.7, 12.1, 47.7];
/** A byte a tile: larger bitmaps would make large textures. */
const COVERAGE_MAX = 256;

/** A service that is not named has no address, and is not asked. */
export const builtIn = ({ aerial, satellite }: Services): Record<string, ImageryProvider> => ({
  [PRIMARY]: {
    id: PRIMARY,
    name: 'Bing aerial',
    label: 'Aerial imagery',
    url: aerial ? `${aerial}/tiles/a{q}.jpeg?g=15292&n=z&prx=1` : '',
    addressing: 'quadkey',
    maxZoom: 19,
    attribution: 'Imagery © Microsoft',
    licence: 'Microsoft Bing Maps imagery, streamed live, never stored',
  },
  [FALLBACK]: {
    id: FALLBACK,
    name: 'Sentinel-2 cloudless 2025 (EOX)',
    label: 'Satellite imagery',
    url: satellite ? `${satellite}/wmts/1.0.0/s2cloudless-2025_3857/default/g/{z}/{y}/{x}.jpg` : '',
    addressing: 'zyx',
    maxZoom: 13,
    attribution:
      'Sentinel-2 cloudless by EOX IT Services GmbH (Contains modified Copernicus Sentinel data 2025)',
    licence: 'CC BY-NC-SA 4.0',
  },
  [WINTER]: {
    id: WINTER,
    name: 'Winter imagery (RealityMaps)',
    label: 'Winter imagery',
    url: '',
    addressing: 'zyx',
    minZoom: WINTER_ZOOMS[0],
    maxZoom: WINTER_ZOOMS[1],
    overlay: true,
    attribution: 'Winter imagery © RealityMaps',
    licence: 'RealityMaps winter orthophotos, matched in colour to the primary imagery',
  },
});

/**
 * Shared by the whole page and changed while it runs: loadWinter replaces the winter row and
 * addProvider adds or replaces others. Read a row again after such a call instead of keeping an
 * old one.
 */
export const PROVIDERS: Record<string, ImageryProvider> = builtIn(readServices());

/**
 * Throws for an id without a row, since there is nothing to take the fields from.
 */
export function providerRow(id: string): ProviderRow {
  const {
    url,
    addressing = 'zyx',
    maxZoom,
    minZoom = 0,
    bbox = null,
    indexUrl = null,
  } = PROVIDERS[id];
  return { id, url, addressing, maxZoom, minZoom, bbox, indexUrl };
}

/**
 * Brings the three forms of coverage to a list of rings, told apart by how deep the first number
 * lies: [5, 45, 6, 46] is a box, [[5, 45], …] one ring, and one level deeper a list of rings. No
 * coverage gives no rings, so such a source never owns a tile.
 */
function ringsOf(coverage: Coverage | undefined): readonly Ring[] {
  const first = coverage?.[0];
  if (!coverage || first === undefined) return [];
  if (typeof first === 'number') {
    const [w, s, e, n] = coverage as GeoBox;
    return [
      [
        [w, s],
        [e, s],
        [e, n],
        [w, n],
      ],
    ];
  }
  return typeof first[0] === 'number' ? [coverage as Ring] : (coverage as readonly Ring[]);
}

/** Null for a set that is not published: some servers answer for a missing file with a page. */
async function readIndex(url: string): Promise<WinterIndex | null> {
  const answer = await fetch(url);
  if (answer.status === 404) return null;
  // Thrown, not answered with null, so that a server in trouble is asked again and its set is not
  // taken for missing.
  if (!answer.ok) throw statusError(answer.status, url);
  try {
    return (await answer.json()) as WinterIndex;
  } catch (error) {
    // The body came but is no JSON. Other errors, such as a connection lost halfway, go on to the
    // caller and lead to another attempt.
    if (error instanceof SyntaxError) return null;
    throw error;
  }
}

/**
 * Keeps the switches, the winter state and the list of sources that have drawn. The rows
 * themselves are in PROVIDERS, which stats() and credits() read afresh at each call.
 */
export class Imagery implements ImageryRegistry {
  readonly extra: ProviderEntry[] = [];
  /**
   * A Set keeps the order of insertion, and credits() relies on it.
   */
  readonly provs = new Set<string>();
  provRev = 0;
  winter = false;
  season: Season | null = null;
  winterRow: ProviderRow | null = null;
  winterIndex: WinterIndex | null = null;
  onWinter: (() => void) | null = null;
  onUse: (() => void) | null = null;
  readonly #uploads: Pick<UploadQueue, 'stat'>;
  readonly #base: () => string;
  readonly #clock: Pick<Clock, 'after'>;

  constructor(
    uploads: Pick<UploadQueue, 'stat'>,
    base = () => document.baseURI,
    clock: Pick<Clock, 'after'> = browserRuntime,
  ) {
    this.#uploads = uploads;
    this.#base = base;
    this.#clock = clock;
  }

  /**
   * Finds the index, rewrites the winter row from it and then tells the listener. A template skips
   * the search and is used as the address as it stands. Failures end in false, not in a rejection.
   */
  async loadWinter(root: string, template?: string, set?: string): Promise<boolean> {
    try {
      const found = template
        ? { set: 'custom', index: {} }
        : await untilAnswered(() => this.#findWinter(root, set), { clock: this.#clock });
      if (!found) return false;
      const {
        zooms = WINTER_ZOOMS,
        bbox = WINTER_BOX,
        version,
        tiles,
      } = found.index as WinterIndex;
      // Absolute, since a worker would resolve it against its own address.
      const folder = new URL(`${root}/${found.set}/`, this.#base()).href;
      const query = version ? `?v=${encodeURIComponent(version)}` : '';
      // Must come before providerRow below, which reads this table. The listener is called last,
      // when both the row and the index are in place.
      PROVIDERS[WINTER] = {
        ...PROVIDERS[WINTER],
        url: template ?? `${folder}{z}/{x}/{y}.webp${query}`,
        minZoom: Math.min(...zooms),
        maxZoom: Math.max(...zooms),
        bbox,
        set: found.set,
        indexUrl: tiles ? `${folder}index.json` : null,
      };
      this.winterIndex = tiles ? found.index : null;
      this.winterRow = providerRow(WINTER);
      this.onWinter?.();
      return true;
    } catch {
      return false;
    }
  }

  /**
   * Asks the sets one after another. One that throws ends the pass, and the next attempt starts
   * again from the highest rank. Null means that each set asked has said it is not there.
   */
  async #findWinter(root: string, wanted?: string) {
    for (const set of wanted === 'matched' ? ['winter_xyz'] : WINTER_SETS) {
      const index = await readIndex(`${root}/${set}/index.json`);
      if (index) return { set, index };
    }
    return null;
  }

  winterOn(on: boolean): void {
    this.winter = on;
  }

  /**
   * Takes the finest level whose bitmap is small enough. With 1 x 1 tiles at level 12, 3 x 2 at 13
   * and 640 x 480 at 16, it takes 13, because 640 is over the limit of 256. Levels given as lists
   * of tiles are passed over.
   */
  winterCoverage(): CoverageRaster | null {
    const { tiles, zooms } = this.winterIndex ?? {};
    if (!tiles || !zooms) return null;
    const isSmall = (entry: (typeof tiles)[string] | undefined): entry is TileBitmap =>
      entry !== undefined && 'bits' in entry && Math.max(entry.nx, entry.ny) <= COVERAGE_MAX;
    // Of `tiles`, since `zooms` may name only the first and the last level.
    const levels = Object.keys(tiles).map(Number);
    const zoom = levels.sort((a, b) => b - a).find((z) => isSmall(tiles[z]));
    if (zoom === undefined) return null;
    const bitmap = tiles[zoom] as TileBitmap;
    const mask = coverageMask(bitmap);
    const { x0, y0, nx, ny } = bitmap;
    // Tiles along one side of the world, which turns tile numbers into fractions from 0 to 1. Rows
    // count from the north, so the southern edge is y0 + ny.
    const side = 2 ** zoom;
    const bbox: GeoBox = [
      u2lon(x0 / side),
      v2lat((y0 + ny) / side),
      u2lon((x0 + nx) / side),
      v2lat(y0 / side),
    ];
    return mask && { ...mask, zoom, bbox };
  }

  addProvider(module: ProviderModule): ProviderEntry | null {
    // The row is spread last, so an id of its own wins over the module's.
    const row = { id: module.id, ...(module.provider ?? module.row) } as ImageryProvider;
    const { id, url } = row;
    if (!id || !url) return null;
    PROVIDERS[id] = row;
    const entry: ProviderEntry = { id, row, polys: ringsOf(module.coverage), on: false };
    this.extra.push(entry);
    return entry;
  }

  /**
   * Moves provRev for any known id, even if the switch already stood that way.
   */
  setProvider(id: string, on: boolean): void {
    const entry = this.extra.find((each) => each.id === id);
    if (!entry) return;
    entry.on = on;
    this.provRev++;
  }

  /**
   * The middle of the tile decides for the whole of it, so a tile across a border has one source.
   * Sources are tried in the order they were added.
   */
  baseFor({ w, e, s, n }: { w: number; e: number; s: number; n: number }): string {
    if (!this.extra.length) return PRIMARY;
    const [lon, lat] = [(w + e) / 2, (s + n) / 2];
    const owner = this.extra.find(
      ({ on, polys }) => on && polys.some((ring) => isInRing(ring, lon, lat)),
    );
    return owner?.id ?? PRIMARY;
  }

  /**
   * Only the first tile of a source is news, so onUse runs once for each id and not for each tile.
   */
  _use(id: string): void {
    if (this.provs.has(id)) return;
    this.provs.add(id);
    this.onUse?.();
  }

  /**
   * Winter pictures have no line here, and a source without a row or an attribution adds none.
   */
  credits(): string[] {
    return [...this.provs].flatMap((id) => (id === WINTER ? [] : PROVIDERS[id]?.attribution || []));
  }

  /**
   * Any mode other than "winter" counts as summer. Also switches the winter layer to match.
   */
  setSeason(mode: string): void {
    this.season = mode === 'winter' ? 'winter' : 'summer';
    this.winterOn(this.season === 'winter');
  }

  stats(): ImageryStats {
    const winterSet = PROVIDERS[WINTER].set ?? null;
    return { winterSet, uploads: this.#uploads.stat(), season: this.season };
  }
}
