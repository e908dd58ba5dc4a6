// Says that the address names no place, and offers those that it may have meant.
import { button, h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

const SHOWN_MS = 14_000;
const LONGEST = 60;

export type ShowNothingFound = (raw: string, suggestions: readonly PlaceRow[]) => void;

const asWords = (slug: string) =>
  slug
    .replace(/[-_~]+/g, ' ')
    .trim()
    .slice(0, LONGEST);

export function createNotFound(
  banner: HTMLElement,
  clock: Pick<Clock, 'after'>,
  goToPlace: (place: PlaceRow) => void,
): ShowNothingFound {
  let stopHiding: (() => void) | undefined;
  const hide = () => banner.classList.remove('on');

  return (raw, suggestions) => {
    const close = button('×', 'ub-x', hide);
    close.ariaLabel = t('Close');
    banner.replaceChildren(
      h('span', 'ub-m', t("Nothing found for '{name}'", { name: asWords(raw) })),
      ...(suggestions.length ? [h('span', 'ub-l', t('Did you mean'))] : []),
      ...suggestions.map((place) =>
        button(place.name, 'ub-s', () => {
          hide();
          goToPlace(place);
        }),
      ),
      close,
    );
    banner.classList.add('on');
    stopHiding?.();
    stopHiding = clock.after(SHOWN_MS, hide);
  };
}
