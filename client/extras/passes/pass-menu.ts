// Where a ski pass is chosen, and what is said of the one that is.
import { outsideLink } from '../../core/dom.ts';
import { locale, number, t } from '../../core/language/i18n.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { Clock } from '../../core/runtime.ts';
import { isWebAddress } from '../../core/source-links.ts';
import { type ChosenPass, NO_PASS } from './chosen-pass.ts';
import { type Choice, createCombobox } from './combobox.ts';
import { dateText, type Pass, titleOf } from './pass.ts';
import type { ListedPass, SkiPasses } from './ski-passes.ts';

export interface PassMenuParts {
  /** Holds `.pass-note`, `.pass-pick` and `.pass-info`. */
  readonly row: HTMLElement;
  readonly clock: Pick<Clock, 'after' | 'nextFrame'>;
  readonly passes: Pick<SkiPasses, 'listPasses'>;
  readonly chosen: Pick<ChosenPass, 'id' | 'pass' | 'hasFailed'>;
  arePistesOn(): boolean;
  choose(id: string): void;
}

export interface PassMenu {
  /**
   * Shows `chosen` and the list as they are at the call. Nothing here watches them, so it has to
   * be called after each change of choice, pass or pistes.
   */
  paint(): void;
  /** Reads the list, unless it is there, for as long as it takes. */
  opened(): Promise<void>;
}

const isListOfLifts = ({ kind }: ListedPass) => kind === 'lifts';

/** Those without a region come last. */
function passChoices(listed: readonly ListedPass[], chosenId: string): Choice[] {
  const countries = new Intl.DisplayNames(locale, { type: 'region' });
  // Another text than a code throws: one pass would take all others from the list.
  const nameOf = (code = '') => (/^[a-z]{2}$/i.test(code) ? countries.of(code) : code);
  // True also before the list has been read. The choice then gets an entry labelled with its bare
  // id, as the combobox would show an empty field for a value that is not among its choices.
  const isMissing = chosenId !== NO_PASS && !listed.some(({ id }) => id === chosenId);
  const passes = isMissing ? [...listed, { id: chosenId, file: '', name: chosenId }] : listed;
  const choices = passes.map((pass) => {
    const country = nameOf(pass.country);
    const group = [pass.region, country].filter(Boolean).join(' · ');
    return {
      id: pass.id,
      label: pass.name,
      meta: isListOfLifts(pass) ? t('lifts without scanners') : pass.season,
      group: group || t('Other'),
      keywords: [pass.short, pass.keywords].flat().join(' '),
      order: group && `${country ?? ''} ${pass.region ?? ''}`,
    };
  });
  const place = ({ order }: { order: string }) => order || '\uffff';
  choices.sort(
    (a, b) => place(a).localeCompare(place(b), locale) || a.label.localeCompare(b.label, locale),
  );
  // Put in front after sorting, and without a group, so it stands first and under no heading.
  return [{ id: NO_PASS, label: t('Show all'), keywords: t('no ski pass') }, ...choices];
}

/** With a link to the official list. */
function aboutPass(pass: Pass): (Node | string)[] {
  const { url, checked, perLift } = pass;
  const date = dateText(checked);
  if (perLift) {
    const upkeep = t(
      'Kept by hand from what volunteers report, list last reviewed {date}: not an official list, and a lift can start scanning at any time.',
      { date },
    );
    return [`${pass.note()} ${upkeep}`];
  }
  const text = t(
    '{pass}: ski areas it does not cover are grey. Official list checked {date}; check with the resort before you buy.',
    { pass: titleOf(pass), date },
  );
  return isWebAddress(url) ? [text, ' ', outsideLink(url, t('Official list'))] : [text];
}

export function createPassMenu(parts: PassMenuParts): PassMenu {
  const { row, clock, passes, chosen, arePistesOn, choose } = parts;
  // The selectors stand in the order of the names on the left, and `row` must hold all three: the
  // cast hides a null.
  const [pick, note, info] = ['.pass-pick', '.pass-note', '.pass-info'].map(
    (part) => row.querySelector<HTMLElement>(part) as HTMLElement,
  );
  let listed: readonly ListedPass[] = [];
  let isReading = false;
  let isListMissing = false;
  const combobox = createCombobox({
    root: pick,
    clock,
    words: {
      label: t('Ski pass'),
      placeholder: t('Search ski passes'),
      toggle: t('Show the list of ski passes'),
      none: (typed) => t('No ski pass matches “{typed}”', { typed }),
      found: (n) => (n === 1 ? t('1 result') : t('{n} results', { n: number(n) })),
    },
    onSelect: choose,
  });

  function aboutChoice(): (Node | string)[] {
    const { id, pass, hasFailed } = chosen;
    // While another pass is loading, `chosen.pass` is still the last one, so the ids are compared
    // before anything is said of it.
    if (pass?.id === id) return aboutPass(pass);
    // Asked before the test for no pass, so that a missing list is also told to those who have
    // chosen none.
    if (hasFailed || isListMissing) return [t('Ski pass list unavailable')];
    if (id === NO_PASS) return [];
    if (arePistesOn()) return [t('Loading the pass…')];
    const entry = listed.find((each) => each.id === id);
    return entry && isListOfLifts(entry)
      ? [t('Switch on Ski areas & pistes to see which lifts are drawn normally.')]
      : [t('Switch on Ski areas & pistes to see which ski areas the pass covers.')];
  }

  function paint(): void {
    const { id, pass } = chosen;
    const isUnseen = id !== NO_PASS && !arePistesOn();
    // Only a list of lifts can be empty in this sense; for a pass of ski areas `lifts` says
    // nothing.
    const isEmpty = pass?.id === id && pass.perLift && !pass.lifts.length;
    const words = isUnseen ? t('needs Ski areas & pistes') : isEmpty && t('no lifts reported yet');
    combobox.setChoices(passChoices(listed, id), id);
    note.textContent = words || '';
    const about = aboutChoice();
    info.hidden = !about.length;
    info.replaceChildren(...about);
  }

  row.hidden = false;
  paint();
  return {
    paint,
    async opened() {
      // A list at hand is not read again, nor is a second read begun beside a running one. After
      // an empty answer `listed` is still empty, so the next opening asks anew.
      if (listed.length || isReading) return;
      isReading = true;
      const failed = () => {
        isListMissing = true;
        paint();
      };
      listed = (await untilAnswered(passes.listPasses, { clock, failed })) ?? [];
      isReading = false;
      // Takes back what `failed` has set once a list has come; an empty one counts as missing.
      isListMissing = !listed.length;
      paint();
    },
  };
}
