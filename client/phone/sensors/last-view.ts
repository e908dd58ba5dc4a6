// Where the phone app opens: at the phone, from as near as the map was left. Away from the map, it opens where that was.
import { parsed } from '../../core/foreign-json.ts';
import type { TextStore } from '../../core/runtime.ts';
import { greatCircleM } from '../../geo/great-circle.ts';
import { getFix } from '../../map/follow/position-fix.ts';
import type { PhoneBridge, SavedFix, StartView } from '../../map/ports/phone.ts';

const POSE_KEY = 'velmora.lastPose';
/** What the phone knows already does: a precise answer takes it many seconds. */
const QUICK: PositionOptions = { enableHighAccuracy: false, maximumAge: 600_000 };

export function createLastView(
  local: TextStore,
  savedFix: () => SavedFix | null,
  ask = getFix,
): Pick<PhoneBridge, 'keepView' | 'startView'> {
  function readPose(): StartView | null {
    const pose = parsed(local.read(POSE_KEY) ?? '') as StartView | null;
    return Number.isFinite(pose?.lon) && Number.isFinite(pose?.lat) ? pose : null;
  }

  /** Only a phone that has told it before is asked: others would ask their user in turn. */
  async function findPhone(start: Promise<unknown>): Promise<Pick<SavedFix, 'lon' | 'lat'> | null> {
    const saved = savedFix();
    if (!saved) return null;
    const isLate = () => null;
    const now = await Promise.race([ask(QUICK).catch(isLate), start.then(isLate, isLate)]);
    // A rough answer may mean the very place that is known better.
    const hasMoved = now && greatCircleM(saved.lon, saved.lat, now.lon, now.lat) > now.acc;
    return hasMoved ? now : saved;
  }

  return {
    keepView: (view) => void local.write(POSE_KEY, JSON.stringify(view)),

    async startView(isOnMap, start) {
      const pose = readPose();
      const phone = await findPhone(start);
      if (!phone || !(await isOnMap(phone))) return pose;
      return { ...pose, lon: phone.lon, lat: phone.lat };
    },
  };
}
