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
