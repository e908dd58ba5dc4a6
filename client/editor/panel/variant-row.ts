// The selected variant: what it is, when one takes it, and where it leaves the main line.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { projectOnRoute, routeProfile } from '../../route/bends/route-profile.ts';
import { cutText } from '../../route/document/cut-text.ts';
import { rounded } from '../../route/document/position.ts';
import { brushVariant, legs, variant } from '../../route/document/read.ts';
import type { TourVariant } from '../../route/document/types.ts';
import { brushOfKey } from '../hand/paint-keys.ts';
import { REACH } from '../hand/touch-rules.ts';
import type { EditorContext } from '../rooms.ts';
import { brushColour } from './brushes.ts';
import { textButton } from './panel-frame.ts';
import { isByHand, variantWords } from './variant-words.ts';

const MOST_LETTERS = 140;
const SAID_MS = 2200;

export interface VariantRow {
  readonly el: HTMLElement;
  render(): void;
  /** What it says of the variant. */
  words(): string;
  setCondition(vid: string, text: string): void;
  splitAt(at: LonLat): void;
}

export function createVariantRow({ host, rooms, state, terrain }: EditorContext): VariantRow {
  const is = h('b', 'te-var-is');
  const descent = textButton(
    t('descent'),
    t(
      "An alternative DESCENT: it leaves route A and descends on its own (where A passes a place twice, it leaves A's way down)",
    ),
  );
  const approach = textButton(
    t('ascent'),
    t(
      "An alternative ASCENT, with or without a lift: it joins route A (where A passes a place twice, it joins A's way up)",
    ),
  );
  const reset = textButton(
    t('Reset'),
    t('Forget what you set here and guess it from the paint again'),
    'link',
  );
  const condition = h('input', 'field');
  condition.id = 'teVarCond';
  condition.type = 'text';
  condition.maxLength = MOST_LETTERS;
  condition.ariaLabel = t('when to take this alternative');
  const split = textButton('');
  const returns = h('input', 'switch');
  returns.type = 'checkbox';
  const returnsLabel = h('label', 'row', t('Comes back to A'), returns);
  returnsLabel.title = t(
    'Off: the variant ends on its own. On: it comes back and finishes on route A',
  );
  const info = h('p', 'hint');
  const el = h(
    'div',
    'te-var',
    is,
    h('div', 'te-var-kind', descent, approach, reset),
    condition,
    split,
    returnsLabel,
    info,
  );
  el.id = 'teVar';

  const selected = () => (state.vid === 'main' ? undefined : variant(state.doc, state.vid));

  function change(make: (variant: TourVariant) => void): void {
    const chosen = selected();
    if (!chosen) return;
    rooms.history.record();
    make(chosen);
    render();
    void rooms.reading.rebuild(chosen.id);
  }
  const setKind = (kind: TourVariant['kind']) => () =>
    change((chosen) => Object.assign(chosen, { kind, kindBy: 'hand' }));

  descent.addEventListener('click', setKind('descent'));
  approach.addEventListener('click', setKind('approach'));
  reset.addEventListener('click', () =>
    change((chosen) => {
      delete chosen.kindBy;
      delete chosen.split;
      delete chosen.returns;
    }),
  );
  returns.addEventListener('change', () => {
    const isOn = returns.checked;
    change((chosen) => {
      chosen.returns = isOn;
    });
  });
  split.addEventListener('click', () =>
    rooms.panel.setTool(state.tool === 'split' ? 'paint' : 'split'),
  );
  condition.addEventListener('input', () => {
    const chosen = selected();
    if (chosen) setCondition(chosen.id, condition.value);
  });
  condition.addEventListener('keydown', ({ key }) => {
    if (key === 'Enter') condition.blur();
  });

  /** Neither a step back nor a reading: it is only said. */
  function setCondition(vid: string, text: string): void {
    const chosen = variant(state.doc, vid);
    if (!chosen) return;
    const kept = cutText(text, MOST_LETTERS);
    if (kept.trim()) chosen.condition = kept;
    else delete chosen.condition;
    const fields = document.querySelectorAll<HTMLInputElement>('.pg-fork-cond');
    const own = [...fields].filter((field) => field.dataset.var === vid);
    if (vid === state.vid) own.push(condition);
    for (const field of own) if (field !== document.activeElement) field.value = kept;
    rooms.history.saveDraft();
  }

  function render(): void {
    const { brush: letter, doc } = state;
    el.hidden = letter === 'A';
    if (el.hidden) return;
    const chosen = brushVariant(doc, letter);
    const hasLegs = chosen !== undefined && legs(doc, chosen.id).length > 0;
    const canSplit = hasLegs && legs(doc, 'main').length > 0;
    const isApproach = chosen?.kind === 'approach';
    const isGuess = chosen?.kindBy !== 'hand';
    el.style.setProperty('--vc', brushColour(letter));
    is.textContent = t('{letter} is an alternative', { letter });
    for (const [kind, isOn] of [
      [descent, hasLegs && !isApproach],
      [approach, hasLegs && isApproach],
    ] as const) {
      kind.ariaPressed = String(isOn);
      kind.classList.toggle('guess', isOn && isGuess);
      kind.disabled = !hasLegs;
    }
    reset.hidden = !chosen || !isByHand(chosen);
    // The list has a field for it where the variant forks, and the words below say what it is.
    condition.hidden = hasLegs;
    is.hidden = hasLegs;
    condition.disabled = !chosen;
    condition.placeholder = t(
      'When to take {letter}? e.g. from bus stop, or avoid sharky couloir',
      {
        letter,
      },
    );
    if (document.activeElement !== condition) condition.value = chosen?.condition ?? '';
    split.textContent = t(isApproach ? 'Pick where it joins A' : 'Pick where it leaves A');
    split.title = t(
      isApproach
        ? 'Then click on route A where this variant joins it'
        : 'Then click on route A where this variant leaves it',
    );
    split.ariaPressed = String(state.tool === 'split');
    split.disabled = !canSplit;
    returns.checked = Boolean(chosen?.to);
    returns.disabled = !canSplit;
    info.textContent = words();
  }

  function words(): string {
    const { brush: letter, doc } = state;
    return variantWords(doc, letter, brushVariant(doc, letter), {
      heightAt: terrain.heightAt,
      isReading: rooms.reading.isRunning,
      hasKey: !state.touchSeen && brushOfKey({ code: '', key: letter }) === letter,
    });
  }

  return {
    el,
    render,
    words,
    setCondition,

    splitAt(at) {
      if (!selected()) {
        rooms.panel.setTool('paint');
        return;
      }
      const place = projectOnRoute(routeProfile(state.doc), at)?.ll;
      const [onScreen, pressed] = [place, at].map((each) => each && rooms.route.toScreen(...each));
      const reach = state.touchSeen ? REACH.touch.line : REACH.mouse.dot;
      const isNear =
        onScreen &&
        pressed &&
        Math.hypot(onScreen[0] - pressed[0], onScreen[1] - pressed[1]) <= reach;
      if (!place || !isNear) {
        host.toast(t('Click on route A itself'), SAID_MS);
        return;
      }
      rooms.panel.setTool('paint');
      change((chosen) => {
        chosen.split = { at: rounded(place) };
      });
    },
  };
}
