// The layers that a page opens with: as its address says, else as the device remembers.
import { isCover, isSnow, type SnowLayer } from '../core/map-layers.ts';
import type { TextStore } from '../core/runtime.ts';
import type { AppState } from '../map/app-state.ts';
import { isFaint } from '../shading/covers.ts';

type StartChoices = Pick<AppState, 'layer' | 'terrain' | 'primary' | 'terrainOpacity' | 'since'>;

/** Older links name backgrounds and the slope cover here too. */
const NO_SNOW: readonly (string | null)[] = ['off', 'topo', 'photo', 'slope'];
const OPACITY = 78;
const DAYS_BACK = 3;

/** Blank is no number, though 0 by conversion. */
const numberOf = (text: string | null) => (text?.trim() ? Number(text) : Number.NaN);

function snowOf(choice: string | null): SnowLayer {
  if (NO_SNOW.includes(choice)) return 'off';
  return isSnow(choice) ? choice : 'snow';
}

function opacityOf(text: string | null): number {
  const percent = numberOf(text);
  return percent >= 0 && percent <= 100 ? percent : OPACITY;
}

function daysOf(text: string | null): number {
  const days = numberOf(text);
  return Number.isInteger(days) && days >= 1 && days <= 5 ? days : DAYS_BACK;
}

/** Whoever hid the colours for a moment may not think of it at the next visit, and take bare ground for safe. */
function rememberedOpacity(local: Pick<TextStore, 'read'>): number {
  const percent = opacityOf(
    local.read('brelkan.terrainOpacity') ?? local.read('brelkan.layerOpacity'),
  );
  return isFaint(percent) ? OPACITY : percent;
}

/** A link that names any layer is shown as it was made, so that nothing remembered mixes in. */
export function startChoices(
  query: Pick<URLSearchParams, 'get' | 'has'>,
  local: Pick<TextStore, 'read'>,
): StartChoices {
  const linkedLayer = query.get('layer');
  const linkedCover = query.get('terr') ?? (linkedLayer === 'slope' ? 'slope' : null);
  const isLinked = ['layer', 'terr', 'mode'].some((key) => query.has(key));
  const remembered = (key: string) => (isLinked ? null : local.read(key));

  const cover = linkedCover ?? remembered('brelkan.terrain');
  const terrain = isCover(cover) ? cover : 'off';
  const layer = terrain === 'off' ? snowOf(linkedLayer ?? remembered('brelkan.layer')) : 'off';
  const mode = query.get('mode') ?? remembered('brelkan.mode');
  const isTerrain = terrain !== 'off' || (layer === 'off' && mode === 'terrain');
  return {
    layer,
    terrain,
    primary: isTerrain ? 'terrain' : 'snow',
    terrainOpacity: query.has('opacity')
      ? opacityOf(query.get('opacity'))
      : rememberedOpacity(local),
    // Links leave the usual number unsaid.
    since: daysOf(query.get('since') ?? remembered('brelkan.since')),
  };
}
