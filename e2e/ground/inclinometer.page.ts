import '../../client/styles/look.css';
import { t } from '../../client/core/language/i18n.ts';
import { openInclinometer } from '../../client/ground/inclinometer.ts';

export const open = (answer = 'granted') => {
  openInclinometer({ perm: Promise.resolve(answer), t });
};

/** A phone held still for long enough that the filter has settled. */
export const tilt = (x: number, y: number, z: number) => {
  const accelerationIncludingGravity = { x, y, z };
  for (let i = 0; i < 100; i++) {
    dispatchEvent(new DeviceMotionEvent('devicemotion', { accelerationIncludingGravity }));
  }
};
