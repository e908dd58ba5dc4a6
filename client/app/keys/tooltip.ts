// Shows a control's tooltip to whoever has a mouse.
import type { Clock } from '../../core/runtime.ts';
import { watchMouse } from '../../look/mouse-rest.ts';
import { tooltipPlace } from './tooltip-place.ts';

const REST_MS = 400;
/** They have nothing but a picture, so they tell at once. */
const AT_ONCE = '#ctlShare, #ctlLocate, #ctlOverview, #ctlFull, #ctlNorth';

/**
 * One tooltip element serves all controls. `current` is the control it stands for or waits for,
 * `cancel` ends a wait under way, and the listeners below change both through `turnTo` and `hide`.
 */
export function installTooltip(tip: HTMLElement, clock: Pick<Clock, 'after'>): void {
  if (!matchMedia('(hover: hover) and (pointer: fine)').matches) return;
  let current: HTMLElement | null = null;
  let cancel: (() => void) | undefined;

  function hide(): void {
    cancel?.();
    cancel = undefined;
    current = null;
    tip.classList.remove('on');
  }

  function show(control: HTMLElement): void {
    const isSeen = control.checkVisibility({ visibilityProperty: true });
    // Asked again after the wait, since within those 400 ms the control may have been hidden or
    // lost its text.
    if (!control.dataset.tip || !isSeen) return;
    tip.textContent = control.dataset.tip;
    tip.classList.add('on');
    // Read after the text and the class are set, because the place depends on how large this very
    // text comes out.
    const size = { width: tip.offsetWidth, height: tip.offsetHeight };
    const { x, y } = tooltipPlace(control.getBoundingClientRect(), size, innerWidth, innerHeight);
    tip.style.left = `${x}px`;
    tip.style.top = `${y}px`;
  }

  function turnTo(control: HTMLElement | null): void {
    // Must come first: it ends the wait for the control before, which would otherwise still show
    // its text, and it sets `current` to null.
    hide();
    current = control;
    if (!control) return;
    if (control.matches(AT_ONCE)) show(control);
    else cancel = clock.after(REST_MS, () => show(control));
  }

  const isAtRest = watchMouse();
  const isMouse = ({ pointerType }: PointerEvent) => pointerType === 'mouse';
  const options = { capture: true, passive: true };

  document.addEventListener(
    'pointerover',
    (event) => {
      const control = (event.target as Element).closest<HTMLElement>('[data-tip]');
      // Moving between the icon and the text of one control finds the same `control`, so the wait
      // does not start over. Ground without a tooltip gives null.
      if (isMouse(event) && control !== current && !isAtRest(event)) turnTo(control);
    },
    options,
  );
  document.addEventListener(
    'pointerout',
    (event) => {
      // `relatedTarget` is what the pointer enters. It is null when the pointer leaves the window,
      // and `contains(null)` is false, so that hides too.
      const isInside = current?.contains(event.relatedTarget as Node | null);
      if (isMouse(event) && !isInside && !current?.matches(':focus-visible')) hide();
    },
    options,
  );
  document.addEventListener('focusin', ({ target }) => {
    const control = target as HTMLElement;
    if (control.matches(AT_ONCE) && control.matches(':focus-visible')) turnTo(control);
  });
  document.addEventListener('focusout', ({ target }) => {
    if (target === current) hide();
  });
  document.documentElement.addEventListener('pointerleave', hide);
  window.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') hide();
  });
  // Capturing also hears the blur of an element inside the page, which does not bubble. That blur
  // comes before the next `focusin`, so a tooltip shown for the newly focused control stays.
  for (const type of ['pointerdown', 'wheel', 'blur']) window.addEventListener(type, hide, options);
}
