// Signs that are known by their letters.
import type { SignFace } from './sign-face.ts';

/** In elevenths of the radius, by how many letters there are. */
const SIZES = [14.5, 10.5];

export const letterFace = (letters: string, ring: string): SignFace => ({
  name: letters,
  ring,
  ringPx: 1.5,
  symbol(pen) {
    pen.font = `600 ${SIZES[letters.length - 1]}px "IBM Plex Sans", system-ui, sans-serif`;
    pen.textAlign = 'center';
    // Capitals stand in the middle by their own height, not by that of the whole font.
    const { actualBoundingBoxAscent: height } = pen.measureText(letters);
    pen.fillText(letters, 0, height / 2);
  },
});
