// What the tour view would hand its panel for one of the sample's tours.
import { fmtDuration } from '../../client/core/language/measures.ts';
import { legs } from '../../client/route/document/read.ts';
import { summaryOf, type TourPage } from '../../client/tour/pages/tour-page.ts';
import { waysDown } from '../../client/tour/pages/ways-down.ts';
import { classifyGraphParts } from '../../client/tour/parts/by-slope.ts';
import { partKey } from '../../client/tour/parts/part.ts';
import { pagePhotos, photoSet } from '../../client/tour/photos/photo-set.ts';
import type { SentView } from './panel.page.ts';
import type { openSampleTours } from './sample-tours.ts';

/**
 * The same for whichever page is shown, so the panel has a hazard to draw even where the tour has
 * none.
 */
const HAZARDS = [
  {
    kind: 'caution',
    label: 'Gletscher',
    credit: 'ÖAV / DAV / AVS',
    quote: 'Spaltengefahr, Seil und Gurt mitnehmen.',
  },
];

export async function sampleView(
  tours: ReturnType<typeof openSampleTours>,
  page: TourPage,
): Promise<SentView> {
  const { base, fetchJSON } = tours;
  const { chain, document, sum, named } = await tours.open(page);
  // Its return value is not used: what matters is the change to `document` itself, which `partKey`
  // reads below. It therefore has to stay ahead of the returned record.
  classifyGraphParts(document, tours.heightAt);
  const photos = await photoSet({
    own: pagePhotos(page),
    placeId: page.dest ?? null,
    base,
    fetchJSON: (url) => fetchJSON(url),
  });
  // `over` is spread into pairs, as `SentView` asks. The selected way is the chain's own
  // `downKey`, so the button that is pressed fits the line that was measured.
  return {
    page,
    title: page.name_src ?? '',
    day: '2027-01-20',
    empty: false,
    waiting: false,
    generated: named,
    sum: { ...sum, over: [...sum.over] },
    timeText: fmtDuration(sum.seconds),
    parts: partKey(legs(document)),
    avyEstimated: false,
    notes: [],
    photos,
    hazards: HAZARDS,
    ways: { list: waysDown(page).list, selected: chain.downKey },
    summary: summaryOf(page),
  };
}
