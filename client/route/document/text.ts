// A tour as the text of its file.
import type { TourDocument } from './types.ts';
import { validate } from './validate.ts';

export const serialize = (document: TourDocument): string => JSON.stringify(document);

/** Throws with a message for the person. */
export function parse(text: string): TourDocument {
  const document = readJson(text);
  const [fault] = validate(document);
  if (fault) throw new Error(fault);
  return document as TourDocument;
}

function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('that file is not a Velmora route');
  }
}
