// Tells the back press that only hid a phone's keyboard, which the page never hears of: what is left of the
// window grows back to all of it while the field keeps the focus. Pure; sizes in CSS pixels.

/** No keyboard is lower. */
const RISEN_PX = 120;
/** Bars of the browser may have come or gone meanwhile. */
const BACK_PX = 60;
/** The page tells its own width in whole pixels, many phones are a part of one wider or narrower. */
const SAME_PX = 1;

export interface KeyboardState {
  /** The window's height without a keyboard. */
  readonly full: number;
  readonly width: number;
  readonly isUp: boolean;
}

export interface VisibleWindow {
  readonly width: number;
  readonly height: number;
  readonly isPhone: boolean;
  /** The search is open, and its field has the focus. */
  readonly isOpen: boolean;
  readonly hasFocus: boolean;
}

/** After a change of the window's visible part; `closes` when the search is to close with the keyboard. */
export function afterResize(
  state: KeyboardState,
  { width, height, isPhone, isOpen, hasFocus }: VisibleWindow,
): KeyboardState & { readonly closes: boolean } {
  if (Math.abs(width - state.width) >= SAME_PX)
    return { width, full: height, isUp: false, closes: false };
  if (!isOpen || !hasFocus) {
    return { width, full: isOpen ? state.full : height, isUp: false, closes: false };
  }
  if (height < state.full - RISEN_PX) return { ...state, isUp: true, closes: false };
  const closes = state.isUp && isPhone && height >= state.full - BACK_PX;
  return { ...state, isUp: state.isUp && !closes, closes };
}
