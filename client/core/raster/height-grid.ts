// A tile of heights in the forms that the map reads: metres for the page's own questions, and pairs for
// the ground's shader. Pure, and done by the decode worker.
import type { NqDecodeResult } from './nq1.ts';

export interface HeightGrid {
  /** NaN for no data. */
  readonly metres: Float32Array<ArrayBuffer>;
  /** 1 where there is water. */
  readonly water: Uint8Array<ArrayBuffer>;
  /** Each code, followed by its water. */
  readonly pairs: Uint16Array<ArrayBuffer>;
  /** Both 0 where nothing has data. */
  readonly lowestM: number;
  readonly highestM: number;
}

export function heightGrid({
  frames: [codes, waterFrame],
  scale,
  offset,
}: Pick<NqDecodeResult, 'frames' | 'scale' | 'offset'>): HeightGrid {
  const count = codes.length;
  const metres = new Float32Array(count);
  const water = new Uint8Array(count);
  const pairs = new Uint16Array(2 * count);
  let [lowestM, highestM] = [Infinity, -Infinity];
  for (let at = 0; at < count; at++) {
    if (codes[at] === 0) {
      metres[at] = Number.NaN;
      continue;
    }
    const heightM = (codes[at] - 1) * scale + offset;
    metres[at] = heightM;
    if (heightM < lowestM) lowestM = heightM;
    if (heightM > highestM) highestM = heightM;
    if (waterFrame[at]) water[at] = 1;
    pairs[2 * at] = codes[at];
    pairs[2 * at + 1] = water[at];
  }
  if (lowestM > highestM) [lowestM, highestM] = [0, 0];
  return { metres, water, pairs, lowestM, highestM };
}
