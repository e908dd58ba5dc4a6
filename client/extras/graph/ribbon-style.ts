// How wide and how bright a connection of the tour network is drawn: the more goals it leads to the wider, the
// better its season the brighter. Pure. Colours are 0xRRGGBB as displayed, months count from 0.
import { clamp } from '../../core/clamp.ts';
import type { LineStyle } from '../lines/line-style.ts';
import type { RibbonFeature } from './graph-files.ts';

/** What the layer is as wide as, in CSS pixels. */
export const CORE_PX = 2.6;

const WIDTH_MIN_PX = 1.2;
const WIDTH_MAX_PX = 5;
const WIDTH_DOWN_MAX_PX = 2.4;
/** So many goals make a ribbon as wide as it gets. */
const OBJ_FULL = 20;

/** In no month, and where nobody knows. */
const BRIGHT_FLOOR = 0.34;
const BRIGHT_MID = 0.66;
export const SEASON_MAX = 15;

const SLATE = [0x94a3b8, 0xf8fafc] as const;
const MIST = [0x6495b3, 0xbae6fd] as const;

function widthPx({ obj, down }: Pick<RibbonFeature, 'obj' | 'down'>): number {
  const share = clamp((obj - 1) / (OBJ_FULL - 1), 0, 1);
  const px = WIDTH_MIN_PX + (WIDTH_MAX_PX - WIDTH_MIN_PX) * Math.sqrt(share);
  return down ? Math.min(WIDTH_DOWN_MAX_PX, px) : px;
}

/** From 0 to 1; null where it is not known, or no month is shown. */
function seasonShare(season: RibbonFeature['season'], month: number): number | null {
  const tours = season?.[month];
  return Number.isFinite(tours) ? clamp((tours as number) / SEASON_MAX, 0, 1) : null;
}

function mixRGB(dim: number, bright: number, share: number): number {
  const channel = (shift: number) => {
    const [from, to] = [(dim >> shift) & 255, (bright >> shift) & 255];
    return Math.round(from + share * (to - from)) << shift;
  };
  return channel(16) | channel(8) | channel(0);
}

/** -1 for no month. */
export function ribbonStyle(
  ribbon: Pick<RibbonFeature, 'obj' | 'down' | 'season'>,
  month: number,
): LineStyle {
  const known = seasonShare(ribbon.season, month);
  const share = known ?? (BRIGHT_MID - BRIGHT_FLOOR) / (1 - BRIGHT_FLOOR);
  const [dim, bright] = ribbon.down ? MIST : SLATE;
  return { color: mixRGB(dim, bright, share), wmul: widthPx(ribbon) / CORE_PX };
}
