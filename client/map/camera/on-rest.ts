// Looks again once a view that has moved rests. However short its way was, something else may be within reach.
import { afterQuiet } from '../../core/after-quiet.ts';
import type { Clock } from '../../core/runtime.ts';
import { type CountedPose, poseMoved } from './pose-moved.ts';

const REST_MS = 200;

/** Its function is told the view of each frame: those that only draw what has come put nothing off. */
export function onRest(clock: Pick<Clock, 'after'>, look: () => void): (view: CountedPose) => void {
  const lookLater = afterQuiet(clock, REST_MS, look);
  let counted: CountedPose | null = null;
  return (view) => {
    if (!poseMoved(counted, view)) return;
    counted = view;
    lookLater();
  };
}
