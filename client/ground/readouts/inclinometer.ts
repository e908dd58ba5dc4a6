// The phone as a slope meter: laid on the snow, it tells the angle and its band on the slope layer. Its
// code is loaded by the first tap.
import { SLOPE_BANDS, type SlopeBand, slopeBandIndex } from '../../shading/slope.ts';
import './inclinometer.css';
import { type Mode, slopeFromGravity } from './phone-slope.ts';

type Vector = readonly [x: number, y: number, z: number];

/**
 * Redraws by timer only until the first reading; after that the motion events do it.
 */
const REDRAW_MS = 500;
const NO_SENSOR_MS = 1500;

/** Keeps the number still in a shaking hand. */
function lowPass3(before: Vector | null, x: number, y: number, z: number, alpha = 0.12): Vector {
  if (!before) return [x, y, z];
  const [px, py, pz] = before;
  // Each event moves the value 12% of the way: from 9.8 towards 8.8 the first step gives 9.68. The
  // very first event is taken whole, or the number would creep up from zero.
  return [px + alpha * (x - px), py + alpha * (y - py), pz + alpha * (z - pz)];
}

/** `color` is for numbers and lines, none where the slope layer draws nothing. */
function bandFor(deg: number): SlopeBand & { readonly color: string | undefined } {
  // Clamped, since the bands are looked up for 0 to 90° only.
  const band = SLOPE_BANDS[slopeBandIndex(Math.min(90, Math.max(0, deg)))] ?? SLOPE_BANDS[0];
  return { ...band, color: band.lineHex ?? band.hex };
}

const INSTRUCTIONS: Readonly<Record<Mode, string>> = {
  flat: 'Lay the phone flat on the slope, screen up, then read the angle.',
  edge: "Rest the phone's long edge on the slope, or along a ski pole lying on it, pointing straight down the fall line.",
};

/**
 * The key is the English text itself, so the default can simply return it.
 */
type Translate = (key: string, args?: Readonly<Record<string, unknown>>) => string;

function makeCard(page: Document, t: Translate) {
  const make = <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    className: string,
    text = '',
    ...children: Node[]
  ) => {
    const element = page.createElement(name);
    element.className = className;
    // An empty text is not sent to the translator.
    element.append(text && t(text), ...children);
    return element;
  };
  const button = (className: string, text: string, ...children: Node[]) =>
    Object.assign(make('button', className, text, ...children), { type: 'button' });
  const parts = {
    close: button('x', '', make('i', 'i i-close')),
    hint: make('p', 'hint'),
    flat: button('', 'Flat on the slope'),
    edge: button('', 'On its long edge'),
    digits: make('div', 'inc-digits'),
    swatch: make('i', 'inc-swatch'),
    band: make('span', ''),
    status: make('p', 'hint'),
    hold: button('btn main', 'Hold'),
  };
  const title = Object.assign(make('h2', '', 'Measure slope'), { id: 'incTitle' });
  const modes = make('div', 'seg inc-modes', '', parts.flat, parts.edge);
  modes.role = 'group';
  modes.ariaLabel = t('how the phone lies');
  parts.close.ariaLabel = t('close');
  const band = make('p', 'inc-band', '', parts.swatch, parts.band);
  const reading = make('div', 'inc-reading', '', parts.digits, band);
  // Screen readers announce a new number without breaking off what they are saying.
  reading.ariaLive = 'polite';
  const card = make('div', 'inc-card g-read', '');
  card.append(parts.close, title, parts.hint, modes, reading, parts.status, parts.hold);
  card.tabIndex = -1; // a press beside the buttons must not take the keys out of the card
  const root = make('dialog', 'inc', '', card);
  root.id = 'inclinometer';
  root.setAttribute('aria-labelledby', title.id);
  page.body.append(root);
  return { root, card, reading, ...parts };
}

/** Motion events come 60 times a second: only news may reach the layout and screen readers. */
function write(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}

/**
 * Built at the first opening and used again, so each opening has to take its listeners off when it
 * closes, or they would pile up on the same buttons.
 */
let card: ReturnType<typeof makeCard> | undefined;
let closeCurrent: (() => void) | undefined;

/** Answers how to close it. `perm` is the answer to a request that only a tap may make. */
export function openInclinometer({
  perm = Promise.resolve('granted'),
  t = (key) => key,
  win = window,
  onClose,
}: {
  perm?: Promise<string>;
  t?: Translate;
  win?: Window & typeof globalThis;
  onClose?: () => void;
} = {}): () => void {
  // There is one card, so an earlier opening is ended first, its onClose included.
  closeCurrent?.();
  card ??= makeCard(win.document, t);
  const ui = card;
  const openedMs = win.performance.now();
  // One abort removes all listeners of this opening, and signal.aborted doubles as the mark that
  // it is closed.
  const listeners = new AbortController();
  const { signal } = listeners;
  let mode: Mode = 'flat';
  let gravity: Vector | null = null;
  // The last angle that could be worked out, kept through readings that give none, so that Hold
  // has something to take.
  let live: number | null = null;
  let held: number | null = null;
  let isRefused = false;

  // The order counts: a held number goes before a refusal, and a refusal before the wait for the
  // sensor. The texts are keys, translated by draw().
  function status(): string {
    if (held !== null) return 'Held: the number stays until you release it.';
    if (isRefused) {
      return 'Motion access was refused. Allow it in the settings for this app or browser, then try again.';
    }
    if (gravity) return '';
    return win.performance.now() - openedMs > NO_SENSOR_MS
      ? 'No motion sensor reading: this needs a phone or tablet.'
      : 'Waiting for the motion sensor…';
  }

  const bandLine = ({ hex, label }: SlopeBand) =>
    hex ? t('Slope layer: {band}', { band: label }) : t('under 30°: not shaded on the Slope layer');

  // Null clears the number and its colours. The band is looked up from the angle before rounding.
  function drawReading(deg: number | null): void {
    const band = deg === null ? undefined : bandFor(deg);
    write(ui.digits, deg === null ? '–' : `${Math.round(deg)}°`);
    ui.digits.style.color = band?.color ?? '';
    ui.reading.style.borderColor = band?.color ?? 'transparent';
    ui.swatch.style.background = band?.hex ?? 'none';
    ui.swatch.style.opacity = String(band?.alpha ?? 1);
    ui.swatch.style.borderColor = band ? (band.edge ?? 'rgba(255, 255, 255, .3)') : 'transparent';
    write(ui.band, band ? bandLine(band) : '');
  }

  function draw(): void {
    ui.flat.ariaPressed = String(mode === 'flat');
    ui.edge.ariaPressed = String(mode === 'edge');
    ui.flat.classList.toggle('on', mode === 'flat');
    ui.edge.classList.toggle('on', mode === 'edge');
    write(ui.hint, t(INSTRUCTIONS[mode]));
    const now = gravity && slopeFromGravity(...gravity, mode);
    live = now ?? live;
    // A held number wins. Without one, a reading that gives no angle shows a dash, not the last
    // good angle.
    drawReading(held ?? now);
    const isHeld = held !== null;
    ui.hold.ariaPressed = String(isHeld);
    write(ui.hold, t(isHeld ? 'Release' : 'Hold'));
    // Nothing to hold before the first angle, but a held number can always be released.
    ui.hold.disabled = live === null && !isHeld;
    ui.card.classList.toggle('held', isHeld);
    const line = status();
    write(ui.status, line && t(line));
  }

  function take(event: DeviceMotionEvent): void {
    const { x, y, z } = event.accelerationIncludingGravity ?? {};
    // Devices without the sensor may send events with empty fields; the loose comparison also
    // catches a missing vector.
    if (x == null || y == null || z == null) return;
    gravity = lowPass3(gravity, x, y, z);
    // The filter runs on while a number is held, so that releasing it shows the present angle at
    // once.
    if (held === null) draw();
  }

  async function listen(): Promise<void> {
    const answer = await perm.catch(() => 'denied');
    // The answer may come after the card was closed, and a late refusal must not draw on it.
    if (signal.aborted) return;
    if (answer === 'granted') win.addEventListener('devicemotion', take, { passive: true, signal });
    else {
      isRefused = true;
      draw();
    }
  }

  function choose(next: Mode): void {
    mode = next;
    // A number held in one position says nothing about the other.
    held = null;
    draw();
  }

  // Without events nothing else would redraw, and the status could not turn from waiting to "no
  // sensor" once 1500 ms have passed.
  const timer = win.setInterval(() => {
    if (!gravity) draw();
  }, REDRAW_MS);

  // May be called again without effect, so onClose runs once. closeCurrent is cleared before
  // onClose, so that a meter opened from there stays the current one.
  function close(): void {
    if (signal.aborted) return;
    listeners.abort();
    win.clearInterval(timer);
    ui.root.close();
    closeCurrent = undefined;
    onClose?.();
  }
  closeCurrent = close;

  const on = (target: EventTarget, name: string, run: (event: Event) => void) =>
    target.addEventListener(name, run, { signal });
  on(ui.close, 'click', close);
  on(ui.root, 'click', ({ target }) => {
    // The dialog itself is the target only for a click outside the card.
    if (target === ui.root) close();
  });
  on(ui.root, 'cancel', close);
  on(ui.root, 'keydown', (event) => {
    if ((event as KeyboardEvent).key !== 'Escape') return;
    // Keeps the key from handlers further up the page, which might close something else as well.
    event.stopPropagation();
    close();
  });
  on(ui.flat, 'click', () => choose('flat'));
  on(ui.edge, 'click', () => choose('edge'));
  on(ui.hold, 'click', () => {
    held = held === null ? live : null;
    draw();
  });

  // Shown before the focus moves, as a closed dialog cannot take it.
  ui.root.showModal();
  draw();
  ui.close.focus({ preventScroll: true });
  // Not awaited: the caller gets its way to close while the permission is still open.
  void listen();
  return close;
}
