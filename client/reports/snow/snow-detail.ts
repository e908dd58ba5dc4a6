// What the snow is like, added to a snow report that is already saved.
import { button } from '../../core/dom.ts';
import type { SnowDetail } from '../record/field-report.ts';
import { chipRow, choices, createPages } from '../sheet/pieces.ts';
import type { Desk, View } from '../sheet/view.ts';

const QUALITY = choices(
  [1, '1 Crust'],
  [2, '2 Hard'],
  [3, '3 Heavy'],
  [4, '4 Good'],
  [5, '5 Light'],
);
const FIRM = choices(
  ['crust', 'Crust'],
  ['wind_packed', 'Wind-packed'],
  ['old_firm', 'Old firm'],
  ['unsure', 'Not sure'],
);
const WIND = choices(
  ['scoured', 'Scoured'],
  ['neutral', 'Neutral'],
  ['loaded', 'Loaded'],
  ['deep_drift', 'Deep drift'],
);
const SURFACE = choices(
  ['powder', 'Zuvere'],
  ['wind_affected', 'Wind-affected'],
  ['breakable_crust', 'Breakable crust'],
  ['rain_crust', 'Rain crust'],
  ['melt_freeze', 'Melt-freeze'],
  ['wet', 'Wet'],
  ['sharks', 'Sharks'],
);

/**
 * Holds every key as null, so that a detail spread over it has no undefined fields.
 */
const NOTHING: SnowDetail = { pow_quality: null, pow_on: null, surface: null, wind: null };

/**
 * The caller's leave is passed on untouched as the view's own hook. Choices live in this closure
 * until they are saved, so repaints and page turns keep them.
 */
export function createSnowDetail(desk: Desk, back: () => void, leave: () => void): View {
  // Picks up detail saved earlier, for editing. Spreading a missing one adds nothing, which leaves
  // all four answers null.
  let detail: SnowDetail = { ...NOTHING, ...desk.receipt()?.report.detail };
  const pages = createPages(desk, back);

  // Gives the pair that a chip row takes last: whether a word is chosen, and what a press does. A
  // second press on the chosen word clears it, so 4 pressed twice ends as null.
  function one<Key extends 'pow_quality' | 'pow_on' | 'wind'>(key: Key) {
    return [
      (word: SnowDetail[Key]) => detail[key] === word,
      (word: SnowDetail[Key]) => {
        detail = { ...detail, [key]: detail[key] === word ? null : word };
        desk.repaint();
      },
    ] as const;
  }

  // Several words may stand together. Taking away the last one gives null and not an empty list,
  // so "no answer" has one form: powder pressed twice goes from null to a list of one and back to
  // null.
  function toggleSurface(word: (typeof SURFACE)[number]['word']): void {
    const had = detail.surface ?? [];
    const has = had.includes(word) ? had.filter((each) => each !== word) : [...had, word];
    detail = { ...detail, surface: has.length > 0 ? has : null };
    desk.repaint();
  }

  async function save(): Promise<void> {
    try {
      // A false answer means that the sheet has closed meanwhile, and going back would then show a
      // screen again. On a failure the screen stays with its choices, so the save can be tried
      // once more.
      if (await desk.amend(detail)) back();
    } catch (error) {
      desk.toast(`could not save the report: ${(error as Error).message}`);
    }
  }

  return {
    leave,
    build: () => ({
      title: 'Add detail',
      ...pages.frame(button('Save detail', 'btn main', () => void save())),
      page: pages.isFirst()
        ? [
            chipRow('Pow quality', QUALITY, ...one('pow_quality')),
            chipRow('Pow sits on', FIRM, ...one('pow_on')),
            chipRow('Wind loading here', WIND, ...one('wind')),
          ]
        : [
            chipRow(
              'Surface (any that apply)',
              SURFACE,
              (word) => detail.surface?.includes(word) ?? false,
              toggleSurface,
            ),
          ],
    }),
  };
}
