import { number } from '../../core/language/i18n.ts';
import { cm, metric } from '../../core/language/units.ts';

/** Labels of a depth scale: centimetres where it ends below a metre, else metres. */
export const depthLabel = (topM: number) => (depthM: number) =>
  metric() && topM >= 1 ? `${number(depthM, { maximumFractionDigits: 1 })} m` : cm(100 * depthM);
