// How fast the network is, told by the first large files of a visit: the page's own code.

type Transfer = Pick<
  PerformanceResourceTiming,
  'name' | 'transferSize' | 'requestStart' | 'responseEnd'
>;

/** A slower network takes more than twenty seconds for the whole range, or for the snow near by. */
export const SLOW_BYTES_S = 50_000;
/** Less tells of single answers, not of the link. */
const ENOUGH_BYTES = 100_000;

/** Bytes a second; undefined where the device had the code. */
export function codeSpeed(files: readonly Transfer[]): number | undefined {
  const read = files.filter(({ name, transferSize }) => name.endsWith('.js') && transferSize > 0);
  const bytes = read.reduce((sum, { transferSize }) => sum + transferSize, 0);
  if (bytes < ENOUGH_BYTES) return undefined;
  const startMs = Math.min(...read.map(({ requestStart }) => requestStart));
  const endMs = Math.max(...read.map(({ responseEnd }) => responseEnd));
  return (1000 * bytes) / (endMs - startMs);
}
