// What the worker that reads tracks answers the page for a file's text.
import { type ParsedGpx, parseGpx } from '../../route/document/parse-gpx.ts';

/** `refusal` is a message for the person. */
export type GpxAnswer = { readonly parsed: ParsedGpx } | { readonly refusal: string };

export function answerGpx(text: string): GpxAnswer {
  try {
    return { parsed: parseGpx(text) };
  } catch (error) {
    return { refusal: (error as Error).message };
  }
}
