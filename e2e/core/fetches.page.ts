// Runs in the page: plain reads as their callers see them, in plain data.
import { fetchVec, sched } from '../../client/core/net/downloads.ts';
import {
  fetchBytes,
  fetchImageBitmap,
  fetchJSON,
  type ReadMeta,
} from '../../client/core/net/fetches.ts';
import { net } from '../../client/core/net/net.ts';

export async function bytes(url: string) {
  const meta: ReadMeta = {};
  try {
    const read = await fetchBytes(url, '', { meta });
    return { length: read.length, meta };
  } catch (error) {
    const { message, status } = error as Error & { status?: number };
    return { message, status, meta };
  }
}

export const json = (url: string) => fetchJSON(url);

/** The picture's size and first pixel, over a backdrop whose right half is this colour. */
export async function picture(url: string, { maxPx = 0, backdrop = '', isBroken = false } = {}) {
  let closed = 0;
  const under = async () => {
    if (isBroken) throw new Error('no backdrop');
    const src = new OffscreenCanvas(20, 10);
    const context = src.getContext('2d');
    if (!context) throw new Error('no 2D canvas');
    context.fillStyle = backdrop;
    context.fillRect(10, 0, 10, 10);
    return { src, sx: 10, sy: 0, sw: 10, sh: 10, close: () => closed++ };
  };
  const bitmap = await fetchImageBitmap(url, 0, 'picture', maxPx, under);
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  const pixel = [...(context?.getImageData(0, 0, 1, 1).data ?? [])];
  return { size: [bitmap.width, bitmap.height], pixel, closed, inFlight: net.files.size };
}

/** Two callers wait for a vector file behind others; the first loses interest meanwhile. */
export async function shareVector(url: string, others: string[], release: string) {
  const before = others.map((other) => fetchVec(other));
  let isWanted = true;
  const first = fetchVec(url, '', { alive: () => isWanted });
  const second = fetchVec(url);
  isWanted = false;
  const { dropped, queued } = sched.resort();
  await fetch(release);
  await Promise.all(before);
  return { dropped, queued, answers: await Promise.all([first, second]) };
}
