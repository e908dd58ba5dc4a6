// The steps of a tour's making, back and forth.
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { beginningOf, isBlank, variant } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { EditorContext, Step, TourHistory } from '../rooms.ts';
import { type EditorState, isLookedAt, replaceTour } from '../state.ts';

const MOST_STEPS = 60;
/** Whoever misses it may lose a tour. */
const WARNED_MS = 8000;
/** That the browser's storage lasts for some days only was said. */
const TOLD_KEY = 'velmora.route.shortLived';

/** A tour as it was, as text: no later change can reach it. */
interface Recorded extends Pick<EditorState, 'key'> {
  readonly text: string;
  /** A reading was under way: the legs lack what the tour had just gained. */
  readonly isUnread: boolean;
}

/** A step whose change may come to nothing, with both ways as they were before it. */
interface Begun {
  readonly step: Recorded;
  readonly back: readonly Recorded[];
  readonly forth: readonly Recorded[];
}

interface Snapshot {
  readonly doc: TourDocument;
  readonly start: LonLat | null;
}

export function createHistory({ state, host, rooms, changed }: EditorContext): TourHistory {
  const { local } = host.runtime;
  let isTold = local.read(TOLD_KEY) !== null;
  let back: readonly Recorded[] = [];
  let forth: readonly Recorded[] = [];
  /** The last step from before the tour was opened, or before a step back has led to it again. */
  let before: Recorded | undefined;
  /** Two at most: a copy that nobody has changed yet, and what a hand is doing to it. */
  let begun: readonly Begun[] = [];

  const now = () => JSON.stringify({ doc: state.doc, start: state.start } satisfies Snapshot);
  function recorded(): Recorded {
    host.drafts.follow(state);
    return { key: state.key, text: now(), isUnread: rooms.reading.isRunning };
  }

  /** Strokes come and go, but never what a person has written about the tour. */
  function restore({ key, text, isUnread }: Recorded): void {
    rooms.reading.cancel();
    const { doc, start } = JSON.parse(text) as Snapshot;
    const { title, titleAuto } = state.doc.velmora;
    const isOther = key !== state.key;
    if (!isOther) {
      doc.velmora.title = title;
      if (titleAuto === undefined) delete doc.velmora.titleAuto;
      else doc.velmora.titleAuto = titleAuto;
      for (const each of doc.velmora.variants) {
        const { condition } = variant(state.doc, each.id) ?? each;
        if (condition === undefined) delete each.condition;
        else each.condition = condition;
      }
    }
    const [from, to] = [state.doc, doc].map(beginningOf);
    const isElsewhere = from && to && regionOfLon(from[0]) !== regionOfLon(to[0]);
    replaceTour(state, { key, doc, start });
    if (isOther) host.drafts.choose(state);
    if (isElsewhere) host.showRange([to]);
    rooms.panel.busy('');
    rooms.route.settle();
    changed();
    rooms.route.drawPaint();
    if (isElsewhere) rooms.files.fit();
    if (isUnread) void rooms.reading.rebuild();
    void rooms.reading.rebuildStale();
  }

  function record({ isNote = false } = {}): Step {
    const step = recorded();
    begun = [...begun.slice(-1), { step, back, forth }];
    if (!isNote) rooms.reading.cancel();
    back = [...back, step].slice(-MOST_STEPS);
    forth = [];
    return step;
  }

  return {
    record,

    get undoSteps() {
      return back.length;
    },
    get tourSteps() {
      const isOlder = (step: Recorded) => step === before || step.key !== state.key;
      return back.length - 1 - back.findLastIndex(isOlder);
    },

    opened() {
      before = back.at(-1);
    },

    replace(tour, { isStep } = { isStep: true }) {
      // Before the step: a drag withdraws its own, and what is written of the tour belongs to it.
      rooms.hand.drop();
      rooms.notes.leave();
      if (isStep) record();
      replaceTour(state, tour);
    },

    withdraw(step: Step) {
      const own = begun.find((each) => each.step === step);
      if (!own || step !== back.at(-1)) return;
      ({ back, forth } = own);
      begun = begun.filter((each) => each !== own);
    },

    undo() {
      rooms.hand.drop();
      const step = back.at(-1);
      if (!step) return false;
      back = back.slice(0, -1);
      if (step === before || step.key !== state.key) before = back.at(-1);
      forth = [...forth, recorded()];
      restore(step);
      return true;
    },

    redo() {
      rooms.hand.drop();
      const step = forth.at(-1);
      if (!step) return;
      forth = forth.slice(0, -1);
      back = [...back, recorded()];
      restore(step);
    },

    saveDraft() {
      if (isLookedAt(state) || rooms.onShow.isUntouched()) return;
      const { doc } = state;
      void host.drafts.write(state).then((isKept) => {
        if (!isKept) {
          host.toast(
            t('There is no room left to keep this tour here: download it before you leave.'),
            WARNED_MS,
          );
        } else if (!isBlank(doc) && host.isForgetful() && !isTold) {
          isTold = true;
          local.write(TOLD_KEY, '1');
          host.toast(
            t(
              'This browser deletes tours after seven days without a visit: download what you want to keep.',
            ),
            WARNED_MS,
          );
        }
      });
    },
  };
}
