// Tells whoever keeps tours on the device of one that was opened or saved.
import { serialize } from '../../route/document/text.ts';
import { fileName } from '../../route/document/title.ts';
import type { TourDocument } from '../../route/document/types.ts';

/** `file`: its name on the person's device, or on the site for a link. */
export function tellKeepers(
  reason: 'save' | 'open' | 'link',
  doc: TourDocument,
  file: string | null,
): void {
  const detail = { reason, file, doc, text: serialize(doc), name: fileName(doc) };
  dispatchEvent(new CustomEvent('velmora:tour', { detail }));
}
