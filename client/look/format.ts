// Small formatters that the panels share.
import { number } from '../core/language/i18n.ts';
import type { Rgba } from '../shading/colour.ts';
import { CMAPS } from '../shading/ramps.ts';

/** With exactly so many decimals; a dash for no value. */
export function fmt(value: number | null | undefined, decimals = 2, unit = ''): string {
  if (value == null || Number.isNaN(value)) return '–';
  const digits = { minimumFractionDigits: decimals, maximumFractionDigits: decimals };
  return number(value, { ...digits, useGrouping: false }) + unit;
}

const NICE = [
  0.05, 0.1, 0.15, 0.2, 0.25, 0.3, 0.4, 0.5, 0.6, 0.8, 1, 1.25, 1.5, 2, 2.5, 3, 4, 5, 6, 8, 10,
];

/** The top of a scale that holds a value and reads well. */
export const niceCeil = (value: number): number =>
  NICE.find((nice) => nice >= value) ?? Math.ceil(value);

const NO_ERROR_KNOWN: Rgba = [0.5, 0.5, 0.5, 0.75];

/** Red for a model that is too shallow, blue for one too deep; full at `scale`, in the error's unit. */
export function residColor(error: number | null | undefined, scale: number): Rgba {
  if (error == null || Number.isNaN(error)) return NO_ERROR_KNOWN;
  const t = Math.min(1, Math.max(0, 0.5 + error / (2 * scale)));
  const [r, g, b] = CMAPS.resid(t);
  return [r, g, b, 1];
}

/** Files name a model by a text or by a record. */
export function modelId(model: unknown): string {
  if (typeof model === 'string') return model;
  const { id, name, path } = (model ?? {}) as Record<string, unknown>;
  return String(id ?? name ?? path ?? '');
}
