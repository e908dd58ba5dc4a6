// An avalanche that has released: how big, when, and where the observer is.
import type { SlideAnswer } from '../record/field-report.ts';
import { chipRow, choices, createPages, sendButton } from '../sheet/pieces.ts';
import { testChip } from '../sheet/test-chip.ts';
import type { Desk, Form, View } from '../sheet/view.ts';

const SIZE = choices(
  ['small', 'Small', 'a sluff'],
  ['medium', 'Medium', 'could bury a person'],
  ['large', 'Large', 'could bury a car'],
  ['very_large', 'Very large', 'bigger than that'],
);
const WHEN = choices(['today', 'Today'], ['yesterday', 'Yesterday'], ['older', 'Older']);
const WHERE = choices(
  ['start_zone', 'Start zone'],
  ['track', 'Track'],
  ['debris', 'Debris'],
  ['seen', 'Seeing it from here'],
);
const TRIGGER = choices(['natural', 'Natural'], ['person', 'A person'], ['unsure', 'Not sure']);

/**
 * Two pages share one set of answers: size and time first, then place and trigger. Nothing is
 * checked until the form is filed, and only the trigger may stay open.
 */
export function createSlide(desk: Desk, back: () => void): View {
  let told: Partial<SlideAnswer> = {};
  const pages = createPages(desk, back);

  const form: Form = {
    error: '',
    answer() {
      // A trigger not chosen becomes null here and does not hold up the report. Small, today and
      // seen are enough.
      const { size, when, where, trigger = null } = told;
      if (size && when && where) return { kind: 'avy_slid', avy: { size, when, where, trigger } };
      form.error = 'Size, when and where are needed';
      return null;
    },
  };

  // Makes the last two arguments of a chipRow for one question: whether a word is chosen, and what
  // a tap on it does. The key ties the words to the right field of the answer.
  function one<Key extends keyof SlideAnswer>(key: Key) {
    return [
      (word: SlideAnswer[Key]) => told[key] === word,
      (word: SlideAnswer[Key]) => {
        told = { ...told, [key]: word };
        form.error = '';
        // The second of the two answers turns the page by itself, in whichever order they come.
        // Changing the size later, with the time known, also leads on to page two. On page two
        // itself this stays on the same page.
        if (told.size && told.when) pages.turnTo(2);
        else desk.repaint();
      },
    ] as const;
  }

  return {
    build: () => ({
      title: 'It already slid here',
      ...pages.frame(sendButton('Send observation', () => void desk.file(form))),
      page: pages.isFirst()
        ? [chipRow('How big', SIZE, ...one('size')), chipRow('When', WHEN, ...one('when'))]
        : [
            chipRow('Where are you', WHERE, ...one('where')),
            chipRow('What set it off (optional)', TRIGGER, ...one('trigger')),
            testChip(desk),
          ],
      error: form.error,
    }),
  };
}
