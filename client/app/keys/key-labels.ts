// What is printed on a shortcut's keys. Pure, but for the layout that the browser may tell.
import type { KeySpec } from './find-row.ts';

/** The character on each key by its place, where the browser tells it. */
export type KeyboardLayout = Pick<ReadonlyMap<string, string>, 'get' | 'values'>;

let layout: KeyboardLayout | undefined;

export function setKeyboardLayout(map: KeyboardLayout): void {
  layout = map;
}

/** "KeyW" and "Digit1" are named after what most keyboards have there. */
const plainCode = (code = '') => code.replace(/^(Key|Digit)(?=.$)/, '');

const upper = (text: string) => (text.length === 1 ? text.toUpperCase() : text);

function printed({ label, key, code }: KeySpec): string {
  const own = layout?.get(code ?? '');
  return own?.length === 1 ? upper(own) : (label ?? upper(key ?? plainCode(code)));
}

/** An alias that needs Shift on this keyboard may be another shortcut there: a German "/" is Shift+7. */
export const isReliable = ({ key, quiet }: KeySpec): boolean =>
  !layout || !quiet || !key || [...layout.values()].includes(key);

export const labelOf = (spec: KeySpec): string => (spec.shift ? 'Shift+' : '') + printed(spec);

export const labelsOf = (specs: readonly KeySpec[]): string[] => [
  ...new Set(specs.filter(isReliable).map(labelOf)),
];

/** As assistive technology wants it. */
export const ariaKeys = ({ ctrl, shift, key, code }: KeySpec): string =>
  (ctrl ? 'Control+' : '') + (shift ? 'Shift+' : '') + (key ?? plainCode(code));
