// Why a part of the page does not open whose code comes when somebody first wants it.
import { t } from './language/i18n.ts';
import { isOutdated } from './load-module.ts';

interface PageState {
  readonly offline: boolean;
}

/** The page may know that it is offline where the device takes a dead link for a good one. */
export const isOffline = ({ offline }: PageState): boolean => offline || !navigator.onLine;

/** Nothing but a reload helps. */
export const OUTDATED = 'This page is out of date: reload it to open this part';

export function missingPart(
  page: PageState,
  otherwise = 'A part of this page could not be loaded',
): string {
  if (isOffline(page)) {
    return t('This part of the page needs a network connection the first time');
  }
  return t(isOutdated ? OUTDATED : otherwise);
}
