// Computed styles as numbers. Pure; a text that is not understood counts as none.

/** Red, green, blue and alpha, from 0 to 1. */
export type Colour = readonly [red: number, green: number, blue: number, alpha: number];
/** A code of `OPS`, and how much of it. */
export type ColourOp = readonly [code: number, amount: number];

/** By these numbers the shader knows the colour functions of a filter; 0 is none. */
export const OPS = {
  saturate: 1,
  brightness: 2,
  contrast: 3,
  grayscale: 4,
  sepia: 5,
  invert: 6,
} as const;
const CODES: ReadonlyMap<string, number> = new Map(Object.entries(OPS));
const MOST_OPS = 4;

export interface GlassFilter {
  /** Of the blur, in CSS pixels. */
  readonly sigma: number;
  /** The last `MOST_OPS`, in their order. */
  readonly ops: readonly ColourOp[];
}

/** A name, and arguments that may have brackets of their own. */
const CALL = /([a-z-]+)\(((?:[^()]|\([^()]*\))*)\)/g;

export function parseFilter(text: string): GlassFilter | null {
  if (!text || text === 'none') return null;
  const ops: ColourOp[] = [];
  let variance = 0;
  for (const [, name, argument] of text.matchAll(CALL)) {
    if (name === 'blur') variance += (Number.parseFloat(argument) || 0) ** 2;
    const code = CODES.get(name);
    const amount = Number.parseFloat(argument || '1') / (argument.endsWith('%') ? 100 : 1);
    if (code && Number.isFinite(amount)) ops.push([code, amount]);
  }
  return { sigma: Math.sqrt(variance), ops: ops.slice(-MOST_OPS) };
}

export function parseColor(text: string): Colour {
  const inner = /rgba?\(([^)]*)/.exec(text)?.[1] ?? '';
  const [red, green, blue, alpha = 1] = inner.split(/[\s,/]+/).map(Number.parseFloat);
  return blue >= 0 ? [red / 255, green / 255, blue / 255, alpha] : [0, 0, 0, 0];
}

/** Of a corner, in an element of `w` by `h` pixels. An elliptic one counts as round. */
export function radius(text: string, w: number, h: number): number {
  const value = Number.parseFloat(text) || 0;
  return /^\S+%/.test(text) ? (value / 100) * Math.min(w, h) : value;
}
