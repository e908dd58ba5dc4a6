// What the worker that reads tracks answers the page for a file.
import { parseGpx } from '../../route/document/parse-gpx.ts';
import { type GpxOutline, outlineOf } from './gpx-outline.ts';

/** The worker reads it itself: its text would take the page as long to hand over as to read. */
export interface TextFile {
  text(): Promise<string>;
}

/** `refusal` is a message for the person; empty for a file that could not even be read. */
export type GpxAnswer = { readonly outline: GpxOutline } | { readonly refusal: string };

export async function answerGpx(file: TextFile): Promise<GpxAnswer> {
  try {
    return { outline: outlineOf(parseGpx(await file.text())) };
  } catch (error) {
    // The reader's own words are for nobody: an element can be too long for it.
    return { refusal: error instanceof RangeError ? '' : (error as Error).message };
  }
}
