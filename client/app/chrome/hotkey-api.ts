// What the keyboard's shortcuts ask of the shell.
import { heightInName } from '../../places/names/place-names.ts';
import type { HotkeyApi } from '../keys/hotkeys.ts';
import { closeBesideTour } from '../sheets/beside-tour.ts';
import type { ShellContext } from '../shell-context.ts';

/** By shares of the window. */
const pagePoint = (across: number, down: number) => ({
  clientX: across * innerWidth,
  clientY: down * innerHeight,
});

export type KeyToggles = Pick<HotkeyApi, 'toggleSnow' | 'toggleHelp' | 'toggleLayers'>;

/**
 * Builds the shortcuts' view of the shell. The toggles pass through unchanged, while the other
 * functions read ctx and the neighbours when a key is pressed, so they follow the current state.
 */
export function hotkeyApi(ctx: ShellContext, parts: KeyToggles): HotkeyApi {
  const { $, S, neighbours } = ctx;

  function measureAt(x: number, y: number): boolean {
    if (ctx.env.reportingMap() || !S.ts) return false;
    ctx.map.aimRay(x, y);
    const hit = ctx.map.pickAimed();
    return hit !== null && neighbours.measure.start(hit);
  }

  /** Null while no place is open, or none in the view. */
  function openPlace() {
    const { frame, ts, exag } = S;
    // A place open in a tour goes before the highlighted one.
    const place = neighbours.tourPlaces.place ?? S.highlightPlace;
    if (!place || !frame || !ts) return null;
    const [x, z] = frame.toWorld(place.lon, place.lat);
    const h = ts.finestHeightAt(x, z);
    const { x: right, y: up, z: depth } = ctx.map.projectPoint(x, h * exag, z);
    // Written as a negated test so that NaN from the projection also counts as out of view.
    if (!(Math.abs(right) < 1 && Math.abs(up) < 1 && depth < 1)) return null;
    // The projection runs from -1 to 1 with up positive, the window from 0 to 1 downwards: right 0
    // and up 0.5 become 0.5 across and 0.25 down.
    return { place, hit: { x, z, h }, at: pagePoint((1 + right) / 2, (1 - up) / 2) };
  }

  /** That of the open place, which rarely lies in the very middle. */
  function spotInMiddle(): boolean {
    if (ctx.env.reportingMap() || !S.ts) return false;
    const open = openPlace();
    if (open) {
      const { at, hit, place } = open;
      const about = { name: place.name, surveyedM: heightInName(place) };
      neighbours.spot.openReadout(at, hit, about);
      return true;
    }
    const middle = pagePoint(0.5, 0.5);
    const hit = ctx.map.hitAt(middle.clientX, middle.clientY);
    if (hit) neighbours.spot.openReadout(middle, hit);
    return hit !== null;
  }

  function closeTopmost(): void {
    const { layerSelector, measure, mapOv, search, spot } = neighbours;
    // Read before anything closes, as closing may take the focus out of the menu.
    const restore = $('layerMenu').contains(document.activeElement);
    // The chain stops at the first that reports it closed something, so one press ends one thing.
    // Only when none did are search, sheets and readout closed together.
    const isDone =
      layerSelector.close({ restore, suppressHover: true }) ||
      measure.escape() ||
      mapOv.dismiss() ||
      closeBesideTour(ctx);
    if (isDone) return;
    search.close();
    ctx.closeSheets();
    spot.closeReadout();
  }

  return {
    ...parts,
    camKey: (action) => ctx.map.gestures.camKey(action),
    isMap: (element) => ctx.map.isMapTarget(element),
    toast: (text) => ctx.env.toast(text),
    helpEl: $('helpBody'),
    search: () => neighbours.search.open(),
    spotInMiddle,
    measureAt,
    escape: closeTopmost,
  };
}
