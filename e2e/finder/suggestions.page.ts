// Runs in the page: the suggested tours alone, over a network of three tours.
import { h } from '../../client/core/dom.ts';
import { dayTable } from '../../client/finder/core/day-records.ts';
import { graphRows } from '../../client/finder/places/graph-rows.ts';
import {
  createSuggestedTours,
  type SuggestionSource,
} from '../../client/finder/suggestions/suggested-tours.ts';

const rows = graphRows(
  {
    fields: ['id', 'kind', 'name', 'lon', 'lat'],
    items: ['a', 'b', 'c'].map((id) => [id, 'tour', `Tour ${id}`, 11, 47]),
  },
  'tirol',
);

export interface Day
  extends Pick<SuggestionSource, 'isChecked' | 'isDayPartial'>,
    Partial<Pick<SuggestionSource, 'rows' | 'isPartial'>> {
  /** The ranking's word for each tour; null for a day without a ranking. */
  readonly states: readonly string[] | null;
}

function sourceOf({ states, ...day }: Day): SuggestionSource {
  const ranking = states && {
    fields: ['st', 'score', 'avy_lvl', 'avy_src'],
    tours: Object.fromEntries(
      rows.tourRows.map(({ id }, i) => [id, [states[i], 50 + i, 3, 'bulletin']]),
    ),
  };
  return {
    rows,
    day: dayTable(ranking, null, day.isChecked),
    valleys: [],
    isPartial: false,
    ...day,
  };
}

/** What stands under the panel's title, line by line, once each of these has been published for the day. */
export async function suggested(...published: Day[]): Promise<readonly string[]> {
  const panel = h('div');
  document.body.replaceChildren(panel);
  let source: SuggestionSource | null = null;
  const none = () => {};
  const suggestions = createSuggestedTours({
    panel,
    clock: { ticksMs: () => 0 },
    date: () => '2027-01-20',
    geo: () => [11, 47],
    source: async () => source as SuggestionSource,
    publishedTours: async () => [{ name: 'Shared', slug: 's', at: null }],
    more: none,
    onClose: none,
    openPublishedTour: none,
    openPlace: none,
    openTour: none,
  });
  for (const day of published) {
    source = sourceOf(day);
    suggestions.setOn(true);
    suggestions.renew();
    while (panel.ariaBusy) await new Promise((done) => setTimeout(done));
  }
  return [...panel.querySelectorAll('p, .sr > .n, .sr > .m')].map((each) => each.textContent);
}
