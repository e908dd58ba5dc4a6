// Whether water falls as snow or as rain at a place. The services decide that over their models' own ground, which may
// lie a kilometre below a summit, and bring only the temperature up to it.

/** Centimetres of snow that a millimetre of water makes. */
const SNOW_CM = 0.7;
/** Degrees Celsius up to which flakes last, and above which none does. In between the service's word holds. */
const COLD_C = 0.5;
const WARM_C = 3;
/** Metres of warm air that melt them on their way down: under so much, a cold valley has rain. */
const MELTING_M = 300;

/** An hour at a place. */
export interface Fall {
  /** Centimetres of snow by the service; NaN where it tells none. */
  readonly toldCm: number;
  /** Millimetres, melted snow included. */
  readonly waterMm: number;
  readonly airC: number;
  /** From the place up to the 0 °C line, where anybody tells it. */
  readonly warmM?: number;
}

function isCold({ airC, warmM = Number.NaN }: Fall): boolean {
  if (warmM > MELTING_M) return false;
  return Number.isNaN(airC) ? warmM <= 0 : airC <= COLD_C;
}

/** A village far below the models' ground has rain where they have snow. */
const isWarm = ({ airC, warmM = Number.NaN }: Fall) => airC > WARM_C && !(warmM <= MELTING_M);

/** Centimetres; NaN where the service tells none. */
export function snowOf(fall: Fall): number {
  const { toldCm, waterMm } = fall;
  if (isCold(fall)) return Math.max(toldCm, SNOW_CM * (waterMm || 0));
  return isWarm(fall) ? Math.min(toldCm, 0) : toldCm;
}

/** Millimetres: all water that is not snow. */
export function rainOf(fall: Fall): number {
  const { waterMm } = fall;
  return Math.max(0, waterMm - (isCold(fall) ? waterMm : (snowOf(fall) || 0) / SNOW_CM));
}
