// Under which ids the tours' network may know a hut. Pure.

export interface MappedHut {
  /** Its number in the open map, as "n123", and in the encyclopedia's list of things. */
  readonly id?: string;
  readonly wd?: string;
  readonly lon: number;
  readonly lat: number;
}

/** The best first. */
export const hutGraphIds = ({ id = '', wd = '' }: Pick<MappedHut, 'id' | 'wd'>): string[] => [
  ...(/^[nwr]\d+$/.test(id) ? [`hut:${id}`] : []),
  ...(/^Q\d+$/.test(wd) ? [`hut:wd:${wd}`] : []),
];
