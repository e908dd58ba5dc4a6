// What lies under the data layer: Topo or Satellite, the season, and whose pictures.
import { t } from '../../core/language/i18n.ts';
import { isOffline } from '../../core/missing-part.ts';
import { createBackgroundControl } from '../../look/background-control.ts';
import type { MapCommands } from '../../map/view/mapview.ts';
import type { ShellContext } from '../shell-context.ts';
import { createImagerySources } from './imagery-sources.ts';
import { createWinterLook } from './winter-look.ts';

export interface BackgroundParts {
  /** Names whose pictures and data are on the screen. */
  renderAttribution(): void;
  writeUrl(change: (address: URL) => void): void;
}

/** After the sheets, before the layer controls. */
export function createBackground(
  ctx: ShellContext,
  { renderAttribution, writeUrl }: BackgroundParts,
) {
  const { $, QUALITY, q, runtime } = ctx;
  const winter = createWinterLook(ctx, renderAttribution);
  const { preferImagery } = createImagerySources(ctx);
  ctx.S.imagery.onUse = renderAttribution;

  const season = createBackgroundControl({
    hosts: [$('layerBackground'), $('lpBackground'), $('barBg')],
    runtime,
    query: q,
    slow: QUALITY.slowNet,
    writeUrl,
    onChange(mode) {
      ctx.map.applyLayerUniforms();
      if (mode === 'satellite') {
        ctx.map.focusImagery();
        // The device may have some from earlier visits.
        if (isOffline(ctx.S)) ctx.env.toast(t('New satellite pictures need a network connection'));
      }
      ctx.neighbours.topo.refresh();
      ctx.paintLayerSummaries();
      ctx.map.poke();
    },
    onShown: () => ctx.paintLayerSummaries(),
    onTooFar: () => ctx.env.toast(t('Zoom in to see satellite pictures')),
  });

  const setBackground: MapCommands['setBackground'] = (mode, options) => {
    season.set(mode);
    if (options?.winter !== undefined) ctx.neighbours.mapOv.set('winter', options.winter);
  };
  return { ...winter, season, setBackground, preferImagery };
}
