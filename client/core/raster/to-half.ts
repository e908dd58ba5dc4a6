const single = new Float32Array(1);
const bits = new Uint32Array(single.buffer);

/** The half float nearest to a number, ties away from zero. */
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
