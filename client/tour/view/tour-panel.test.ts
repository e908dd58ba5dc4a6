/*
 * Checks the words that the tour panel, the row below the map and two number helpers bring out,
 * without a browser. A stubbed `document` hands out `FakeElement` objects, `panelOf` sets up a
 * panel on one of them with mocked acts, and most tests spread their changes over the shared
 * `view` record, render it and read the result back through `texts()`. Since `view` and `way`
 * serve many tests, they are to be copied with changes and not written to. A test that renders
 * twice with one panel also exercises what the panel remembers from the time before.
 */
import { expect, test, vi } from 'vitest';
import type { WayDown } from '../pages/ways-down.ts';
import type { TourSummaryRecord } from '../summary.ts';
import { createTourPanel } from './tour-panel.ts';
import type { TourViewRecord } from './tour-record.ts';
import { tourRow } from './tour-row.ts';
import { legHeights, steepShare } from './tour-rows.ts';

/** As much of an element as the panel uses. */
class FakeElement {
  children: (FakeElement | string)[] = [];
  parentElement: FakeElement | null = null;
  /**
   * Holds one listener, whatever event it was added for; a second would replace the first. Being
   * set is also how the tests tell an element that can be pressed.
   */
  click: ((event: object) => void) | null = null;
  readonly classList = { add() {} };
  readonly style = {};

  /**
   * The parent has to be set, because `renderTour` keeps the old content only while its
   * `parentElement` is still the body. Without this every render would count as new.
   */
  append(...children: (FakeElement | string)[]): void {
    for (const child of children) if (child instanceof FakeElement) child.parentElement = this;
    this.children.push(...children);
  }
  /**
   * Elements that are taken out keep their old `parentElement`, unlike in a browser. The panel
   * asks only about the one it put in last, so this does not show.
   */
  replaceChildren(...children: (FakeElement | string)[]): void {
    this.children = [];
    this.append(...children);
  }
  addEventListener(_: string, listener: (event: object) => void): void {
    this.click = listener;
  }
  querySelector(): null {
    return null;
  }
  /**
   * With no `details` found, the loop in `renderTour` that carries over what was unfolded has no
   * turns here.
   */
  querySelectorAll(): [] {
    return [];
  }
  /**
   * `renderTour` compares this with the last one to decide whether to replace anything. Here it is
   * made of words alone, so a change of a class or of `ariaPressed` counts as no change.
   */
  get outerHTML(): string {
    return this.texts().join('\n');
  }
  /** One for each element that has words of its own. */
  texts(): string[] {
    // Strings of one element are run together without a space, and come before the words of its
    // children even where they stand after them. An element with no words, or only empty ones,
    // adds no entry.
    const own = this.children.filter((child) => typeof child === 'string').join('');
    const inner = this.children.flatMap((child) =>
      typeof child === 'string' ? [] : child.texts(),
    );
    return own ? [own, ...inner] : inner;
  }
  /**
   * Without the element itself, parents before their children, so that `find` meets the outer of
   * two nested matches first.
   */
  all(): FakeElement[] {
    return this.children.flatMap((child) =>
      typeof child === 'string' ? [] : [child, ...child.all()],
    );
  }
}
// There is no `activeElement` on this stub, so `twinOf` gets undefined and gives up at once.
// Static imports run before this line: the stub serves only elements that are made later.
vi.stubGlobal('document', { createElement: () => new FakeElement() });

const way: WayDown = {
  key: 'own:0',
  origin: 'own',
  to: 'hut:1',
  name: 'North gully',
  conns: ['1'],
  evidence: 'recorded',
  records: 3,
};
/**
 * Its slope risk reads "– · high*": nothing is rated on the route itself, `under` is high, and
 * `avyEstimated` adds the star. With no `danger`, `unsearched` or `isPartUnrated` given, the
 * search counts as whole.
 */
const view: TourViewRecord = {
  title: 'Ridge',
  empty: false,
  waiting: false,
  timeText: '5 h',
  avyEstimated: true,
  closed: 'Karbahn: Closed.',
  cliff: 'A slide would go over a cliff.',
  notes: [{ id: 'a', text: 'Spring' }],
  ways: { list: [way], selected: null },
  sum: {
    length: 12_340,
    up: 1200,
    liftUp: 0,
    down: 1150,
    hmax: 3000,
    hmin: 1800,
    seconds: 18_000,
    legs: [{ kind: 'ski', n: 2, up: 0, down: 1150, length: 6000 }],
    steepest: 36,
    over: new Map([[30, 0.25]]),
    avy: { on: null, under: 'high', read: true },
  },
};

/**
 * New mocks and a new panel for each call, so that neither recorded calls nor remembered content
 * pass from one test to the next.
 */
function panelOf() {
  const body = new FakeElement();
  const acts = { edit: vi.fn(), download: vi.fn(), note: vi.fn(), way: vi.fn(), variant: vi.fn() };
  const [bodyElement, head] = [body, new FakeElement()] as unknown as HTMLElement[];
  return { body, acts, panel: createTourPanel(bodyElement!, head!, acts) };
}

test('tells a tour in numbers, and hands on what is pressed', () => {
  const { body, acts, panel } = panelOf();
  panel.renderTour(view);
  const texts = body.texts();
  expect(texts).toEqual(expect.arrayContaining(['12.3 km', '↑ 1,200 m', '↓ 1,150 m', '≈ 5 h']));
  expect(texts).toEqual(
    expect.arrayContaining([
      '↓ 1,150 m · 6.00 km',
      '36°',
      '25\u00a0%',
      '– · high*',
      'Karbahn: Closed.',
      'A slide would go over a cliff.',
    ]),
  );
  // The text must be the whole of one entry of `texts()`, not a part of it. The event needs
  // `stopPropagation`, which the button's listener calls before it runs the act.
  const press = (text: string) =>
    body.all().find((element) => element.click && element.texts().includes(text))!.click!({
      stopPropagation() {},
    });
  press('North gully');
  press('Spring');
  expect([acts.way.mock.calls, acts.note.mock.calls]).toEqual([[['own:0']], [['a']]]);
});

test('the variants of a tour can be chosen, and say when their author would take them', () => {
  const { body, panel, acts } = panelOf();
  const of = { colour: '#fff', on: false };
  const main = { ...of, id: 'A', letter: 'A', text: 'main route', condition: '', on: true };
  const other = {
    ...of,
    id: 'B',
    letter: 'B',
    text: 'alternative descent',
    condition: 'if <b>windy</b>',
  };
  // One variant alone is no choice, so `variantsOf` leaves the list out until there are two.
  panel.renderTour({ ...view, variants: [main] });
  expect(body.texts().join()).not.toContain('main route');
  panel.renderTour({ ...view, variants: [main, other] });
  const texts = body.texts();
  // The condition is plain text: its angle brackets must come out as they were typed.
  expect(texts).toEqual(expect.arrayContaining(['A · main route', 'if <b>windy</b>']));
  body
    .all()
    .find((element) => element.click && element.texts().includes('B · alternative descent'))!
    .click!({ stopPropagation() {} });
  expect(acts.variant.mock.calls).toEqual([['B']]);
});

// Skiing and walking down put the descent first. The lesser direction is told for 426 m beside
// 2,002 m, but not for the 0.4 m of the skin leg or the 90 m of the lift. Heights that are not
// known give a dash, never "NaN".
test.each([
  ['ski', 426, 2002, '↓ 2,002 ↑ 426 m'],
  ['skin', 1200, 0.4, '↑ 1,200 m'],
  ['walk', 30, 250, '↓ 250 ↑ 30 m'],
  ['lift', 1100, 90, '↑ 1,100 m'],
  ['ski', Number.NaN, Number.NaN, '↓ –'],
] as const)('%s legs that climb %d m and descend %d m read "%s"', (kind, up, down, text) => {
  expect(legHeights({ kind, up, down })).toBe(text);
});

test('of a route that is searched in part warnings are told, and no all-clear', () => {
  const { body, panel } = panelOf();
  // Gives a pair: the words among the key numbers, then those of the full row further down. `sum`
  // is spread last, so that `known` cannot replace the danger under test.
  const told = (
    avy: TourSummaryRecord['avy'],
    danger: TourViewRecord['danger'],
    known: Partial<TourViewRecord> = {},
  ) => {
    const sum = { ...view.sum!, avy };
    panel.renderTour({ ...view, avyEstimated: false, danger, ...known, sum });
    const texts = body.texts();
    // In the key numbers, and in full below.
    const [first, last] = [texts.indexOf('slope risk'), texts.lastIndexOf('slope risk')];
    // The key number ends where the heading of the notes begins. In the full row the place it is
    // told of comes between the label and the words, hence the step of two.
    return [texts.slice(first + 1, texts.indexOf('notes')).join(' · '), texts[last + 2]];
  };
  // `read` is true in all three, which makes an unfinished search read "searched in part" and not
  // "not searched". The other two add a greater danger above the route.
  const low = { on: { key: 'low', label: 'low' }, under: null, read: true };
  const elevated = { ...low, under: 'elevated' } as const;
  const high = { ...low, under: 'high' } as const;
  const alike = (text: string) => [text, text];
  expect(told(low, 'known')).toEqual(['low', 'low · none directly above']);
  expect(body.texts()).toContain(' on the route · above it');
  // "low" is no warning, so `slopeRisk` drops it once the search is not whole. Nothing is left
  // above the route either, and only the reason is told.
  expect(told(low, 'unread')).toEqual(alike('searched in part'));
  // Or "searched in part" would be read as told of the slopes above alone.
  expect(body.texts()).toContain(' on the route and above it');
  const isPartUnrated = true;
  expect(told(low, 'known', { isPartUnrated })).toEqual(alike('rated in part'));
  // "high" is the last of the classes: nothing can be worse, so it goes without "at least", though
  // the reason still follows in full.
  expect(told(high, 'known', { isPartUnrated })).toEqual(['high', 'high · rated in part']);
  // One steep slope is enough, and may lie in any gap or between heights that are far apart.
  for (const [known, why] of [
    [{ isGroundUnread: true }, 'searched in part'],
    [{ unsearched: ['Only coarse heights'] }, 'searched roughly'],
  ] as const) {
    expect(told(low, 'known', known)).toEqual(alike(why));
    expect(told(elevated, 'known', known)).toEqual(alike(`at least elevated · ${why}`));
    expect(told(high, 'known', known)).toEqual(['high', `high · ${why}`]);
  }
  // While the search runs, that is the reason given, before any other.
  expect(told(low, 'reading')).toEqual(alike('reading …'));
  expect(told(elevated, 'reading')).toEqual(alike('at least elevated · reading …'));
  expect(told(high, 'unread')).toEqual(['high', 'high · searched in part']);
  // Where a part is unrated, that outweighs rough heights: the second case has both and must still
  // not read "searched roughly".
  const none = alike('not rated here');
  expect([
    told({ ...low, on: null }, 'known', { isPartUnrated }),
    told({ ...low, on: null }, 'known', { isPartUnrated, unsearched: ['Only coarse heights'] }),
  ]).toEqual([none, none]);
  expect(body.texts()).toContain('Avalanche danger unknown');
});

// The day of publishing wins where both are known. Ten o'clock UTC falls on the same calendar day
// from UTC−10 to UTC+13, so the words do not hang on the zone of the machine there.
test.each([
  [{ created: '2026-12-20T10:00:00Z' }, 'created on 20 Dec 2026'],
  [
    { created: '2026-12-20T10:00:00Z', published: '2026-12-26T10:00:00Z' },
    'published on 26 Dec 2026',
  ],
])('no day under the name passes for that of the tour: %j', (days, words) => {
  const { body, panel } = panelOf();
  panel.renderTour({ ...view, ...days });
  expect(body.texts()).toContain(words);
});

// The half that was searched is added to the place that the slope risk is told of, while the
// levels of both halves are listed. The footnote on the star is there because `view` has
// `avyEstimated` set.
test('tells the danger levels along the route, and for which half of the day it was searched', () => {
  const { body, panel } = panelOf();
  const halves = [
    { half: 'morning', level: 2, warnings: [] },
    { half: 'afternoon', level: 4, warnings: [] },
  ] as const;
  const danger = { level: 4, halves };
  const levels = { danger, about: 'Bulletin' };
  panel.renderTour({ ...view, levels, half: 'morning', day: '2026-12-27' });
  expect(body.texts()).toEqual(
    expect.arrayContaining([
      'Avalanche danger on Sun 27 Dec',
      'In the morning: level 2 (moderate)',
      'In the afternoon: level 4 (high)',
      'Bulletin',
      ' on the route · above it · Sun 27 Dec in the morning',
      '* the Velmora estimate where there is no bulletin',
    ]),
  );
});

test.each([
  ['2026-01-20', ['300 days ago: not today’s danger']],
  ['2026-11-16', []],
  ['2026-11-17', []],
])('the danger of %s says so where that day is over', (day, words) => {
  // Only `Date` is faked, and real timers go on running. From 20 January to 16 November 2026 are
  // 300 days; the same day and the next one get no such words.
  vi.useFakeTimers({ now: Date.parse('2026-11-16T12:00:00Z'), toFake: ['Date'] });
  const { body, panel } = panelOf();
  const levels = { danger: { level: 3, halves: [] }, about: '' };
  panel.renderTour({ ...view, levels, day });
  // Before the check, so that a failing one does not leave the faked clock to the tests after it.
  vi.useRealTimers();
  expect(body.texts().filter((text) => text.includes('not today'))).toEqual(words);
});

test('avalanche problems are told by half of the day, and once where both halves have the same', () => {
  const { body, panel } = panelOf();
  const told = (early: readonly string[], late: readonly string[]) => {
    const halves = [
      { half: 'morning', level: 2, warnings: early },
      { half: 'afternoon', level: 3, warnings: late },
    ] as const;
    panel.renderTour({ ...view, levels: { danger: { level: 3, halves }, about: '' } });
    const texts = body.texts();
    // Cuts out what stands between the morning's level and the row of the steepest stretch, so
    // that the order of levels and problems is checked too.
    return texts.slice(
      texts.findIndex((text) => text.startsWith('In the morning')),
      texts.indexOf('steepest stretch'),
    );
  };
  const [early, late] = [
    'In the morning: level 2 (moderate)',
    'In the afternoon: level 3 (considerable)',
  ];
  expect(told(['wind slab'], ['wind slab'])).toEqual([early, late, 'All day: ', 'wind slab']);
  expect(told(['wind slab'], ['wet snow', 'wind slab'])).toEqual([
    early,
    'Wind slab',
    late,
    'Wet snow · wind slab',
  ]);
});

test('of ground that is not all read, the steepest and the most dangerous may be yet to come', () => {
  const { body, panel } = panelOf();
  const told = (level: number) => {
    const levels = { danger: { level, halves: [] }, about: 'Bulletin' };
    panel.renderTour({ ...view, levels, isGroundUnread: true });
    return body.texts();
  };
  expect(told(2)).toEqual(
    expect.arrayContaining(['Along the line: at least level 2 (moderate)', 'at least 36°']),
  );
  // Level 5 is the top of the scale, so unread ground cannot raise it and "at least" falls away.
  expect(told(5)).toContain('Along the line: level 5 (very high)');
});

test('tells of ground and hazards that are not known, and takes no part of a route for the whole', () => {
  const { body, panel } = panelOf();
  const generated = { title: 'Ski tour · easy', tip: '', level: null };
  const source = { traverse: false, difficulty: '', credit: null };
  const low = { on: { key: 'low', label: 'low' }, under: null, read: true };
  const sum = { ...view.sum!, avy: low };
  // The share is rounded down: 0.416 reads 41 %, not 42 %. It also makes `aboutOf` drop the
  // generated name, whose "easy" would speak for ground that nobody has read.
  const ground = { groundShare: 0.416, isGroundUnread: true };
  panel.renderTour({ ...view, source, generated, sum, ...ground, areHazardsUnread: true });
  const text = body.texts().join(' ');
  expect(text).toContain('known along 41 % of this route only');
  expect(text).toContain('Not all hazards on this tour could be read.');
  expect(text).not.toContain('easy');
  expect(text).toContain('slope risk searched in part');
});

test('of a tour whose ground is missing, the row below the map tells neither climb nor time', () => {
  const sum = { ...view.sum!, up: Number.NaN, seconds: Number.NaN };
  const { body } = panelOf();
  // The row's elements are put into a body only to read their words. Of the unknown numbers the
  // climb stays as a dash, and the time is left out.
  body.replaceChildren(...(tourRow({ ...view, sum, timeText: '–' }) as unknown as FakeElement[]));
  expect(body.texts()).toEqual(['Ridge', '↑ –']);
});

test('the notes of a tour are counted beside its known hazards', () => {
  const { body, panel } = panelOf();
  const hazards = [{ kind: 'crevasse' }, { kind: 'cornice' }];
  // A plus marks a count that may be too small. With no list at all there is no number to give, so
  // it says "not read".
  for (const [known, count] of [
    [{ hazards }, '2'],
    [{ hazards, areHazardsUnread: true }, '2+'],
    [{ areHazardsUnread: true }, 'not read'],
  ] as const) {
    panel.renderTour({ ...view, ...known });
    const texts = body.texts();
    const from = texts.indexOf('known hazards');
    expect(texts.slice(from, from + 4)).toEqual(['known hazards', count, 'notes', '1']);
  }
});

test('no count of hazards passes for an all-clear', () => {
  const { body, panel } = panelOf();
  // An empty list is left out altogether, since a "0" would read as if the route had been found
  // free of hazards.
  panel.renderTour({ ...view, notes: [], hazards: [] });
  expect(body.texts()).not.toContain('known hazards');
  panel.renderTour({ ...view, notes: [], hazards: [], areHazardsUnread: true });
  expect(body.texts()).toEqual(expect.arrayContaining(['known hazards', 'not read']));
});

test('stays as it is while it would read the same, and tells only the name of a tour on its way', () => {
  const { body, panel } = panelOf();
  panel.renderTour(view);
  const [shown] = body.children;
  panel.renderTour({ ...view });
  // `toBe` asks for the very same element. The record handed in is a new object, so it is the
  // equal content that keeps the old one in place.
  expect(body.children[0]).toBe(shown);
  const awaited = { ...view, sum: null, notes: [], avyEstimated: false, waiting: true };
  panel.renderTour(awaited);
  // The placeholder has no words of its own, so only the name and the state are left. A reason in
  // `unread` takes the place of "reading …".
  expect(body.texts()).toEqual(['Ridge', 'reading …']);
  panel.renderTour({ ...awaited, unread: 'no connection' });
  expect(body.texts()).toEqual(['Ridge', 'no connection']);
});

// 0.45 % would round to nothing, yet there is steep ground, hence "<1 %". Only a true zero reads 0
// %, and from half a percent on it is rounded up to 1 %.
test.each([
  // 45 m of 10 km.
  [0.0045, '<\u00a01\u00a0%'],
  [0.005, '1\u00a0%'],
  [0, '0\u00a0%'],
  [Number.NaN, '–'],
])('a share of %d on steep ground reads "%s"', (share, text) =>
  expect(steepShare(share)).toBe(text),
);
