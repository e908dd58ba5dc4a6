// The network of ski tours on the ground: a ribbon for each connection, as bright as its season in the month shown.
import { t } from '../../core/language/i18n.ts';
import { fetchVec } from '../../core/net/downloads.ts';
import { addressOf } from '../../core/published.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { TileIndex } from '../files/tile-files.ts';
import type { LineLayerApi } from '../lines/line-layer-api.ts';
import { LineOverlay } from '../lines/line-overlay.ts';
import type { LineStyle } from '../lines/line-style.ts';
import {
  type ConnectionId,
  type ConnectionRecord,
  connectionRecords,
  decodeConnTile,
  type GraphPlace,
  graphFile,
  graphIndex,
  type RibbonFeature,
  tilePlaces,
  tourgraphRegion,
} from './graph-files.ts';
import { CORE_PX, ribbonStyle } from './ribbon-style.ts';
import { sharing } from './shared-reads.ts';

/** What the read tiles of one folder hold. Ids are good in their folder only. */
export interface TourGraph {
  readonly folder: string;
  readonly connections: ReadonlyMap<ConnectionId, ConnectionRecord>;
  readonly places: ReadonlyMap<string, GraphPlace>;
  /** By which a tour is told by them, as published; undefined for the usual ones. */
  readonly rules?: unknown;
}

export interface RibbonLayerOptions {
  readonly api: LineLayerApi;
  /** The day on the map, YYYY-MM-DD; null for none. */
  date(): string | null;
}

/** On the thinnest ribbons a rim as dark as other lines have would be most of what is seen. */
const RIM_ALPHA = 0.25;

interface FolderGraph extends TourGraph {
  readonly connections: Map<ConnectionId, ConnectionRecord>;
  readonly places: Map<string, GraphPlace>;
  /** Tiles that are in neither yet, by key: they wait until somebody asks. */
  readonly unread: Map<string, unknown>;
  rules?: unknown;
  areRulesAsked: boolean;
}

export class TourRibbonLayer extends LineOverlay<RibbonFeature> {
  readonly #options: RibbonLayerOptions;
  readonly #graphs = new Map<string, FolderGraph>();
  /** An answer may come when another range is on the map already. */
  readonly #folders = new WeakMap<TileIndex, string>();
  #drawnMonth = -1;

  constructor(options: RibbonLayerOptions) {
    super({
      kind: 'tourgraph',
      extra: 'tours',
      label: 'ski tour graph',
      width: CORE_PX,
      rimAlpha: RIM_ALPHA,
      api: { read: sharing(fetchVec), ...options.api },
      indexUrl: (region) => graphFile(region, 'index'),
      tileUrl: (region, key) => graphFile(region, `conn/${key}`),
      adaptIndex: (file) => graphIndex(file, 'conn_tiles'),
    });
    this.#options = options;
  }

  /** January is 0; -1 while no day is shown. */
  monthNow(): number {
    const [, month] = /^\d{4}-(\d\d)/.exec(this.#options.date() ?? '') ?? [];
    return month ? Number(month) - 1 : -1;
  }

  override async loadIndex(region: RegionId): Promise<TileIndex | null> {
    const index = await super.loadIndex(region);
    const folder = tourgraphRegion(region);
    if (index && folder) this.#folders.set(index, folder);
    return index;
  }

  override decodeTile(json: unknown, key: string, index: TileIndex): RibbonFeature[] {
    const folder = this.#folders.get(index);
    if (folder) this.#keep(folder, key, json);
    return decodeConnTile(json);
  }

  #keep(folder: string, key: string, json: unknown): void {
    const graph: FolderGraph = this.#graphs.get(folder) ?? {
      folder,
      connections: new Map(),
      places: new Map(),
      unread: new Map(),
      areRulesAsked: false,
    };
    if (!graph.areRulesAsked) void this.#readRules(graph);
    this.#graphs.set(folder, graph);
    graph.unread.set(key, json);
  }

  async #readRules(graph: FolderGraph): Promise<void> {
    const { read = fetchVec, root } = this.api;
    graph.areRulesAsked = true;
    try {
      graph.rules = await read(
        `${root}/${addressOf('tourNetwork', graph.folder, 'rules')}`,
        'ski tour graph',
      );
    } catch (error) {
      // Few networks have any. What could not be read is asked for again with the next tile.
      graph.areRulesAsked = (error as { status?: number } | null)?.status === 404;
    }
  }

  /** What has been read of the shown range's network. */
  graph(): TourGraph | null {
    const graph = this.#graphs.get(tourgraphRegion(this.api.region()) ?? '');
    return graph ? readAll(graph) : null;
  }

  override sigExtra(): string {
    this.#drawnMonth = this.monthNow();
    return `m${this.#drawnMonth}`;
  }

  override styleOf(ribbon: RibbonFeature): LineStyle {
    return ribbonStyle(ribbon, this.#drawnMonth);
  }

  override labelOf(): string {
    return t('Mapped route');
  }

  override frame(...view: Parameters<LineOverlay['frame']>): void {
    if (this.visible && this.monthNow() !== this.#drawnMonth) this.schedule(0);
    super.frame(...view);
  }

  /** With all its lines, and the folder that its ids belong to. */
  connectionOf({ conn }: RibbonFeature): { conn: ConnectionRecord; region: string } | null {
    const graph = this.graph();
    const found = graph?.connections.get(conn);
    return graph && found ? { conn: found, region: graph.folder } : null;
  }
}

function readAll(graph: FolderGraph): TourGraph {
  for (const tile of graph.unread.values()) {
    for (const connection of connectionRecords(tile)) {
      graph.connections.set(connection.id, connection);
    }
    for (const place of tilePlaces(tile)) graph.places.set(place.id, place);
  }
  graph.unread.clear();
  return graph;
}
