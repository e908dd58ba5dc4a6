// Paints the screens of a report into its sheet, which is low while the spot is picked and high for the rest.
import { button, h } from '../../core/dom.ts';
import type { Screen } from './view.ts';

/** Less would be too small for cold fingers: from there on the page scrolls under its head. */
const LEAST_SCALE = 0.76;
const SCALE_STEP = 0.02;

export function createPaper(sheet: HTMLElement, body: HTMLElement) {
  /** Its first focus is on the title, which says where one is. */
  let isNew = true;
  body.lang = 'en';

  const stops = () => [...body.querySelectorAll<HTMLElement>('button, input')];

  function head({ title, aside, half, back }: Screen): HTMLElement {
    const close = h('button', 'x', h('i', 'i i-close'));
    close.ariaLabel = 'Close';
    const goBack = back && button('', 'round rp-back', back.go);
    if (goBack) {
      goBack.append(h('i', 'i i-left'));
      goBack.ariaLabel = back.label ?? 'Back';
    }
    const name = h('h2', '', title);
    name.tabIndex = -1;
    const beside = half ? `${half} of 2` : aside;
    return h('div', 'sheet-head', goBack, name, beside ? h('small', '', beside) : null, close);
  }

  function fitScale(): void {
    const page = body.querySelector('.rp-page');
    if (!page) return;
    let scale = 1;
    body.style.setProperty('--k', '1');
    while (page.scrollHeight > page.clientHeight + 1 && scale > LEAST_SCALE) {
      scale = Number((scale - SCALE_STEP).toFixed(2));
      body.style.setProperty('--k', String(scale));
    }
  }

  function rest(isResting: boolean): void {
    const buttons = [...body.querySelectorAll<HTMLButtonElement>('.rp-send')];
    // A button that rests would lose the keys to the page.
    if (isResting && buttons.some((each) => each === document.activeElement)) {
      body.querySelector('h2')?.focus({ preventScroll: true });
    }
    for (const each of buttons) each.disabled = isResting;
  }

  sheet.addEventListener('transitionend', ({ target, propertyName }) => {
    if (target !== sheet || propertyName !== 'height') return;
    sheet.classList.remove('snap');
  });
  // It is also dragged, and the phone turned.
  new ResizeObserver(fitScale).observe(body);

  let isPressed = false;
  const press = (is: boolean) => () => {
    isPressed = is;
  };
  body.addEventListener('pointerdown', press(true));
  for (const end of ['pointerup', 'pointercancel']) window.addEventListener(end, press(false));

  return {
    rest,
    /** A press or a name that is being typed would be lost with its control. */
    isInUse: () => isPressed || body.querySelector('input[type="text"]:focus') !== null,
    /** The next screen is another one. */
    turn() {
      isNew = true;
    },
    paint(screen: Screen, isResting: boolean): void {
      const focus = stops().indexOf(document.activeElement as HTMLElement);
      const hadFocus = body.contains(document.activeElement);
      const scrolled = isNew ? 0 : (body.querySelector('.rp-page')?.scrollTop ?? 0);
      const page = h('div', 'rp-page', ...screen.page);
      const error = h('p', 'rp-error', screen.error);
      error.role = 'alert';
      error.hidden = !screen.error;
      const foot = h('div', 'rp-foot', ...(screen.foot ?? []));
      body.replaceChildren(head(screen), page, error, foot);
      rest(isResting);
      fitScale();
      page.scrollTop = scrolled;
      if (hadFocus) {
        const next = isNew ? null : stops()[focus];
        (next ?? body.querySelector('h2'))?.focus({ preventScroll: true });
      }
      isNew = false;
    },
    setBig(isTall: boolean): void {
      if (sheet.classList.contains('pick') !== isTall) return;
      if (sheet.matches('.open')) sheet.classList.add('snap');
      sheet.classList.toggle('pick', !isTall);
    },
    clear(): void {
      sheet.classList.remove('snap');
      body.replaceChildren();
    },
  };
}
