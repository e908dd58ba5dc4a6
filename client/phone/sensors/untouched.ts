// Whether the phone app may still choose its view: nobody has begun to use the map, and no link led here.
import { viewQuery } from '../../core/address/urlstate.ts';

const NAMING = ['lon', 'region', 'place'];

export interface Beginning {
  /** The page's address leads to a place or a tour. */
  readonly isLinked: boolean;
  /** Somebody has pressed or scrolled since. */
  isTouched(): boolean;
}

/** Ask before the map writes its own view into the address. */
export function watchBeginning(page: Window = window): Beginning {
  const query = viewQuery();
  let isTouched = false;
  for (const type of ['pointerdown', 'wheel']) {
    page.addEventListener(
      type,
      () => {
        isTouched = true;
      },
      { capture: true, passive: true, once: true },
    );
  }
  return {
    isLinked: /\/tour\//.test(page.location.pathname) || NAMING.some((key) => query.has(key)),
    isTouched: () => isTouched,
  };
}
