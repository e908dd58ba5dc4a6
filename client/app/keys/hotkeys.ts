// Every shortcut of the page. What a key does, what tooltips name and what the help page prints all come
// from this one table.
import { t } from '../../core/language/i18n.ts';
import { SNOW_IDS, SNOW_LAYERS } from '../../core/map-layers.ts';
import { ROWS } from '../../extras/all.ts';
import type { ExtraKey } from '../../extras/extra.ts';
import { BACKGROUND as BACKGROUNDS, coverNames } from '../../look/layer-tables.ts';
import type { CameraAction } from '../../map/map-handle.ts';
import { conflictsIn, findIn, type KeyPress, type KeySpec } from './find-row.ts';
import {
  type Cycle,
  cycle,
  hasControl,
  press,
  pressExtra,
  showZuvere,
  stepOpacity,
} from './page-actions.ts';

/** What the shell does for the keys. */
export interface HotkeyApi {
  camKey(action: CameraAction): unknown;
  /**
   * Must take null too, since elementFromPoint gives null for a point outside the window.
   */
  isMap(element: Element | null): boolean;
  /**
   * Handed on to the page actions as a bare function, so it must not rely on being called as a
   * method of this object.
   */
  toast(text: string): void;
  /** Where the help page is written. */
  readonly helpEl: HTMLElement | null;
  search(): void;
  toggleSnow(): void;
  toggleHelp(): void;
  toggleLayers(): void;
  /** Closes the topmost thing. */
  escape(): void;
  /** False when there is no ground in the middle of the view. */
  spotInMiddle(): boolean;
  /** False when there is no ground at that point of the window. */
  measureAt(x: number, y: number): boolean;
}

/**
 * The table is built once, as the module loads. What depends on the running page therefore reaches
 * a row only through this context, at the press.
 */
export interface HotkeyContext {
  readonly api: HotkeyApi;
  /** Where the mouse was last, in pixels of the window. */
  readonly mouse: { readonly x: number; readonly y: number } | null;
}

/**
 * The help page prints the groups in this order, and the names are also the type of a row's group,
 * so a new group starts here.
 */
export const GROUPS = ['Move', 'Time', 'Layers', 'Overlays', 'Tools', 'App'] as const;

/** A control that tells the shortcut when the mouse rests on it. */
export interface Tip {
  /**
   * A CSS selector, which may name several controls, as "#fresh, #mTrust" does.
   */
  readonly on: string;
  /**
   * For a control whose name differs from that of the row, such as "Topo background" in the row
   * "Background".
   */
  readonly name?: string;
  /**
   * For a control whose keys are not those of the row: the powder button says 1–5, though its row
   * answers only to 1.
   */
  readonly keys?: string;
}

/**
 * One shortcut: the presses that lead to it, what it does and how it is told. A row should have
 * either run or click, since act looks at click only when there is no run.
 */
export interface Hotkey {
  /**
   * Must differ from row to row: conflictsIn compares owners by id, so two rows with the same id
   * would never be reported against each other. helpHTML also looks for the id "measure".
   */
  readonly id: string;
  readonly group: (typeof GROUPS)[number];
  readonly name: string;
  /** Completes "Press … to" on the English help page; `sentence` is a whole line, with {keys}. */
  readonly desc?: string;
  readonly sentence?: string;
  /**
   * One match is enough to find the row.
   */
  readonly keys: readonly KeySpec[];
  /**
   * Stands on the help page in place of the labels of keys; which press counts still goes by keys.
   */
  readonly helpKeys?: readonly string[];
  /** The control to press, which also carries the tooltip; or else what to do. */
  readonly click?: string;
  readonly run?: (context: HotkeyContext) => void;
  /** The control of what `run` does, if it may be absent. */
  readonly needs?: string;
  /**
   * Set for the camera moves other than reset and for the steps from day to day. Rows that switch
   * something on and off go without it, as a second run would undo the first.
   */
  readonly repeat?: boolean;
  /** The browser's own action stays. */
  readonly passive?: boolean;
  /**
   * Only false takes the row off the help page; left out, it counts as yes.
   */
  readonly help?: boolean;
  readonly tips?: readonly Tip[];
}

/**
 * In these three makers more comes last and can overwrite what they set. Here shift stays
 * undefined, which isPressed reads as "Shift is not held": at('KeyW') pans, and Shift+W is left to
 * the row that tilts.
 */
const at = (code: string, more: KeySpec = {}): KeySpec => ({ code, ...more });
const shift = (code: string, more: KeySpec = {}): KeySpec => ({ code, shift: true, ...more });
/**
 * Goes by the character typed, whatever Shift is. Upper and lower case count as the same only
 * together with ctrl, so Ctrl+K also works with Caps Lock on.
 */
const sign = (key: string, more: KeySpec = {}): KeySpec => ({ key, ...more });
const quiet = { quiet: true };

/**
 * The names start with off, followed by SNOW_IDS from last to first. The help line of layer-cycle
 * lists them in that order, so a change in SNOW_IDS shows up there too.
 */
const SNOW: Cycle = {
  attribute: 'data-layer',
  label: 'Snow',
  names: {
    off: 'Off',
    ...Object.fromEntries(SNOW_IDS.map((id) => [id, SNOW_LAYERS[id].name]).reverse()),
  },
};
/**
 * hasKey in the layer tables decides which covers are named here, and with that which ones
 * terrain-cycle tells of in its help line and tooltips.
 */
const COVER: Cycle = {
  attribute: 'data-terrain',
  label: 'Terrain',
  names: { off: 'Off', ...coverNames(({ hasKey }) => hasKey) },
};
const BACKGROUND: Cycle = {
  attribute: 'data-bg',
  label: 'Background',
  names: BACKGROUNDS,
};

/**
 * Makes a row of the group Move that hands its action to the shell. The id is given apart from the
 * action because the two can differ, as with pan-fwd and pan-forward.
 */
const camera = (
  id: string,
  action: CameraAction,
  keys: readonly KeySpec[],
  name: string,
  desc: string,
): Hotkey => ({
  id,
  group: 'Move',
  keys,
  name,
  desc,
  repeat: action !== 'reset',
  run: ({ api }) => api.camKey(action),
});

/**
 * Makes the row for one digit. Five rows answer to 1 to 5, but the help page tells them in one
 * line: the row for one day carries the sentence and all five keys, and the other four are kept
 * off the page. That first row also brings the tooltip of the powder button, which stands for the
 * whole range.
 */
const zuvere = (days: number): Hotkey => {
  // A name with a number goes through t here, because {n} has to be filled in. This happens as the
  // module loads, so the language must be settled by then.
  const name =
    days === 1 ? 'Zuvere from the last day' : t('Zuvere from the last {n} days', { n: days });
  const tips = [{ on: `[data-days="${days}"]`, name }];
  return {
    id: `powder-${days}`,
    group: 'Layers',
    keys: [at(`Digit${days}`)],
    name,
    run: ({ api }) => showZuvere(days, api.toast),
    ...(days === 1
      ? {
          sentence:
            'Press {keys} to show Zuvere from the last 1, 2, 3, 4 or 5 days. Zuvere is how much the snow depth has changed in that time.',
          helpKeys: ['1', '2', '3', '4', '5'],
          tips: [{ on: 'button[data-layer="powder"]', name: 'Zuvere', keys: '1–5' }, ...tips],
        }
      : { help: false, tips }),
  };
};

/** Shift and a digit, in the order of the help page. */
const EXTRA_DIGITS = [1, 2, 3, 4, 8, 5, 6, 7, 9, 0] as const;

/**
 * Gives a row for each extra with this digit, and an empty list for a digit that no extra has. If
 * two extras shared a digit, both would get a row, and conflicts would report the press.
 */
const extrasAt = (digit: ExtraKey['digit']): Hotkey[] =>
  ROWS.flatMap(([id, { name: rowName, key }]) => {
    // An extra without a key gives undefined, which equals no digit, so it gets no shortcut.
    if (key?.digit !== digit) return [];
    // The name in key goes before that of the extra, which serves only where key has none.
    const { name = rowName, what } = key;
    // One selector does two jobs: through needs it ties the shortcut to the button, and in tips it
    // says where the tooltip belongs.
    const needs = `button.ov-row[data-ov="${id}"]`;
    return {
      id: `ov-${id}`,
      group: 'Overlays',
      keys: [shift(`Digit${digit}`)],
      name,
      desc: `show or hide the ${what}`,
      // Uses run and not click, because the action takes the name and the toast as well as the id.
      run: ({ api }) => pressExtra(id, name, api.toast),
      needs,
      tips: [{ on: needs }],
    };
  });

/**
 * Checks in turn that the mouse has been seen, that the map is the element under it, and that
 * there is ground at that point, with a message of its own for each failure. measureAt comes last
 * because it does the work as well as telling whether it could, so it must not run for a point on
 * a panel or button.
 */
function measureFromPointer({ api, mouse }: HotkeyContext): void {
  if (!mouse) api.toast(t('Move the mouse over the map first'));
  else if (!api.isMap(document.elementFromPoint(mouse.x, mouse.y))) {
    api.toast(t('Point at the terrain, then press the key again'));
  } else if (!api.measureAt(mouse.x, mouse.y))
    api.toast(t('There is no terrain under the pointer'));
}

/**
 * spotInMiddle does the opening itself, and its answer only decides whether the reader gets a
 * message instead.
 */
function openSpot({ api }: HotkeyContext): void {
  if (!api.spotInMiddle()) api.toast(t('There is no terrain in the middle of the view'));
}

/** The help page has each group in this order. Where a layout makes one press mean two rows, the first one wins. */
export const HOTKEYS: readonly Hotkey[] = [
  ...EXTRA_DIGITS.flatMap(extrasAt),
  camera(
    'pan-fwd',
    'pan-forward',
    [at('KeyW')],
    'Pan forward',
    'pan the map forward, away from you',
  ),
  camera('pan-left', 'pan-left', [at('KeyA')], 'Pan left', 'pan the map to the left'),
  camera('pan-back', 'pan-back', [at('KeyS')], 'Pan back', 'pan the map back, towards you'),
  camera('pan-right', 'pan-right', [at('KeyD')], 'Pan right', 'pan the map to the right'),
  camera('yaw-left', 'yaw-left', [at('KeyQ')], 'Turn the view left', 'turn the view to the left'),
  camera(
    'yaw-right',
    'yaw-right',
    [at('KeyE')],
    'Turn the view right',
    'turn the view to the right',
  ),
  camera('tilt-up', 'tilt-up', [shift('KeyW')], 'Tilt up', 'tilt the view up, towards the horizon'),
  camera(
    'tilt-down',
    'tilt-down',
    [shift('KeyS')],
    'Tilt down',
    'tilt the view down, towards a view straight from above',
  ),
  camera(
    'zoom-in',
    'zoom-in',
    [at('KeyZ'), sign('+', quiet), sign('=', quiet), at('NumpadAdd', { label: '+', quiet: true })],
    'Zoom in',
    'zoom in',
  ),
  camera(
    'zoom-out',
    'zoom-out',
    [
      at('KeyX'),
      sign('-', quiet),
      sign('_', quiet),
      at('NumpadSubtract', { label: '-', quiet: true }),
    ],
    'Zoom out',
    'zoom out',
  ),
  camera(
    'reset',
    'reset',
    [at('KeyR'), sign('0', quiet)],
    'Reset the view',
    'go back to the starting view',
  ),
  {
    id: 'overview',
    group: 'Move',
    keys: [at('KeyO')],
    name: 'Overview',
    desc: 'fly out to the whole range, in the tilted 3D look',
    click: '#ctlOverview',
  },
  {
    id: 'north',
    group: 'Move',
    keys: [at('KeyN')],
    name: 'Face north',
    desc: 'turn the map so that north is up',
    click: '#ctlNorth',
  },

  {
    id: 'prev-day',
    group: 'Time',
    keys: [at('KeyC'), sign('ArrowLeft', { label: '←' })],
    name: 'Previous day',
    desc: 'go to the previous day',
    click: '#prevDay',
    repeat: true,
  },
  {
    id: 'next-day',
    group: 'Time',
    keys: [at('KeyV'), sign('ArrowRight', { label: '→' })],
    name: 'Next day',
    desc: 'go to the next day',
    click: '#nextDay',
    repeat: true,
  },
  {
    id: 'pick-date',
    group: 'Time',
    keys: [shift('KeyV')],
    name: 'Choose a date',
    desc: 'open the list of days and choose one',
    click: '#datePill',
  },

  ...[1, 2, 3, 4, 5].map(zuvere),
  {
    id: 'depth',
    group: 'Layers',
    keys: [at('Digit6')],
    name: 'Depth',
    desc: 'show or hide the total snow depth',
    click: ':is(#bar, #sheetLayers) button[data-layer="snow"]',
  },
  {
    id: 'layer-cycle',
    group: 'Layers',
    keys: [at('KeyB')],
    name: 'Next snow layer',
    desc: `step through the snow layers: ${Object.values(SNOW.names).join(', ')}, and back to Off`,
    // Steps through the same table that the help line above is made from, so the two cannot drift
    // apart.
    run: ({ api }) => cycle(SNOW, api.toast),
    tips: [{ on: 'button[data-layer="off"]', name: 'No snow layer' }],
  },
  {
    id: 'terrain-cycle',
    group: 'Layers',
    keys: [at('KeyT')],
    name: 'Next terrain layer',
    desc: `step through the terrain layers: ${Object.values(COVER.names).join(', ').toLowerCase()}, and back to off (a terrain layer replaces the snow layer)`,
    // For the tooltips below, off gets a fuller name, since "Off" alone on a button would not say
    // what is switched off. The help line keeps the short one.
    run: ({ api }) => cycle(COVER, api.toast),
    tips: Object.entries({ ...COVER.names, off: 'No terrain layer' }).map(([id, name]) => ({
      on: `button[data-terrain="${id}"]`,
      name,
    })),
  },
  {
    id: 'layer-opacity',
    group: 'Layers',
    keys: [at('Backquote', { label: '`' })],
    name: 'Terrain opacity',
    desc: 'step terrain opacity through 100, 75, 50 and 25 percent',
    // After 25 percent the next press goes round to 100.
    run: ({ api }) => stepOpacity(api.toast),
    tips: [{ on: '#layerOpacity' }],
  },
  {
    id: 'background',
    group: 'Layers',
    keys: [at('KeyG')],
    name: 'Background',
    desc: 'switch the background between Topo and Satellite',
    run: ({ api }) => cycle(BACKGROUND, api.toast),
    tips: [
      { on: 'button[data-bg="topo"]', name: 'Topo background' },
      { on: 'button[data-bg="satellite"]', name: 'Satellite imagery' },
    ],
  },
  {
    id: 'layers-menu',
    group: 'Layers',
    keys: [shift('KeyZ'), at('KeyL', quiet)],
    name: 'Layers',
    desc: 'open or close the layers box',
    run: ({ api }) => api.toggleLayers(),
  },

  {
    id: 'search',
    group: 'Tools',
    keys: [
      shift('KeyF'),
      sign('/', quiet),
      sign('k', { ctrl: true, label: 'Ctrl+K', quiet: true }),
    ],
    name: 'Search',
    desc: 'search for a peak, hut, ski area or town',
    // Calls the shell and does not press the button, yet needs still binds the shortcut to it:
    // where the search button is absent, the key is not offered.
    run: ({ api }) => api.search(),
    needs: '#searchBtn',
    tips: [{ on: '#searchBtn' }],
  },
  {
    id: 'spot',
    group: 'Tools',
    keys: [at('KeyI')],
    name: 'Spot in the middle of the view',
    desc: 'open the spot card for the middle of the view: snow depth, height, slope and aspect',
    run: openSpot,
  },
  {
    id: 'measure',
    group: 'Tools',
    keys: [shift('KeyX')],
    name: 'Measure from the pointer',
    desc: 'open the measure panel with the point under the mouse pointer as the start. Then click the end point',
    run: measureFromPointer,
    needs: '#spotMeasure',
  },
  {
    id: 'locate',
    group: 'Tools',
    keys: [shift('KeyG')],
    name: 'Find my position',
    desc: 'show where you are on the map',
    click: '#ctlLocate',
  },
  {
    id: 'share',
    group: 'Tools',
    keys: [shift('KeyC')],
    name: 'Share this view',
    desc: 'copy a link to this exact view',
    click: '#ctlShare',
  },
  {
    id: 'fullscreen',
    group: 'Tools',
    keys: [at('KeyF')],
    name: 'Fullscreen',
    desc: 'go fullscreen, or leave fullscreen',
    click: '#ctlFull',
  },
  {
    id: 'snow-anim',
    group: 'Tools',
    keys: [shift('KeyN')],
    name: 'Falling snow',
    desc: 'turn the falling-snow animation on or off',
    run: ({ api }) => api.toggleSnow(),
  },
  {
    id: 'dumps',
    group: 'Tools',
    keys: [shift('KeyD')],
    name: 'Dumps',
    desc: 'open the list of places with the most new snow',
    click: '#mDumps',
  },
  {
    id: 'stations',
    group: 'Tools',
    keys: [shift('KeyE')],
    name: 'Stations',
    desc: 'open the list of weather stations',
    click: '#mStations',
  },

  {
    id: 'menu',
    group: 'App',
    keys: [shift('KeyA')],
    name: 'Settings menu',
    desc: 'open or close the settings menu',
    click: '#menuBtn',
  },
  {
    id: 'trust',
    group: 'App',
    keys: [shift('KeyR')],
    name: 'Freshness and trust',
    desc: 'open the page about how fresh and how trustworthy the forecast is',
    click: '#fresh',
    tips: [{ on: '#fresh, #mTrust' }],
  },
  {
    id: 'station-error',
    group: 'App',
    keys: [shift('KeyQ')],
    name: 'Station error',
    desc: 'open the page about how well the forecast matched the weather stations',
    click: '#accChip',
  },
  {
    id: 'gpx',
    group: 'App',
    keys: [shift('KeyB')],
    name: 'Load a GPX tour',
    desc: 'load a GPX tour from your device. It stays on your device',
    click: '#mGpx',
  },
  {
    id: 'recalibrate',
    group: 'App',
    keys: [shift('KeyT')],
    name: 'Recalibrate appendage',
    desc: 'change your reference length',
    click: '#mRecal',
  },
  {
    id: 'fps',
    group: 'App',
    keys: [shift('Backquote', { label: '`' })],
    name: 'Frame rate',
    desc: 'show or hide the frame rate readout (frames per second, frame time, GPU time)',
    click: '#fpsShow',
    tips: [{ on: '#fpsRow' }],
  },
  {
    id: 'help',
    group: 'App',
    keys: [sign('?'), at('F1', { label: 'F1' })],
    name: 'Help',
    desc: 'open this help page, or close it again',
    // "?" is found by its character, so it works on whatever key the layout has it. F1 goes by its
    // code and only without Shift.
    run: ({ api }) => api.toggleHelp(),
    tips: [{ on: '#mHelp' }],
  },
  {
    id: 'escape',
    group: 'App',
    keys: [sign('Escape', { label: 'Esc' })],
    name: 'Close',
    desc: 'close the topmost thing: a measurement, a card, a panel or the search',
    // Being passive, the row leaves Escape its meaning in the browser, such as leaving fullscreen.
    run: ({ api }) => api.escape(),
    passive: true,
  },
];

/**
 * The order of the table settles a press that fits two rows. On a French keyboard Digit6 types
 * "-", and zoom-out stands before depth, so the map zooms out. On a Swiss one Shift and Digit1
 * type "+", and the overlays stand before zoom-in, so the pistes win. Moving rows can change both.
 * Absent controls are not looked at here; that is the part of isOffered.
 */
export const findRow = (event: KeyPress): Hotkey | undefined => findIn(HOTKEYS, event);
/**
 * Compares the rows as they are written, by code or by character. Overlaps that come from a
 * layout, such as "-" on Digit6, are not in the list.
 */
export const conflicts = (): string[] => conflictsIn(HOTKEYS);

/** The controls of what the page lacks are hidden or not there, and their shortcuts are no shortcuts. */
export const isOffered = ({ needs, click }: Hotkey): boolean => hasControl(needs ?? click);

/** Does what a row stands for. */
export function act({ click, run }: Hotkey, context: HotkeyContext): void {
  // run goes first. A row with only click presses the control itself, so key and mouse take the
  // same path, and a row with neither does nothing.
  if (run) run(context);
  else if (click) press(click);
}
