// Apart from `foreign-json.ts`, which the first picture waits for.

/** Whether it holds records and lists in each other over more than so many levels. */
export const isDeeper = (value: unknown, levels: number): boolean =>
  typeof value === 'object' &&
  value !== null &&
  (levels === 0 || Object.values(value).some((each) => isDeeper(each, levels - 1)));
