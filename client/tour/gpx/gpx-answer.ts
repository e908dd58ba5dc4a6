// What the worker that reads GPX files answers the page.
import { parseGpx } from '../../route/document/parse-gpx.ts';
import { fileText, type TextFile } from './file-text.ts';
import { gpxLegs } from './gpx-legs.ts';
import { outlineOf } from './gpx-outline.ts';

/** What a file may be read as: a line to show, or legs to edit. */
const READERS = {
  outline: (text: string) => outlineOf(parseGpx(text)),
  legs: gpxLegs,
};

export type GpxReading = keyof typeof READERS;
export type GpxRead<Reading extends GpxReading> = ReturnType<(typeof READERS)[Reading]>;

export interface GpxQuestion<Reading extends GpxReading = GpxReading> {
  readonly file: TextFile;
  readonly reading: Reading;
}

/** `refusal` is a message for the person; empty for a file that could not even be read. */
export type GpxAnswer<Reading extends GpxReading = GpxReading> =
  { readonly read: GpxRead<Reading> } | { readonly refusal: string };

export async function answerGpx<Reading extends GpxReading>({
  file,
  reading,
}: GpxQuestion<Reading>): Promise<GpxAnswer<Reading>> {
  try {
    return { read: READERS[reading](await fileText(file)) as GpxRead<Reading> };
  } catch (error) {
    // The reader's own words are for nobody: an element can be too long for it.
    return { refusal: error instanceof RangeError ? '' : (error as Error).message };
  }
}
