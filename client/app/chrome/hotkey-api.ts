// What the keyboard's shortcuts ask of the shell.
import type { HotkeyApi } from '../keys/hotkeys.ts';
import type { ShellContext } from '../shell-context.ts';

export type KeyToggles = Pick<HotkeyApi, 'toggleSnow' | 'toggleHelp' | 'toggleLayers'>;

export function hotkeyApi(ctx: ShellContext, parts: KeyToggles): HotkeyApi {
  const { $, S, neighbours } = ctx;

  function measureAt(x: number, y: number): boolean {
    if (ctx.env.reportingMap() || !S.ts) return false;
    ctx.map.aimRay(x, y);
    const hit = ctx.map.pickAimed();
    return hit !== null && neighbours.measure.start(hit);
  }

  function spotInMiddle(): boolean {
    const [clientX, clientY] = [innerWidth / 2, innerHeight / 2];
    const hit = ctx.env.reportingMap() || !S.ts ? null : ctx.map.hitAt(clientX, clientY);
    if (hit) neighbours.spot.openReadout({ clientX, clientY }, hit);
    return hit !== null;
  }

  function closeTopmost(): void {
    const { layerSelector, measure, mapOv, search, spot } = neighbours;
    const restore = $('layerMenu').contains(document.activeElement);
    const isDone =
      layerSelector.close({ restore, suppressHover: true }) || measure.escape() || mapOv.dismiss();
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
