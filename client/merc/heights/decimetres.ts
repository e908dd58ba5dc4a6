// Heights in decimetres as the avalanche layer takes them: 0 for no data, nothing below 1.

const clamped = (decimetres: number) => Math.min(65_535, Math.max(1, Math.floor(decimetres + 0.5)));

export function heightsToDecimetresU16(metres: Float32Array): Uint16Array<ArrayBuffer> {
  const out = new Uint16Array(metres.length);
  for (let i = 0; i < out.length; i++) {
    if (!Number.isNaN(metres[i])) out[i] = clamped(10 * metres[i]);
  }
  return out;
}
