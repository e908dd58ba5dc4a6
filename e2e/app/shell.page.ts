// Runs in the page: the shell's panels and controls around a map that only notes what it is asked.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import { createChrome } from '../../client/app/chrome/chrome.ts';
import { installControls } from '../../client/app/chrome/controls.ts';
import { hotkeyApi } from '../../client/app/chrome/hotkey-api.ts';
import { createToast } from '../../client/app/chrome/toast.ts';
import { fakeNeighbours } from '../../client/app/fake-neighbours.ts';
import { installHotkeys } from '../../client/app/keys/install.ts';
import { elementFinder } from '../../client/app/page-elements.ts';
import { createPill } from '../../client/app/progress/pill.ts';
import { strokesToUndo } from '../../client/app/sheets/history-steps.ts';
import {
  createOpenOverlays,
  keepSteps,
  leaveFinderEntry,
} from '../../client/app/sheets/overlay-entry.ts';
import { createSheets } from '../../client/app/sheets/sheets.ts';
import type { ShellContext } from '../../client/app/shell-context.ts';
import { shellNews } from '../../client/app/shell-news.ts';
import { Net } from '../../client/core/net/net.ts';
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { WINDOWS } from '../../client/core/windows.ts';
import html from '../../client/index.html?raw';
import type { MapSettings } from '../../client/map/env.ts';
import { mapAlone } from '../../client/map/map-alone.ts';

/**
 * Calls in the order they came, until takeAsked empties the list.
 */
const asked: string[] = [];
/**
 * The one count behind paint, undoSteps and undo, kept in an object that all three share.
 */
const painted = { strokes: 0 };
const net = new Net(browserRuntime.ticksMs);

/** Notes the call; the answer is what most of the map's answers are. */
const note =
  (name: string) =>
  (...args: unknown[]) => {
    // The name and its arguments become one line, so setDate called with 2 is noted as "setDate
    // 2".
    asked.push([name, ...args].join(' '));
    return false;
  };

function fakeMap() {
  // These members need a real answer, because the shell reads values from them or calls into them.
  // For all other names the proxy below hands out a noting function.
  const own: Record<string, unknown> = {
    flatCur: 0,
    gestures: { camKey: note('camKey') },
    shotMode: { setEnabled: note('shotMode') },
    isMapTarget: (element: Element | null) => element?.id === 'view',
    polarAngle: () => 0,
    cameraFov: () => 46,
    viewDistance: () => 20_000,
    poke: () => {},
  };
  // Only null and undefined fall through to a note, so a flatCur of 0 stays 0. There is no trap
  // for writing, which is why scaleAt can set flatCur and the shell then reads the new value.
  return new Proxy(own, { get: (map, name: string) => map[name] ?? note(name) });
}

/**
 * Both are filled by start, which has to run before the exports below that use them.
 */
let ctx: ShellContext;
let afterRender: ShellContext['env']['afterRender'];

/**
 * Builds the shell from the real index.html in a fixed order: first the elements, then the
 * context, then the parts that find their elements and each other through it.
 */
export function start(): void {
  const page = new DOMParser().parseFromString(html, 'text/html');
  document.head.append(page.querySelector('meta[name=viewport]')!);
  // The list of children is live and shrinks as they move, so it is spread into arguments first.
  // Scripts that a DOMParser has read do not run, even when moved into this document.
  document.body.replaceChildren(...page.body.children);
  const $ = elementFinder(document);
  $('splash').remove();
  // Nothing here loads a forecast, so the texts and buttons that the tests press or read are put
  // in by hand.
  $('datePill').innerHTML =
    '<span class="big">Today · Wed 23 Dec</span><span class="small"></span>';
  $('dateList').innerHTML = '<button type="button" class="drow lrow on">Today</button>';
  for (const id of ['lpSnow', 'lpTerrain'] as const) {
    $(id).innerHTML = '<button type="button" class="btn">Layer</button>';
  }
  $('fresh').innerHTML = '<i class="dot warn"></i><span>evening run</span>';
  const neighbours = fakeNeighbours();
  neighbours.tourEd = {
    ...neighbours.tourEd,
    active: true,
    tool: 'paint',
    // A getter, so that each reading sees the count as paint or undo has left it; a plain value
    // would stay at 0.
    get undoSteps() {
      return painted.strokes;
    },
    // The comparison takes the count from before the decrement: with 1 stroke left, the call
    // answers true and leaves 0.
    undo: () => painted.strokes-- > 0,
  };
  neighbours.spot = {
    ...neighbours.spot,
    // ctx is looked up when this is called, not when it is defined, so it may still be unset here.
    setSpotBig(isBig) {
      $('sheetSpot').classList.toggle('peek', !isBig);
      ctx.syncScrim();
    },
  };
  // Loosely typed because it is filled in stages and cast to ShellContext below. The compiler
  // therefore doesn't notice when a member that the shell needs is left out.
  const made: Record<string, unknown> = {
    $,
    neighbours,
    runtime: browserRuntime,
    q: new URLSearchParams(),
    mqPhone: matchMedia(WINDOWS.phone),
    REDUCED: matchMedia('(prefers-reduced-motion: reduce)').matches,
    S: { layer: 'snow', terrain: 'off', region: { id: 'alps' }, rows: [1, 2, 3], dateIdx: 1 },
    QUALITY: { slowNet: false },
    map: fakeMap(),
    news: shellNews(),
    overlays: createOpenOverlays(history),
    panelFocus: createPanelFocus(),
    setDate: note('setDate'),
    setLayerParams: () => {},
    switchRegion: note('switchRegion'),
    schedulePrefetch: () => {},
  };
  // The row and the toast come after the spread, so they win over what mapAlone gives under the
  // same names.
  made.env = {
    ...mapAlone({} as MapSettings),
    row: () => ({ date: '2026-12-23' }),
    toast: createToast({ $, runtime: browserRuntime }),
  };
  ctx = made as unknown as ShellContext;
  // createSheets and createChrome get the context before it has their own methods. Object.assign
  // then adds these to the same object, so whoever holds ctx finds them from then on; replacing
  // ctx with a new object would break that.
  const sheets = createSheets(ctx);
  const chrome = createChrome(ctx, {
    compass: { update: () => false },
    rangePaint: { draw: () => {} },
    map2d: { draw: () => {} },
    paintMe: () => {},
  });
  ({ afterRender } = chrome);
  Object.assign(ctx, sheets, chrome);
  const { keyToggles, finishControls } = installControls(ctx, {
    sheets,
    countReports: async () => 0,
    downloads: { setSlow: () => {} },
    setLowPerf: note('setLowPerf'),
    toggleIngest: () => {},
    // Never settles, so whatever waits for the meter simply goes on waiting.
    loadFpsMeter: () => new Promise(() => {}),
  });
  finishControls();
  const { writeHelp } = installHotkeys(hotkeyApi(ctx, keyToggles), $, browserRuntime);
  ctx.onSheetOpening('sheetHelp', writeHelp);
  // net is shared with beginDownload and endDownload, whose changes reach the pill through this
  // subscription.
  net.on(createPill(ctx, net, { active: false }).pillUpdate);
  ctx.syncChromeState();
}

type SheetId = Parameters<ShellContext['openSheet']>[0];

export const open = (id: SheetId) => ctx.openSheet(id);
/** Sheets have slid to where they belong, and the step back that closing the last one causes has landed. */
export async function settled(): Promise<void> {
  const frame = () => new Promise(requestAnimationFrame);
  /** Some run for ever, others along with a list that is scrolled. */
  const runs = ({ playState, effect }: Animation) =>
    playState === 'running' && Number.isFinite(effect?.getComputedTiming().endTime);
  // Three things count as moving: a step back in the history that has not landed, a sheet that is
  // neither open nor shut or is still snapping, and a running animation with a finite end.
  const isMoving = () =>
    ctx.overlays.backPending ||
    document.querySelector('.sheet:not(.open, .shut), .sheet.snap') !== null ||
    document.getAnimations().some(runs);
  // The frames come before the first check, since a change made just now may start its transition
  // only with the next frame. There is no time limit here: the loop lasts as long as something
  // moves.
  do {
    await frame();
    await frame(); // what the first one has begun
  } while (isMoving());
}

export const paint = (strokes: number) => {
  // The count is set first, because the undo steps that the history is matched to are read from
  // it.
  painted.strokes = strokes;
  keepSteps(ctx.overlays, history, strokesToUndo(ctx));
};
/** A tour's panel opens behind the finder, which then gives way to it. */
export function showFromFinder(): void {
  const { overlays } = ctx;
  const finder = { isOpen: false, open: note('finder'), close: () => {} };
  overlays.finder = finder as unknown as NonNullable<typeof overlays.finder>;
  // The order matters: the finder is entered as open, the panel opens on top of it, the finder's
  // entry is given up, and only then is the finder reported closed.
  overlays.opened('finder');
  ctx.openSheet('sheetMeasure');
  leaveFinderEntry(overlays, history);
  overlays.closed('finder');
}
/**
 * Empties the list as it hands it over, so each call gives only what was noted since the last one.
 */
export const takeAsked = () => asked.splice(0);

/** The open sheets, the scrim's classes and how many entries the history has. */
export function state() {
  const openSheets = [...document.querySelectorAll('.sheet.open')].map(({ id }) => id);
  // history.length also counts entries ahead of the current one and does not fall on a step back.
  // A new entry pushed after such a step replaces those ahead.
  return { open: openSheets.join(' '), scrim: ctx.$('scrim').className, entries: history.length };
}

/** What the names on the map keep clear of, from the next frame on. */
export async function labelRoom() {
  // A frame has to pass first, as the room is brought up to date with the frames.
  await new Promise(requestAnimationFrame);
  return ctx.env.labels.avoid;
}

/** The scale after a frame of a map that is so flat. */
export function scaleAt(flat: number) {
  ctx.map.flatCur = flat;
  afterRender(0);
  // Null stands for a scale that is not shown, whatever text it may still hold.
  return ctx.$('scale').matches('.on') ? ctx.$('scale').textContent : null;
}

/**
 * The label serves both as the key of the download and as its text, so endDownload needs the same
 * label.
 */
export const beginDownload = (label: string) => net.begin(label, 1e6, label);
/** A download that is over after two frames: answers whether the pill has told of it. */
export async function downloadShortly(): Promise<boolean> {
  const frame = () => new Promise(requestAnimationFrame);
  beginDownload('snow');
  await frame();
  await frame();
  // Read before the download ends, so that it tells whether the pill showed while the download was
  // still running.
  const isTold = ctx.$('pill').matches('.on');
  net.end('snow');
  return isTold;
}
export const endDownload = (label: string) => net.end(label);
