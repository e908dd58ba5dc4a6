// The window's size in CSS pixels, remembered: a phone's browser lays the whole page out to answer that. For all that
// asks with each frame.
let known: readonly [width: number, height: number] | undefined;

// Heard before all who ask for it then.
globalThis.addEventListener?.(
  'resize',
  () => {
    known = undefined;
  },
  { capture: true },
);

export function windowSize(): readonly [width: number, height: number] {
  if (!known) {
    const { innerWidth, innerHeight } = globalThis;
    known = [innerWidth, innerHeight];
  }
  return known;
}
