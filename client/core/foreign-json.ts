// For JSON from elsewhere, whose members may be of any kind.

export const isRecord = (value: unknown): value is Readonly<Record<string, unknown>> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** No text, and neither NaN nor endless. */
export const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** Undefined for a text that is no JSON, as one that was torn. */
export function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Empty for anything else. */
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

export const isOneOf = <Word>(words: readonly Word[], value: unknown): value is Word =>
  (words as readonly unknown[]).includes(value);

/** Records and lists give none; some of them cannot even be made text. */
export const asText = (value: unknown) => (typeof value === 'object' ? '' : String(value ?? ''));
