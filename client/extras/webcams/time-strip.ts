// The times of a day's pictures in a strip that a finger or the mouse pulls along: whatever comes to lie in its
// middle shows.
import { afterQuiet } from '../../core/after-quiet.ts';
import { hhmm } from '../../core/days/vienna-clock.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import type { ShownPicture } from './shown-picture.ts';
import {
  archiveKey,
  chipTarget,
  type DayMinute,
  isSameTime,
  localClock,
  stripSlots,
} from './webcam-pictures.ts';

/** A time that the strip passes more quickly is not meant. */
const PAUSE_MS = 110;
/** By then a flick has run out. */
const STILL_MS = 240;
/**
 * Pixels the mouse must travel before a press becomes a pull; below that it stays a click on a
 * chip.
 */
const PULL_PX = 4;

interface Chip {
  readonly button: HTMLButtonElement;
  /** Null is the live picture. */
  readonly time: DayMinute | null;
}

export interface TimeStrip {
  readonly element: HTMLElement;
  paint(shown: ShownPicture): void;
}

/**
 * Moving the strip only calls `pick`. The lit chip, `at`, changes in `paint` alone, so the owner
 * has to answer a pick by painting.
 */
export function createTimeStrip(
  clock: Pick<Clock, 'after' | 'nowMs'>,
  pick: (time: DayMinute | null) => void,
): TimeStrip {
  const times = h('div', 'cam-times');
  times.role = 'group';
  times.ariaLabel = t('pictures from earlier today');
  const step = (icon: string, name: string, by: number) => {
    const button = h('button', 'round', h('i', `i ${icon}`));
    button.ariaLabel = t(name);
    // `at` is read at the click; past either end the lookup gives undefined, which `choose` drops.
    button.addEventListener('click', () => choose(chips[at + by]));
    return button;
  };
  const back = step('i-left', 'one picture earlier', -1);
  const on = step('i-right', 'one picture later', 1);
  let chips: readonly Chip[] = [];
  /** The chip that is lit. */
  let at = 0;
  /** Somebody moves the strip, and nothing else may; and a hand still holds it. */
  let isPulled = false;
  let isHeld = false;

  function makeChips(): void {
    const now = localClock(clock.nowMs());
    const slots = stripSlots(now.mins).map((mins) => ({ day: now.day, mins }));
    // Slots start at midnight and are evenly spaced, so the same count and first time mean the
    // same chips. At 00:02 there are no slots, and the live chip alone is compared.
    const isSame = chips.length === slots.length + 1 && isSameTime(chips[0].time, slots[0] ?? null);
    if (isSame) return;
    chips = [...slots, null].map((time) => ({
      button: h('button', 'chip', time ? hhmm(time.mins) : t('live')),
      time,
    }));
    times.replaceChildren(...chips.map(({ button }) => button));
  }

  function choose(chip: Chip | undefined): void {
    if (!chip || chip.button.disabled) return;
    const { time } = chip;
    // Held against the clock again, as the strip may be from yesterday. A time that cannot have a
    // picture yet gives null and picks nothing, while the live chip passes by `!time`.
    const target = time && chipTarget(time.day, time.mins, localClock(clock.nowMs()));
    if (target || !time) pick(target);
  }

  // `offsetLeft` counts from the offset parent, so the strip itself must be that parent for this
  // to agree with `scrollLeft`.
  const middleOf = ({ offsetLeft, offsetWidth }: HTMLElement) => offsetLeft + offsetWidth / 2;

  /** As smoothly as the styles say, unless told how. */
  const glideTo = ({ button }: Chip, behavior?: ScrollBehavior) =>
    times.scrollTo({ left: middleOf(button) - times.clientWidth / 2, behavior });

  // `chips` must not be empty, as `reduce` has no start value. With scrollLeft 100 and a width of
  // 300 the middle is 250, so a chip centred at 270 beats one at 220.
  function chipInMiddle(): Chip {
    const middle = times.scrollLeft + times.clientWidth / 2;
    const awayFrom = ({ button }: Chip) => Math.abs(middleOf(button) - middle);
    return chips.reduce((best, chip) => (awayFrom(chip) < awayFrom(best) ? chip : best));
  }

  function chooseMiddle(): void {
    const middle = chipInMiddle();
    if (middle !== chips[at]) choose(middle);
  }

  function settle(): void {
    if (!isPulled || isHeld || !times.isConnected) return;
    // Chosen while `isPulled` still holds, so a `paint` during the pick does not glide. The glide
    // below then goes to the lit chip, also where the one in the middle was disabled, and its
    // scroll events are ignored.
    chooseMiddle();
    isPulled = false;
    glideTo(chips[at]);
  }

  const whenPaused = afterQuiet(clock, PAUSE_MS, () => {
    if (isPulled && times.isConnected) chooseMiddle();
  });
  const whenStill = afterQuiet(clock, STILL_MS, settle);
  function holds(): void {
    isPulled = true;
    isHeld = true;
  }
  function letsGo(): void {
    isHeld = false;
    whenStill();
  }
  let middle: Chip | undefined;
  times.addEventListener('scroll', () => {
    if (!isPulled) return;
    whenStill();
    const now = chipInMiddle();
    if (now !== middle) whenPaused();
    middle = now;
  });
  times.addEventListener('touchstart', holds, { passive: true });
  times.addEventListener('touchend', letsGo);
  times.addEventListener('touchcancel', letsGo);
  times.addEventListener(
    'wheel',
    () => {
      // A wheel has no moment of letting go, so `isHeld` is left alone and `whenStill` ends the
      // pull.
      isPulled = true;
    },
    { passive: true },
  );
  // A mouse leaves no flick running, so the strip settles at once.
  followMouse(times, holds, () => {
    isHeld = false;
    settle();
  });
  // Centres the lit chip whenever the strip gets a new width, without a visible glide. A first
  // `paint` must have filled `chips` by then.
  new ResizeObserver(() => glideTo(chips[at], 'instant')).observe(times);
  times.addEventListener('click', ({ target }) => {
    // Cleared first, so that the `paint` after the choice may glide to the chip.
    isPulled = false;
    choose(chips.find(({ button }) => button === target));
  });

  return {
    element: h(
      'div',
      'cam-strip',
      h('div', 'cam-when', t('Earlier today'), h('small', '', t('Innsbruck time'))),
      h('div', 'cam-row', back, times, on),
    ),
    paint({ sel, miss }) {
      makeChips();
      const found = chips.findLastIndex(
        ({ time }) => time && sel && time.day === sel.day && time.mins <= sel.mins,
      );
      // With chips at 0, 30, 60 and live, 60 gives index 2 and live gives 3. A time of another day
      // finds −1, which becomes 0.
      at = sel ? Math.max(0, found) : chips.length - 1;
      for (const [i, { button, time }] of chips.entries()) {
        button.classList.toggle('on', isSameTime(time, sel));
        button.ariaPressed = String(isSameTime(time, sel));
        button.disabled = time !== null && miss.has(archiveKey(time));
        button.tabIndex = i === at ? 0 : -1;
      }
      back.disabled = at === 0;
      on.disabled = at === chips.length - 1;
      if (!isPulled) glideTo(chips[at]);
    },
  };
}

/** Fingers scroll by themselves. While the strip moves by hand or glides, the browser must not snap it. */
function followMouse(strip: HTMLElement, holds: () => void, letsGo: () => void): void {
  let from: { readonly x: number; readonly left: number } | undefined;
  const isMoving = () => strip.classList.contains('drag');
  strip.addEventListener('scrollend', () => strip.classList.remove('glides'));
  strip.addEventListener('pointerdown', ({ pointerType, clientX: x, button }) => {
    if (pointerType === 'mouse' && button === 0) from = { x, left: strip.scrollLeft };
  });
  strip.addEventListener('pointermove', ({ pointerId, clientX, buttons }) => {
    if (!buttons) from = undefined; // let go elsewhere
    if (!from) return;
    const dx = clientX - from.x;
    if (!isMoving()) {
      if (Math.abs(dx) < PULL_PX) return;
      strip.classList.add('drag');
      strip.setPointerCapture(pointerId);
      holds();
    }
    // Counted from the press, so no error adds up: pressed at x 200 with scrollLeft 500, a pointer
    // at 170 gives 530.
    strip.scrollLeft = from.left - dx;
  });
  for (const type of ['pointerup', 'pointercancel'] as const) {
    strip.addEventListener(type, () => {
      from = undefined;
      if (!isMoving()) return;
      // Swapped before `letsGo`, which starts the glide.
      strip.classList.replace('drag', 'glides');
      letsGo();
    });
  }
}
