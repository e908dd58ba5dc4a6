// Leads the route from click to click: up a lift, along a run, or over open ground.
import { errorText, t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { STALE } from '../legs/leg-desk.ts';
import { endPoint } from '../legs/leg-writer.ts';
import type { EditorContext } from '../rooms.ts';
import type { RouteHits } from './route-hits.ts';

/** CSS pixels around a click. */
const LIFT_PX = 11;
const RUN_PX = 9;

/** `isStraight`: as the crow flies. */
export type ClickTool = (x: number, y: number, isStraight: boolean) => Promise<void>;

export function createClickTool(
  { host, rooms, changed }: EditorContext,
  hits: Pick<RouteHits, 'liftAt'>,
): ClickTool {
  let isBusy = false;

  return async (x, y, isStraight) => {
    const hit = host.pick(x, y);
    const to = hit && host.frame()?.toGeo(hit.x, hit.z);
    if (!to || isBusy || rooms.reading.isRunning) return;
    const lift = hits.liftAt(x, y, LIFT_PX);
    const run = lift ? null : (host.pistes().pick(x, y, RUN_PX)?.feat ?? null);
    const step = rooms.history.record();
    const { desk, addLift, addRun, addTerrain } = rooms.legs;

    async function add(at: LonLat): Promise<boolean> {
      if (lift) return addLift(desk, lift);
      if (run?.type === 'lift') return addLift(desk, run);
      if (run) return addRun(desk, run, { to: at });
      if (endPoint(desk)) return addTerrain(desk, at, { straight: isStraight });
      desk.start = at;
      return true;
    }

    isBusy = true;
    rooms.panel.busy(t('finding the way…'));
    try {
      if (!(await add(to))) rooms.history.withdraw(step);
    } catch (error) {
      if (error !== STALE) {
        rooms.history.withdraw(step);
        host.toast(errorText(error, 'that did not work'));
      }
    } finally {
      isBusy = false;
      if (!rooms.reading.isRunning) rooms.panel.busy('');
      changed();
    }
  };
}
