// How fast the network is, told by the first large files of a visit: the page's own code.

type Transfer = Pick<
  PerformanceResourceTiming,
  'name' | 'transferSize' | 'requestStart' | 'responseEnd'
>;

/** A slower network takes more than twenty seconds for the whole range, or for the snow near by. */
export const SLOW_BYTES_S = 50_000;
/** Smaller files tell how long answers take, and those that a running page asks for, how busy the device is. */
const ENOUGH_BYTES = 100_000;

/** Bytes a second; undefined where the device had the code. */
export function codeSpeed(files: readonly Transfer[]): number | undefined {
  const read = files.filter(
    ({ name, transferSize }) => name.endsWith('.js') && transferSize > ENOUGH_BYTES,
  );
  if (!read.length) return undefined;
  const bytes = read.reduce((sum, { transferSize }) => sum + transferSize, 0);
  const startMs = Math.min(...read.map(({ requestStart }) => requestStart));
  const endMs = Math.max(...read.map(({ responseEnd }) => responseEnd));
  return (1000 * bytes) / (endMs - startMs);
}
