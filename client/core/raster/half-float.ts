// Half floats, in which snow fields are kept: 16 bits with a sign, 5 of exponent and 10 of mantissa.

const single = new Float32Array(1);
const bits = new Uint32Array(single.buffer);

/** To the nearest half, ties away from zero. */
export function toHalf(value: number): number {
  single[0] = value;
  const sign = (bits[0] >>> 16) & 0x8000;
  const exponent = ((bits[0] >>> 23) & 0xff) - 112;
  const mantissa = bits[0] & 0x7fffff;
  if (exponent === 143) return sign | 0x7c00 | (mantissa ? 0x200 : 0);
  if (exponent >= 31) return sign | 0x7c00;
  if (exponent < -10) return sign;
  if (exponent <= 0) return sign | ((((mantissa | 0x800000) >>> (1 - exponent)) + 0x1000) >>> 13);
  // A mantissa that rounds up carries into the exponent, as it should.
  return sign | ((exponent << 10) + ((mantissa + 0x1000) >>> 13));
}

function fromHalf(half: number): number {
  const sign = half & 0x8000 ? -1 : 1;
  const exponent = (half >>> 10) & 31;
  const mantissa = half & 0x3ff;
  if (exponent === 31) return mantissa ? Number.NaN : sign * Infinity;
  if (exponent === 0) return sign * mantissa * 2 ** -24;
  return sign * (1 + mantissa / 1024) * 2 ** (exponent - 15);
}

/** The value of each bit pattern: readouts look up far more halves than there are. */
const F16_TO_F32 = Float32Array.from({ length: 65536 }, (_, half) => fromHalf(half));

export const halfAt = (u16: ArrayLike<number>, index: number) => F16_TO_F32[u16[index]];
