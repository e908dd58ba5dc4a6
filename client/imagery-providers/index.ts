/** File names in the order in which the sources are registered: the first draws where two overlap. */
export const PROVIDER_MODULES = [
  'austria',
  'swisstopo',
  'italy_bz',
  'bavaria',
  'bw',
  'ign',
] as const;
