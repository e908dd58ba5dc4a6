// Which roads and paths are drawn from how far, and how. Pure; colours are 0xRRGGBB as displayed.
import type { LineStyle } from '../lines/line-style.ts';

const OCHRE = 0xd9a05b;
const DIM_OCHRE = 0xbf8f58;
const GREY = 0xb5b0a6;
const PATH = 0xe7e2d4;
const CLOSED = 0x8c929c;
const CLOSED_WIDTH = 0.85;
const DOTTED = 4;

interface WayStyle extends LineStyle {
  /** 0 for ways that are drawn from anywhere, 2 for those that only show near by. */
  readonly level: 0 | 1 | 2;
}

/** By class, the most important first: where there are too many, the last ones go. */
const WAYS: Readonly<Record<string, WayStyle>> = {
  t1: { color: OCHRE, wmul: 1.25, level: 0 },
  t2: { color: OCHRE, wmul: 1.2, level: 0 },
  f0: { color: OCHRE, wmul: 1.05, level: 0 },
  s0: { color: GREY, wmul: 1, level: 0 },
  r0: { color: GREY, wmul: 0.8, level: 1 },
  t3: { color: DIM_OCHRE, wmul: 0.95, level: 1 },
  t0: { color: OCHRE, wmul: 0.95, level: 1 },
  t4: { color: DIM_OCHRE, wmul: 0.78, level: 2 },
  t5: { color: DIM_OCHRE, wmul: 0.7, level: 2 },
};
const OTHER_WAY: WayStyle = { color: OCHRE, wmul: 0.95, level: 0 };
const PATH_STYLE: WayStyle = { color: PATH, wmul: 0.62, dash: DOTTED, level: 2 };

const ORDER = [...Object.keys(WAYS), 'p1', 'p2', 'p3', 'p4', 'p5', 'p6', 'p9'];

export const isPath = (cls: string) => cls.startsWith('p');

const wayOf = (cls: string): WayStyle =>
  isPath(cls) ? PATH_STYLE : (Object.hasOwn(WAYS, cls) && WAYS[cls]) || OTHER_WAY;

export function wayStyle(cls: string, isClosed: boolean): LineStyle {
  const { color, wmul, dash } = wayOf(cls);
  if (!isClosed) return { color, wmul, dash };
  return { color: CLOSED, wmul: isPath(cls) ? wmul : wmul * CLOSED_WIDTH, dash };
}

/** How much is drawn with the camera so many metres away. */
export const levelAt = (d: number): number => (d < 5000 ? 2 : d < 10_500 ? 1 : 0);

const MOST_LINES = 4000;

/** Those of a level, in their order; of too many the least important go. */
export function chooseWays<Way extends { readonly cls: string }>(
  ways: readonly Way[],
  level: number,
  most = MOST_LINES,
): readonly Way[] {
  const shown = ways.filter(({ cls }) => wayOf(cls).level <= level);
  if (shown.length <= most) return shown;
  const rankOf = ({ cls }: Way) => ORDER.indexOf(cls) >>> 0; // what is not listed comes last
  const kept = new Set([...shown].sort((a, b) => rankOf(a) - rankOf(b)).slice(0, most));
  return shown.filter((way) => kept.has(way));
}
