// Legend, colours and depth scale of the shown layer: they change together, so that a colour always means
// what the legend says.
import { language, number, t } from '../../core/language/i18n.ts';
import { metric, onChange as onUnits, unit } from '../../core/language/units.ts';
import { isDepth } from '../../core/map-layers.ts';
import { gapSentence, hasForecast } from '../../forecast/calendar.ts';
import { roundRes } from '../../ground/readouts/terrain-note.ts';
import type { LegendSpec } from '../../look/legend.ts';
import { renderCoverLegend, renderLegend } from '../../look/legend.ts';
import { NO_DANGER } from '../../map/ports/avalanche.ts';
import { isFaint } from '../../shading/covers.ts';
import { isUnheardOf } from '../days/unheard-of.ts';
import type { ShellContext } from '../shell-context.ts';
import { createViewRays } from '../view-rays.ts';
import { depthLabel } from './depth-label.ts';
import { createDepthScale, type DepthScale, depthTop } from './depth-scale.ts';
import { createForecastGap, hasBase, isPictured } from './forecast-gap.ts';
import { colourEnds, type LegendFacts, legendSpec } from './legend-spec.ts';
import { createRamps } from './ramps.ts';

/** Metres at full colour before any snow has come. */
const START_TOP_M = 1.5;

/** View distances to what somebody looks at: the ground farther off is always coarser. */
const LOOKED_AT = 2;

/** Under another layer: the avalanche legend looks at all that is in view, with every pass of a moving map. */
const UNASKED = { ...NO_DANGER, note: '', warnings: [] };

export interface LayerLookParts {
  modelNote(): string;
  dataHost(): string;
}

export function createLayerLook(ctx: ShellContext, parts: LayerLookParts) {
  const { $, S, runtime } = ctx;
  const { FOREIGN, TERRAIN, MERC_ROOT } = ctx.roots;
  const groundHost = FOREIGN[MERC_ROOT] ?? FOREIGN[TERRAIN] ?? '';
  const lookForGap = createForecastGap(ctx);
  const lookAround = createViewRays(ctx);
  const rampOf = createRamps();
  let hasDarkGround = false;
  let topM = START_TOP_M;
  let drawn = '';
  let coarsestM = Number.NaN;

  /** From far out those of the picture: cells wait there as the last view near by has left them. */
  function shownDepths(): number[] {
    const shown = ctx.map.ovShowing()
      ? [S.ov?.image]
      : [...(S.ts?.tiles.values() ?? [])].map(({ fieldA }) => fieldA);
    return shown.flatMap((snow) => snow?.stats?.p90 ?? []);
  }

  function bindColours(): void {
    if (S.layer === 'off') return;
    ctx.map.setColorScale(rampOf(S.layer), ...colourEnds(S.layer, topM));
  }

  function applyDepthScale(): void {
    if (!isDepth(S.layer)) return;
    const isMore = S.lodBusy > 0 && !S.firstPass && !ctx.map.ovShowing();
    const next = depthTop(shownDepths(), topM, isMore);
    if (next === topM) return;
    topM = next;
    ctx.map.poke();
  }

  /** The day's snow has come for a view, or some more of it. */
  const scale: DepthScale = createDepthScale(runtime, () => {
    applyDepthScale();
    hasDarkGround = lookForGap();
    updateLegend();
  });

  /** Why there is no snow of the shown day to see; "" where there is some. */
  function gap(): string {
    const row = ctx.env.row();
    if (!row) return '';
    if (!hasForecast(row, S)) return isUnheardOf(row, S) ? t('no connection') : gapSentence(row);
    const isNearer = ctx.map.ovShowing() && !isPictured(ctx) && hasBase(ctx);
    return isNearer ? t('Zoom in to see where the most snow lies.') : '';
  }

  /** Of all that somebody looks at: finer ground in the middle tells nothing of the slope beside it. */
  function terrainM(): number {
    const { map } = ctx;
    const { merc } = S;
    if (S.terrain !== 'slope' || !merc || map.camMoving()) return coarsestM;
    const { rays, distancesM } = lookAround();
    const reachM = LOOKED_AT * map.viewDistance();
    const spacingsM = rays
      .filter((hit) => hit !== null)
      .filter((_, i) => distancesM[i]! < reachM)
      .map(({ x, z }) => merc.sourceResAt(x, z))
      .filter(Number.isFinite);
    coarsestM = roundRes(Math.max(...spacingsM));
    return coarsestM;
  }

  function facts(): LegendFacts {
    return {
      layer: S.layer,
      terrain: S.terrain,
      row: ctx.env.row(),
      gap: gap(),
      since: S.since,
      hasBase: hasBase(ctx),
      hasDarkGround: hasDarkGround && !ctx.map.ovShowing(),
      depthTopM: topM,
      depthText: depthLabel(topM),
      stationsDay: S.showStations && !S.stationsError ? (S.stationsDay?.date ?? null) : null,
      modelNote: parts.modelNote(),
      foreignHost: S.layer === 'off' ? groundHost : parts.dataHost(),
      landcover: S.lcIx ? (S.lcIx.attribution ?? '') : S.lcIx,
      hasLandcoverFailed: S.ts?.landCover.hasFailed ?? false,
      terrainM: terrainM(),
      avalanche: S.terrain === 'avalanche' ? ctx.neighbours.avalanche.avyLegend : UNASKED,
      faintAt: isFaint(S.terrainOpacity) ? S.terrainOpacity : null,
    };
  }

  function show(spec: LegendSpec): void {
    const legend = $('legend');
    S.legend =
      spec.vmin === undefined || spec.vmax === undefined
        ? null
        : { vmin: spec.vmin, vmax: spec.vmax, tickX: spec.tickX };
    if (S.layer === 'off') renderCoverLegend(legend, spec);
    else renderLegend(legend, spec);
  }

  /** Writes only what has changed: it runs with every pass of a moving map. */
  function updateLegend(): void {
    bindColours();
    if (S.isCovered) return; // nobody reads it behind the loading screen
    const now = facts();
    const key = JSON.stringify([now, now.depthText(topM), metric(), unit(), language, number(1)]);
    if (key === drawn) return;
    drawn = key;
    const spec = legendSpec(now);
    if (spec) show(spec);
    else {
      S.legend = null;
      renderLegend($('legend'), null);
      $('legend').hidden = false; // the styles hide it, but not from whoever draws a tour
    }
  }

  onUnits(updateLegend);
  return { ...scale, updateLegend };
}
