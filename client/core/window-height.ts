// The window's height in CSS pixels, remembered: a phone's browser lays the whole page out to answer that.
let knownPx: number | undefined;

// Heard before all who ask for it then.
globalThis.addEventListener?.(
  'resize',
  () => {
    knownPx = undefined;
  },
  { capture: true },
);

export function windowHeight(): number {
  knownPx ??= innerHeight;
  return knownPx;
}
