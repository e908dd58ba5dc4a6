// Heights and land cover as the page reads them over the network.
import { fetchBytes, fetchJSON, fetchText } from '../../core/net/fetches.ts';
import { type GreyPicture, readGreyPng } from '../../core/raster/grey-png.ts';
import { nq } from '../../core/raster/nq.ts';
import type { LandcoverReads } from './landcover-release.ts';
import type { GroundReads } from './terrain-release.ts';

export const publishedGround: GroundReads & LandcoverReads = {
  raster: (url, request) => nq.load(url, request),

  text: (url) => fetchText(url, '', { silent: true }),

  json: (url) => fetchJSON(url, '', { silent: true }),

  async greyPicture(url) {
    const file = await fetchBytes(url, 'land cover');
    // When the PNG reader answers null, the same bytes are decoded by the browser instead.
    return (await readGreyPng(file)) ?? (await drawnGreys(file));
  },
};

/**
 * Draws the picture at its own size and keeps one byte a pixel, by rows from the top.
 */
async function drawnGreys(file: Uint8Array<ArrayBuffer>): Promise<GreyPicture> {
  // The samples are class numbers, not colours: blending with alpha or converting the colour space
  // could turn one class into another.
  const picture = await createImageBitmap(new Blob([file]), {
    premultiplyAlpha: 'none',
    colorSpaceConversion: 'none',
  });
  const { width: w, height: h } = picture;
  try {
    const context = new OffscreenCanvas(w, h).getContext('2d', { willReadFrequently: true });
    if (!context) throw new Error('no 2D canvas');
    context.drawImage(picture, 0, 0);
    const { data } = context.getImageData(0, 0, w, h);
    // Canvas data holds four bytes a pixel, red first: pixel 2 is read from byte 8.
    return { u8: Uint8Array.from({ length: w * h }, (_, at) => data[4 * at]), w, h };
  } finally {
    // Frees the bitmap also when no context is had or drawing throws.
    picture.close();
  }
}
