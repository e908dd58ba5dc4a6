// The fullscreen button. Older browsers have all of it under names of their own.
import { t } from '../../core/language/i18n.ts';

interface OldDocument {
  webkitFullscreenEnabled?: boolean;
  webkitFullscreenElement?: Element | null;
  webkitExitFullscreen?(): void;
}
interface OldElement {
  webkitRequestFullscreen?(options?: FullscreenOptions): void;
}

/**
 * Both names are listened to. Where a browser sends both, paint merely runs twice with the same
 * result.
 */
const FULLSCREEN_EVENTS = ['fullscreenchange', 'webkitfullscreenchange'] as const;

const page = () => document as Document & OldDocument;
const root = () => document.documentElement as HTMLElement & OldElement;
const installed = matchMedia('(display-mode: standalone)');

function isPossible(): boolean {
  const { fullscreenEnabled, webkitFullscreenEnabled } = page();
  const { requestFullscreen, webkitRequestFullscreen } = root();
  // Only an explicit false forbids it: a browser that lacks one of the two properties leaves it
  // undefined, which counts as allowed.
  const isAllowed = fullscreenEnabled !== false && webkitFullscreenEnabled !== false;
  return Boolean(requestFullscreen ?? webkitRequestFullscreen) && isAllowed && !installed.matches;
}

const isFull = () => Boolean(page().fullscreenElement ?? page().webkitFullscreenElement);

async function toggleFullscreen(): Promise<void> {
  if (!isPossible()) return;
  try {
    if (isFull()) {
      // Taken off its object, the method has lost its this, so call gives it the document back.
      await (page().exitFullscreen ?? page().webkitExitFullscreen)?.call(document);
      return;
    }
    // Phones keep their navigation bar: its back button closes the page's panels.
    const { requestFullscreen, webkitRequestFullscreen } = root();
    await (requestFullscreen ?? webkitRequestFullscreen)?.call(root(), { navigationUI: 'show' });
  } catch {
    // Refused: the page stays as it is.
  }
}

/**
 * Paints the button from the document's state and not from the click, so that leaving fullscreen
 * by the Escape key or a refused request also leaves it right. The click only asks for the change,
 * and the events bring the repaint.
 */
export function installFullscreen(button: HTMLElement): void {
  function paint(): void {
    const isOn = isFull();
    button.hidden = !isPossible();
    button.classList.toggle('is-full', isOn);
    button.ariaLabel = t(isOn ? 'Exit fullscreen' : 'enter fullscreen');
    button.ariaPressed = String(isOn);
    button.dataset.tipName = isOn ? 'Exit fullscreen' : 'Fullscreen';
  }
  button.addEventListener('click', () => void toggleFullscreen());
  for (const type of FULLSCREEN_EVENTS) document.addEventListener(type, paint);
  // Once the page runs as an installed app, isPossible turns false and the button hides.
  installed.addEventListener('change', paint);
  paint();
}
