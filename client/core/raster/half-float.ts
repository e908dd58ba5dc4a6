// Half floats, in which snow fields are kept: 16 bits with a sign, 5 of exponent and 10 of mantissa.

/** The value of each bit pattern: readouts look up far more halves than there are. Made with the first. */
let values: Float32Array | undefined;

export function halfAt(u16: ArrayLike<number>, index: number): number {
  return halfValues()[u16[index]];
}

/** By bit pattern: looping over thousands of halves takes half as long with the table in hand. */
export function halfValues(): Float32Array {
  values ??= allHalves();
  return values;
}

/** Widens exponent and mantissa in place, which is faster than computing each value. */
function allHalves(): Float32Array {
  const values = new Float32Array(65536);
  const bits = new Uint32Array(values.buffer);
  const infinite = 31 << 10;
  for (let half = 0; half < 1 << 10; half++) values[half] = half * 2 ** -24;
  for (let half = 1 << 10; half < infinite; half++) bits[half] = (half + (112 << 10)) << 13;
  for (let half = infinite; half < 1 << 15; half++) bits[half] = (half + (224 << 10)) << 13;
  for (let half = 0; half < 1 << 15; half++) bits[half + (1 << 15)] = bits[half] | (1 << 31);
  return values;
}
