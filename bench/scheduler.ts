// What it costs to order the waiting downloads anew, as each move of the camera does.
import { Consumers } from '../client/core/net/consumers.ts';
import { laneSizes } from '../client/core/net/downloads.ts';
import { CLS, priorityOf } from '../client/core/net/job-priority.ts';
import type { JobTag, WorldBox } from '../client/core/net/job-tag.ts';
import { Scheduler } from '../client/core/net/scheduler.ts';
import type { Bench, Figure } from './lab/take.ts';

const JOBS = 2000;
/** Camera moves in a run; only the second run counts. */
const MOVES = 200;

/** Looks east along `x`, 45 degrees to both sides. */
interface Camera {
  x: number;
  z: number;
}

function boxAt(index: number, widthM: number): WorldBox {
  const x = (index % 50) * 1500;
  const z = Math.floor(index / 50) * 1500;
  return { min: [x, 500, z], max: [x + widthM, 3000, z + widthM] };
}

/** The downloads of a view over fresh ground: tiles, fields and pictures, and a few overlays. */
function jobAt(index: number): { lane: string; tag: JobTag } {
  const url = `https://map.example/${index}.nq.gz`;
  const tile = {
    url,
    merc: true,
    z: 10 + (index % 5),
    x: index,
    y: index,
    box: boxAt(index, 1200),
  };
  switch (index % 8) {
    case 0:
    case 1:
      return { lane: 'merc', tag: { kind: 'merc-h', ...tile, hole: index % 3 === 0 } };
    case 2:
      return {
        lane: 'vector',
        tag: { kind: 'vec', url, box: boxAt(index, 8000), layer: 'pistes' },
      };
    case 3:
    case 4:
      return {
        lane: 'heights',
        tag: { kind: 'nq', url, what: 'field', cell: `E${index}`, box: boxAt(index, 7500) },
      };
    default:
      return { lane: 'imagery', tag: { kind: 'merc-img', ...tile, firstPic: index % 2 === 0 } };
  }
}

function classOf({ kind, hole, firstPic }: JobTag): number {
  if (kind === 'vec') return CLS.VECTOR;
  if (kind === 'merc-img') return firstPic ? CLS.IMAGE : CLS.REFINE;
  return hole ? CLS.HOLE : CLS.SNOW;
}

/** The map's own rule in short: class, view, size on the screen and distance. */
function priorityFrom(camera: Camera, tag: JobTag | undefined): number | null {
  if (!tag?.box) return null;
  const { min, max } = tag.box;
  const aside = Math.max(min[2] - camera.z, 0, camera.z - max[2]);
  const ahead = Math.max(min[0] - camera.x, 0, camera.x - max[0]);
  const dist = Math.hypot(ahead, aside);
  return priorityOf({
    cls: classOf(tag),
    inView: max[0] > camera.x && aside <= max[0] - camera.x,
    errPx: (1000 * (max[0] - min[0])) / 256 / Math.max(dist, 1),
    dist,
  });
}

async function orderDownloads(): Promise<Figure[]> {
  const camera: Camera = { x: 0, z: 30_000 };
  const sched = new Scheduler({ lanes: laneSizes(undefined), now: () => performance.now() });
  const consumers = new Consumers((key) => sched.jobs.has(key));
  sched.setPriority((tag) => priorityFrom(camera, tag));
  const wanted = new Set<string>();
  for (let index = 0; sched.stats().queued < JOBS; index++) {
    const { lane, tag } = jobAt(index);
    const key = `half|${tag.url}`;
    wanted.add(key);
    const alive = consumers.add(key, () => wanted.has(key));
    sched.request({ key, lane, tag, alive, start: () => new Promise(() => {}) }).catch(() => {});
  }

  const resort = () => {
    const startMs = performance.now();
    for (let move = 0; move < MOVES; move++) {
      // Far enough that nothing of the old order is left to lean on.
      camera.x = (camera.x + 23_700) % 75_000;
      camera.z = (camera.z + 17_300) % 60_000;
      sched.resort();
    }
    return (performance.now() - startMs) / MOVES;
  };
  resort();
  return [{ name: `Ordering ${JOBS} queued downloads`, value: `${resort().toFixed(2)} ms` }];
}

export const benchScheduler: Bench = (take) => take(orderDownloads);
