// What resorts tell of the lifts and runs that the tour takes. The panels are told when there is news.
import { afterQuiet } from '../../core/after-quiet.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import type { SkiStatus } from '../../extras/status/live-status.ts';
import { legs } from '../../route/document/read.ts';
import { type LegRef, MODE_LABEL, type Mode } from '../../route/document/types.ts';
import type { EditorContext, ResortWords } from '../rooms.ts';
import { liftWords } from './lift-words.ts';
import { createTourLifts } from './tour-lifts.ts';

/** News of several ski areas come together. */
const NEWS_MS = 250;

/** The short id of its ski area, if it lies in one. */
const areaOf = (ref: LegRef | undefined): string[] =>
  ref && 'area' in ref && ref.area ? [ref.area[0]] : [];

export function createResortWords(ctx: EditorContext): ResortWords {
  const { host, rooms, state } = ctx;
  const lifts = createTourLifts(ctx);
  let followed: SkiStatus | null = null;
  // Handed on as a function, so that follow() and the news timer get the areas of the tour as it
  // is when they ask.
  const areas = () => {
    const all = state.active || state.viewing ? legs(state.doc) : [];
    const refs = [...lifts.before(all), ...all.map(({ properties }) => properties.ref)];
    return new Set(refs.flatMap(areaOf));
  };
  const newsLanded = afterQuiet(host.runtime, NEWS_MS, () => {
    if (areas().size) rooms.panel.render();
  });

  function wordsOf(ref: LegRef | undefined) {
    const [sid] = areaOf(ref);
    const nowMs = host.runtime.nowMs();
    // Without a ski area there is nobody to ask: the words are 'not known', and no status is
    // followed or wanted.
    if (!sid) return liftWords(null, null, nowMs, null);
    const status = host.skiStatus();
    // Subscribes only when the host hands out another status object than last time, since this
    // runs for each lift. The listener on the earlier object stays, but the comparison inside it
    // drops its news.
    if (followed !== status) {
      followed = status;
      status.onChange(() => {
        if (followed === status) newsLanded();
      });
      // The map may not show the lifts and runs of the tour.
      status.follow(areas);
    }
    const k = ref && 'k' in ref ? ref.k : undefined;
    status.want(sid);
    // Without a key only the area's state is left, from which liftWords() takes its reason.
    const own = k ? status.of({ sid, k }) : null;
    return liftWords(own, status.state(sid), nowMs, host.time.when().date);
  }

  return {
    of: wordsOf,
    findLifts: lifts.find,
    closedOn(way) {
      const nameOf = (mode: Mode, ref?: LegRef) => ref?.name || t(MODE_LABEL[mode]);
      const taken = way.map(({ properties: { mode, ref } }) => ({ ref, name: nameOf(mode, ref) }));
      const before = lifts.before(way).map((ref) => {
        return { ref, name: t('{lift} (lift to the start)', { lift: nameOf('lift', ref) }) };
      });
      // One lift up that isn't closed is enough to reach the start, and then none of them is told.
      // With no such lifts every() is true and adds nothing.
      const isCutOff = before.every(({ ref }) => wordsOf(ref).tone === 'closed');
      // Grouped by sentence, so that two closed lifts share one: 'Karbahn, Ostbahn: Closed.' The
      // Set names a lift that is ridden twice only once.
      const namesOf = new Map<string, Set<string>>();
      for (const { ref, name } of isCutOff ? [...before, ...taken] : taken) {
        const { text, tone } = wordsOf(ref);
        const names = namesOf.get(text) ?? new Set();
        if (tone === 'closed') namesOf.set(text, names.add(name));
      }
      return [...namesOf].map(([text, names]) => labelled([...names].join(', '), text)).join(' ');
    },
  };
}
