// Where the phone app opens: where the map was left, which may be far from the phone.
import type { TextStore } from '../../core/runtime.ts';
import type { SavedFix, StartView } from '../../map/ports/phone.ts';

const POSE_KEY = 'velmora.lastPose';

function readPose(local: TextStore): StartView | null {
  try {
    const pose = JSON.parse(local.read(POSE_KEY) ?? 'null') as StartView | null;
    return Number.isFinite(pose?.lon) && Number.isFinite(pose?.lat) ? pose : null;
  } catch {
    return null;
  }
}

export const createLastView = (local: TextStore, savedFix: () => SavedFix | null) => ({
  keepView: (view: StartView) => void local.write(POSE_KEY, JSON.stringify(view)),
  startView(): StartView | null {
    const fix = savedFix();
    return readPose(local) ?? (fix && { lon: fix.lon, lat: fix.lat });
  },
});
