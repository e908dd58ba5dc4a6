import '../../client/styles/look.css';
import { t } from '../../client/core/language/i18n.ts';
import { openInclinometer } from '../../client/ground/readouts/inclinometer.ts';

export const open = (answer = 'granted') => {
  openInclinometer({ perm: Promise.resolve(answer), t });
};

/** What a new card reads when the answer for the one before, closed by then, is a refusal. */
export const refuseLate = async () => {
  const { promise, resolve } = Promise.withResolvers<string>();
  openInclinometer({ perm: promise, t })();
  openInclinometer({ t });
  resolve('denied');
  await new Promise((later) => setTimeout(later));
  return document.querySelector('.inc-card')?.textContent;
};

/** A phone held still for long enough that the filter has settled. */
export const tilt = (x: number, y: number, z: number) => {
  const accelerationIncludingGravity = { x, y, z };
  for (let i = 0; i < 100; i++) {
    dispatchEvent(new DeviceMotionEvent('devicemotion', { accelerationIncludingGravity }));
  }
};
