// What can be laid over the map, one at a time: values of the snow, and covers of the ground. The ids stand in
// addresses, in saved tours and on devices, and stay. Names are English and shown through `t`; their order is the
// buttons'.

interface Snow {
  /** On its button, and where it stands alone. */
  readonly name: string;
  readonly title: string;
  /** Counted from an earlier day, `prevRowOf`, which can be chosen: it takes the snow of both. */
  readonly isChange: boolean;
  /** Told where a phone's layers are chosen. */
  readonly about: string;
}

interface Cover {
  readonly name: string;
  /** The relief of a whole range is too coarse for it. */
  readonly isFine: boolean;
  /** It tells something of a route. Beside the editor there is room for these alone. */
  readonly isForTours: boolean;
  /** One key steps through these. */
  readonly hasKey: boolean;
}

const SNOW_ROWS = {
  snow: {
    name: 'Depth',
    title: 'Snow depth',
    isChange: false,
    about: 'Total snow depth: what has fallen and stayed since 1 October, after melt and settling.',
  },
  powder: {
    name: 'Zuvere',
    title: 'Zuvere',
    isChange: true,
    about: 'How much deeper the snow got in so many days: new snow, less what melted and settled.',
  },
} satisfies Record<string, Snow>;

const COVER_ROWS = {
  slope: { name: 'Slope', isFine: true, isForTours: true, hasKey: true },
  aspect: { name: 'Aspect', isFine: false, isForTours: true, hasKey: true },
  landcover: { name: 'Land cover', isFine: true, isForTours: false, hasKey: true },
  avalanche: { name: 'Avalanche', isFine: false, isForTours: true, hasKey: false },
} satisfies Record<string, Cover>;

export type SnowId = keyof typeof SNOW_ROWS;
export type CoverId = keyof typeof COVER_ROWS;
export type SnowLayer = SnowId | 'off';
export type TerrainCover = CoverId | 'off';
export type LayerId = SnowLayer | TerrainCover;

export const SNOW_LAYERS: Readonly<Record<SnowId, Snow>> = SNOW_ROWS;
export const COVERS: Readonly<Record<CoverId, Cover>> = COVER_ROWS;

export const SNOW_IDS = Object.keys(SNOW_LAYERS) as readonly SnowId[];
export const COVER_IDS = Object.keys(COVERS) as readonly CoverId[];

export const isSnow = (id: unknown): id is SnowId => Object.hasOwn(SNOW_LAYERS, String(id));
export const isCover = (id: unknown): id is CoverId => Object.hasOwn(COVERS, String(id));

/** Whether it takes the snow of an earlier day too. */
export const isChange = (layer: SnowLayer): boolean =>
  layer !== 'off' && SNOW_LAYERS[layer].isChange;

/** Whether it shows the snow of one day, on a scale that follows the deepest. */
export const isDepth = (layer: SnowLayer): boolean => layer !== 'off' && !isChange(layer);
