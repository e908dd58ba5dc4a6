import type { Page } from 'playwright-core';

/**
 * Before the search opens, which reads the tours' networks: once they have come, it leads to a page of theirs instead
 * of the place's own card.
 */
export const withoutTours = (page: Page): Promise<unknown> =>
  page.route('**/overlays/tourgraph/**', (route) => route.abort());
