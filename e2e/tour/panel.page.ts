// Runs in the page: the panel of a published tour in its place on the map, with its profile beside it.
import { SERVICES_ID, type Services } from '../../client/core/services.ts';
import { pageCredit } from '../../client/tour/pages/page-credit.ts';
import type { TourPage } from '../../client/tour/pages/tour-page.ts';
import { profileStrip } from '../../client/tour/strip/profile-strip.ts';
import type { TourSummaryRecord } from '../../client/tour/summary.ts';
import { createTourPanel } from '../../client/tour/view/tour-panel.ts';
import type { TourViewRecord } from '../../client/tour/view/tour-record.ts';
import { tourRow } from '../../client/tour/view/tour-row.ts';
import { show as showPage } from '../app/example.page.ts';
import { madeUpTour } from './made-up-tour.ts';

/** As it travels to the page. */
export interface SentView extends Omit<TourViewRecord, 'sum' | 'source'> {
  /**
   * The whole page travels, since `source` is left out above and is worked out from it in
   * `render`.
   */
  readonly page: TourPage;
  /**
   * Pairs instead of a Map, which JSON would turn into an empty object. `render` builds the Map
   * again from them.
   */
  readonly sum: Omit<TourSummaryRecord, 'over'> & { readonly over: readonly [number, number][] };
}

export async function show(ground: string, services: Services, sent: SentView): Promise<void> {
  // Comes first, because the elements looked up by id below are taken to exist without a check.
  await showPage(ground, 'sheetMeasure');
  const settings = document.createElement('script');
  settings.type = 'application/json';
  settings.id = SERVICES_ID;
  settings.textContent = JSON.stringify(services);
  document.head.append(settings);

  const element = (id: string) => document.getElementById(id)!;
  const { page, sum, ...view } = sent;
  // The one thing that changes after the start. It is kept apart from the sent view, which stays
  // as it came, and is laid over it at each render.
  let selected = view.ways?.selected ?? null;
  const panel = createTourPanel(
    element('measureBody'),
    element('measureHead').querySelector<HTMLElement>('.ttl')!,
    {
      edit() {},
      download() {},
      note() {},
      variant() {},
      way(key) {
        // The choice is stored before drawing, since `render` reads it from the outer variable.
        // The other actions do nothing.
        selected = key;
        render();
      },
    },
  );
  function render(): void {
    // Built anew each time, so the panel and the row beside it are drawn from one and the same
    // record.
    const record: TourViewRecord = {
      ...view,
      sum: { ...sum, over: new Map(sum.over) },
      source: {
        traverse: page.shape?.includes('traverse') ?? false,
        difficulty: '',
        credit: pageCredit(page),
      },
      ways: view.ways && { ...view.ways, selected },
    };
    panel.renderTour(record);
    element('tourRow').replaceChildren(...tourRow(record));
  }
  render();

  const strip = profileStrip();
  // Claimed and filled under the same key. The profile is a made-up one, so its figures do not
  // follow the tour that was sent.
  strip.claim('tour', { modes: true, onFollow: () => {} });
  strip.set('tour', madeUpTour());
  element('measureProfile').append(strip.el);
}
