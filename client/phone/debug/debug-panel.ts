// A panel for developers who hold a phone in their hands. English only.
import { button, h } from '../../core/dom.ts';
import { type HeadingReading, type HeadingSource, watchHeading } from '../../map/follow/heading.ts';
import type { NativeLog } from '../bridge/log.ts';
import type { PhoneFiles } from '../bridge/offline-files.ts';
import { platform } from '../bridge/phone-shell.ts';
import type { DeviceInfo, FindPlugin, StorageInfo } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';
import { gpuInfo } from '../sensors/device-profile.ts';
import type { PhonePosition } from '../sensors/geolocation.ts';
import type { PhoneHeat } from '../sensors/heat.ts';
import type { OfflineStore } from '../store/store.ts';
import { type DebugFacts, debugRows } from './debug-rows.ts';
import { type SelfTestReport, selfTest } from './storage-self-test.ts';

/**
 * What the panel reads and sets off. The log is read for the lines below the table and also
 * written to, so the panel's own taps show up among its lines. The heading source is listened to
 * only while the heading probe is on.
 */
export interface DebuggedParts {
  readonly log: NativeLog;
  readonly plugin: FindPlugin;
  readonly files: PhoneFiles;
  readonly position: PhonePosition;
  readonly heat: PhoneHeat;
  readonly headings: HeadingSource;
  /** Missing in a browser. */
  readonly store?: OfflineStore;
}

/**
 * Ages such as "2.3 s ago" go stale without any event, so a timer redraws too. While the panel is
 * hidden, `draw` returns at once.
 */
const DRAW_MS = 1000;
/**
 * Newest log entries shown; older ones stay in the log.
 */
const LINES = 25;
/**
 * The z-index is the largest signed 32-bit number, so that the button and the panel stay above the
 * map's own layers. The `[hidden]` rule carries the panel's id, so a weaker rule elsewhere that
 * sets `display` can't bring a closed panel back.
 */
const STYLE = `
#vmDbgBtn, #vmDbg { position: fixed; z-index: 2147483647; font: 12px/1.4 monospace; color: #eee; background: #111e; }
#vmDbgBtn { left: 8px; bottom: calc(8px + env(safe-area-inset-bottom)); width: 36px; height: 36px; border-radius: 50%; }
#vmDbg { inset: calc(8px + env(safe-area-inset-top)) calc(8px + env(safe-area-inset-right)) calc(8px + env(safe-area-inset-bottom)) calc(8px + env(safe-area-inset-left)); padding: 8px; overflow-y: auto; overflow-wrap: anywhere; }
#vmDbg[hidden] { display: none; }
#vmDbg button { min-height: 36px; margin: 4px 4px 4px 0; padding: 0 10px; border: 1px solid #888; }
#vmDbg pre { white-space: pre-wrap; }
#vmDbg th { padding-right: 8px; text-align: left; vertical-align: top; white-space: nowrap; }
`;

/**
 * Scripts can't read `env()` values directly, so a throwaway element takes them as padding and the
 * computed style gives them back in pixels: "47px" becomes 47. The order of the sides is that of
 * the CSS shorthand, and `debugRows` takes the four numbers apart in the same order.
 */
function safeArea(): number[] {
  const sides = ['top', 'right', 'bottom', 'left'];
  const probe = h('div');
  probe.style.padding = sides.map((side) => `env(safe-area-inset-${side}, 0px)`).join(' ');
  document.body.append(probe);
  const style = getComputedStyle(probe);
  const insets = sides.map((side) => Number.parseFloat(style.getPropertyValue(`padding-${side}`)));
  // Only after the reading: a computed style is live, and an element outside the document has no
  // values to parse.
  probe.remove();
  return insets;
}

/**
 * Answers in words for failures too, so `toggle` can await it without a catch.
 */
async function serviceWorker(): Promise<string> {
  if (!navigator.serviceWorker) return 'not supported in this WebView';
  try {
    const { controller } = navigator.serviceWorker;
    const found = await navigator.serviceWorker.getRegistrations();
    const scopes = found.map(({ scope }) => new URL(scope).pathname).join(', ');
    // With one registration for "/app/" this gives "1 registration(s): /app/"; with none, `scopes`
    // is empty and the colon goes with it.
    const count = `${found.length} registration(s)${scopes && `: ${scopes}`}`;
    return `${controller ? 'controlled' : 'not controlling'}; ${count}`;
  } catch (error) {
    return `error: ${(error as Error).message}`;
  }
}

/**
 * Needs `document.body`, and is meant to run once per page: the ids are fixed, and the timer and
 * the listeners stay for as long as the page does.
 */
export function installDebugPanel(parts: DebuggedParts): void {
  const { log, plugin, files, position, heat, headings, store } = parts;
  const { note } = log;
  // These values are kept between draws because asking for them takes time or a tap. Until then
  // `facts` puts placeholders in their place.
  let gpu: DebugFacts['gpu'] | null = null;
  let info: DeviceInfo | null = null;
  let storage: StorageInfo | null = null;
  let tested: SelfTestReport | string = 'not run';
  let worker = '?';
  let heading: HeadingReading | null = null;
  // Doubles as the sign that the probe is on: the button's label and the "waiting…" text both go
  // by it.
  let stopHeading: (() => void) | null = null;

  const rows = h('table');
  const lines = h('pre');
  // Draws once `run` has ended, so an action that returns a promise has its result on show without
  // drawing by itself. If `run` rejects, that draw is skipped.
  const action = (text: string, run: () => unknown) =>
    button(text, '', async () => {
      await run();
      draw();
    });
  const compass = action('start heading', toggleHeading);
  // Without a label here, since `draw` writes it from the store's present state.
  const testMode = action('', toggleTestMode);
  const panel = h(
    'div',
    '',
    h('b', '', 'Velmora native debug '),
    action('close', toggle),
    action('reload', () => location.reload()),
    h(
      'div',
      '',
      compass,
      action('get fix', getFix),
      action('storage self-test (50 MB)', testStorage),
      testMode,
    ),
    rows,
    lines,
  );
  Object.assign(panel, {
    id: 'vmDbg',
    role: 'dialog',
    ariaLabel: 'native debug panel',
    hidden: true,
  });
  const open = action('dbg', toggle);
  Object.assign(open, {
    id: 'vmDbgBtn',
    title: 'native debug panel',
    ariaLabel: 'native debug panel',
  });

  // Gathered anew at each draw, so live values such as the screen size, the heat and the network
  // are current, while the slow ones come from the variables above.
  const facts = (): DebugFacts => ({
    nowMs: Date.now(),
    platform: platform(),
    page: `${location.origin}${location.pathname}`,
    gpu: gpu ?? { webgl: '?', renderer: null, vendor: null, maxTexture: null },
    info: info ?? {},
    deviceMemoryGB: (navigator as { deviceMemory?: number }).deviceMemory,
    cores: navigator.hardwareConcurrency,
    heat: heat.thermalState(),
    governor: globalThis.__thermalGov?.state() ?? null,
    screen: {
      width: innerWidth,
      height: innerHeight,
      ratio: devicePixelRatio,
      rotation: screen.orientation?.angle ?? 0,
      safeArea: safeArea(),
    },
    heading: heading ?? (stopHeading ? 'waiting…' : 'off'),
    fix: position.savedFix(),
    isCapturing: document.body.classList.contains('te-paint'),
    storage,
    selfTest: tested,
    serviceWorker: worker,
    isOnline: navigator.onLine,
    offline: store
      ? { forced: store.forced, summary: store.copies.index.summary(), stats: store.copies.stats }
      : null,
  });

  function draw(): void {
    if (panel.hidden) return;
    // Both labels name what the next tap does, not the present state: "OFF" means that the test
    // mode is on now.
    compass.textContent = `${stopHeading ? 'stop' : 'start'} heading`;
    testMode.textContent = `offline test mode ${store?.forced ? 'OFF' : 'ON'}`;
    rows.replaceChildren(
      ...debugRows(facts()).map(([label, value]) =>
        h('tr', '', h('th', '', label), h('td', '', value)),
      ),
    );
    // The newest entry comes first: of 40 entries, the 40th down to the 16th. `slice` makes a
    // copy, so `reverse` leaves the log's array in its order.
    lines.textContent = log
      .entries()
      .slice(-LINES)
      .reverse()
      .map(({ t, kind, text }) => `${new Date(t).toLocaleTimeString()} ${kind}: ${text}`)
      .join('\n');
  }

  const askStorage = async () => {
    storage = await ifAvailable(files.freeSpace);
  };

  async function toggle(): Promise<void> {
    // Flipped before anything else, because `draw` does nothing for a hidden panel.
    panel.hidden = !panel.hidden;
    note('debug', `panel ${panel.hidden ? 'closed' : 'opened'}`);
    if (panel.hidden) return;
    // Shows what is known already; the answers awaited below appear with the draw that `action`
    // makes at the end.
    draw();
    gpu ??= gpuInfo();
    // Asked once if it succeeds; after an empty answer, the next opening asks again. Storage and
    // service worker can change, so they are asked at each opening.
    info ??= await ifAvailable(() => plugin('VelmoraNative')?.info?.());
    await askStorage();
    worker = await serviceWorker();
  }

  function toggleHeading(): void {
    if (stopHeading) {
      stopHeading();
      stopHeading = null;
      // Otherwise `facts` would go on showing the last reading instead of "off".
      heading = null;
      return;
    }
    // `fromTap` is true because only the button's click leads here.
    const options = { fromTap: true, note: (text: string) => note('heading', text) };
    stopHeading = watchHeading(
      (reading) => {
        // Only kept: the next draw shows it, so fast readings don't rebuild the table each time.
        heading = reading;
      },
      options,
      headings,
    );
  }

  function toggleTestMode(): void {
    // In a browser there is no store, and the tap changes nothing.
    if (!store) return;
    store.setForced(!store.forced);
    const state = store.forced ? 'ON: no request reaches the network' : 'off';
    note('offline', `test mode ${state}`);
  }

  // Returns before the phone has answered, so `draw` is also the success callback. The row itself
  // is filled from `position.savedFix()`, not from the position handed over here. `maximumAge: 0`
  // rules out a cached position.
  function getFix(): void {
    navigator.geolocation.getCurrentPosition(
      draw,
      ({ code, message }) => note('fix', `error ${code}: ${message}`),
      { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 },
    );
  }

  async function testStorage(): Promise<void> {
    tested = 'running…';
    // Drawn here as well, since the draw by `action` comes only after the whole test.
    draw();
    try {
      tested = await selfTest(files, note);
      await askStorage();
    } catch (error) {
      // Kept as the row's text instead of rejecting, so the closing draw still happens and
      // replaces "running…".
      tested = `failed: ${(error as Error).message}`;
    }
  }

  document.body.append(h('style', '', STYLE), open, panel);
  log.on(draw);
  setInterval(draw, DRAW_MS);
  for (const state of ['online', 'offline']) {
    window.addEventListener(state, () => note('network', state));
  }
}
