// Who mapped a tour, in its document: a phone that keeps it tells of them without the map's own files.
import { outsideLink } from '../../core/dom.ts';
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { isWebAddress } from '../../core/source-links.ts';
import type { MappedBy, TourDocument } from '../../route/document/types.ts';
import type { TourSource } from '../../tour/view/tour-record.ts';

export const mappedBy = ({ traverse, difficulty, credit }: TourSource): MappedBy => ({
  traverse,
  difficulty,
  credit: [...(credit?.childNodes ?? [])].map((part) => ({
    text: part.textContent ?? '',
    ...(part instanceof HTMLAnchorElement && { href: part.href }),
  })),
});

/** Null for a tour that somebody drew, or has made their own: each save of theirs counts up. */
export function sourceOf({ velmora }: TourDocument): TourSource | null {
  const { mapped, rev } = velmora;
  if (!isRecord(mapped) || rev > 1) return null;
  const credit = new DocumentFragment();
  for (const part of listOf(mapped.credit)) {
    const { text, href } = isRecord(part) ? part : {};
    credit.append(
      isWebAddress(asText(href)) ? outsideLink(asText(href), asText(text)) : asText(text),
    );
  }
  return { traverse: mapped.traverse === true, difficulty: asText(mapped.difficulty), credit };
}
