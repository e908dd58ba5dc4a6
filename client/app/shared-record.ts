// The record that the page's parts share, as far as it stands before the map does.
import { viewQuery } from '../core/address/urlstate.ts';
import { installLanguage, languagePills, t } from '../core/language/i18n.ts';
import { missingPart } from '../core/missing-part.ts';
import { fetchJSON } from '../core/net/fetches.ts';
import { net } from '../core/net/net.ts';
import { createPanelFocus } from '../core/panel-focus.ts';
import { nq } from '../core/raster/nq.ts';
import { browserRuntime as runtime } from '../core/runtime.ts';
import { WINDOWS } from '../core/windows.ts';
import { createForecast } from '../forecast/forecast.ts';
import { Imagery } from '../ground/pictures/imagery.ts';
import { createUploads } from '../ground/uploads.ts';
import { startState } from '../map/app-state.ts';
import type { MapEnv, MapSettings } from '../map/env.ts';
import type { SceneMakers } from '../map/scene/scene-makers.ts';
import { overviewMakers } from '../overview/makers.ts';
import { makeLabels } from '../places/labels/make-labels.ts';
import { createCastShadows } from '../sky/cast-shadows.ts';
import { createSkyBg } from '../sky/sky-background.ts';
import { createSkyMarks } from '../sky/sky-marks.ts';
import { PointLayer } from '../stations/point-layer.ts';
import { makeSnowfall } from '../weather/snowfall/snowfall.ts';
import { dataRoots } from './data-roots.ts';
import type { Neighbours } from './neighbours.ts';
import { elementFinder } from './page-elements.ts';
import { createSplash, type Splash } from './progress/splash.ts';
import { readQuality } from './quality/quality.ts';
import { createOpenOverlays } from './sheets/overlay-entry.ts';
import type { ShellBase } from './shell-context.ts';
import { shellNews } from './shell-news.ts';
import { startChoices } from './start-choices.ts';

/**
 * Goes through `t` before it is shown, so this English sentence is also what the translation is
 * looked up by.
 */
const NO_WEBGL =
  'This app needs WebGL 2, which this browser or graphics driver does not provide. A current Chrome, Safari, Edge or Firefox usually does.';

/** Files come by the dozen, and each tells of every piece: the loading screen is painted this often. */
const PROGRESS_MS = 300;

const MAKE: SceneMakers = {
  skyBg: createSkyBg,
  skyMarks: createSkyMarks,
  castShadows: createCastShadows,
  labels: makeLabels,
  snowfall: makeSnowfall,
  // A class cannot be called without `new`, so this arrow turns it into a maker that takes the
  // scene.
  pointLayer: (scene) => new PointLayer(scene),
  overview: overviewMakers,
};

/** Null for a browser that cannot draw the map, which the page then says. */
export function createSharedRecord(
  neighbours: Neighbours,
): { base: ShellBase & MapSettings; splash: Splash } | null {
  const $ = elementFinder(document);
  const q = viewQuery();
  installLanguage();
  const splash = createSplash($, net, runtime);
  let isProgressDue = false;
  // The first news starts a timer and later news is dropped until it fires. News at 0, 50 and 290
  // ms thus gives one update, at 300 ms.
  net.on(() => {
    if (isProgressDue) return;
    isProgressDue = true;
    runtime.after(PROGRESS_MS, () => {
      // Cleared ahead of the update, so news that comes while it runs starts a new timer and is
      // not lost.
      isProgressDue = false;
      splash.update();
    });
  });
  // A closed sheet costs no drawing.
  for (const sheet of document.querySelectorAll('.sheet:not(.open)')) sheet.classList.add('shut');

  // The splash has to exist by now, because it is what shows the failure. The caller gets null and
  // has no record to go on with.
  const QUALITY = readQuality(runtime, neighbours.phone);
  if (!QUALITY) {
    splash.fail(t(NO_WEBGL));
    return null;
  }
  const uploads = createUploads(runtime);
  // Later spreads win: a choice from the address or from storage replaces the default of the same
  // name, and `isCovered` starts true whatever either says.
  const S = {
    ...startState(new Imagery(uploads), QUALITY.fieldCache),
    ...startChoices(q, runtime.local),
    isCovered: true,
  };
  // `isNative` is false both without a `phoneShell` and for a value in it that is not exactly
  // true.
  const roots = dataRoots({
    location,
    base: document.baseURI,
    query: q,
    isNative: globalThis.phoneShell?.isNative === true,
    channel: runtime.local.read('velmora.channel'),
  });
  // `S` is the same object that `createForecast` gets. `REDUCED` is a boolean read once, here,
  // while `mqPhone` is the query itself, whose `matches` follows the window.
  const made = {
    S,
    QUALITY,
    q,
    $,
    runtime,
    REDUCED: matchMedia('(prefers-reduced-motion: reduce)').matches,
    uploads,
    splash,
    TERRAIN: roots.TERRAIN,
    MERC_ROOT: roots.MERC_ROOT,
    make: MAKE,
    ...createForecast(S, { fetchJSON, nq }),
    roots,
    neighbours,
    mqPhone: matchMedia(WINDOWS.phone),
    news: shellNews(),
    overlays: createOpenOverlays(history),
    panelFocus: createPanelFocus(),
  };
  // Sees all that is put into the record later.
  const env: MapEnv = Object.create(made);
  // `env.toast` is looked up when this is called, so the record may get its toast after this
  // function has returned.
  const tellMissing = () => env.toast(missingPart(S));
  // The pills are made anew for both places: a DOM node has one parent, and appending the same
  // ones twice would move them.
  for (const id of ['language', 'unitsLang'] as const) $(id).append(...languagePills(tellMissing));
  // `Object.assign` changes `made` and returns it, so `base` is the very prototype of `env`. A
  // spread copy would cut the two apart, and `env` would miss what is added to `base` later.
  return { base: Object.assign(made, { env }), splash };
}
