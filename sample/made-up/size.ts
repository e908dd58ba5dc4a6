// How much a world has beside what people have written down for it.

export interface Size {
  /** Cells with a forecast, the nearest to the main crests. */
  readonly cells: { readonly alps: number; readonly pyrenees: number };
  /** On which a forecast is published, the coming ones too. */
  readonly days: number;
  /** Those of the part that is denser than the others stand apart. */
  readonly places: number;
  readonly densePlaces: number;
  readonly tours: number;
  readonly denseTours: number;
  readonly skiAreas: number;
  readonly huts: number;
  readonly webcams: number;
  readonly stops: number;
  readonly toilets: number;
  readonly publishedTours: number;
  readonly warningRegions: number;
  readonly stations: number;
}

/** Nothing is made up. */
export const USUAL_SIZE: Size = {
  cells: { alps: 0, pyrenees: 0 },
  days: 0,
  places: 0,
  densePlaces: 0,
  tours: 0,
  denseTours: 0,
  skiAreas: 0,
  huts: 0,
  webcams: 0,
  stops: 0,
  toilets: 0,
  publishedTours: 0,
  warningRegions: 0,
  stations: 0,
};

/** As a publisher of both whole ranges has it. */
export const REAL_SIZE: Size = {
  cells: { alps: 2500, pyrenees: 500 },
  days: 60,
  places: 22_000,
  densePlaces: 8000,
  tours: 13_000,
  denseTours: 7000,
  skiAreas: 1000,
  huts: 2500,
  webcams: 3000,
  stops: 18_000,
  toilets: 2000,
  publishedTours: 1000,
  warningRegions: 900,
  stations: 1500,
};
