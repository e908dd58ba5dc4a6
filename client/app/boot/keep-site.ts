// Has the browser keep the site on the device, so that it opens again without a network.
import { afterQuiet } from '../../core/after-quiet.ts';
import { net } from '../../core/net/net.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { nq } from '../../core/raster/nq.ts';
import type { KeepMessage } from '../../sw/messages.ts';
import { roleOf } from '../../sw/role.ts';
import { installSwLog } from '../instruments/sw-log.ts';
import type { ShellContext } from '../shell-context.ts';

/** The page reads on for a while after its first picture. */
const QUIET_MS = 1500;
/** Well before so many others have come that the device has no room for both. */
const NEW_VIEW_FILES = 300;
const TILE = /(\d+\/\d+\/\d+)\.nq\.gz$/;
const RELEASE = /\/terrain\/merc\/(v-\w+)\//;
/** The worker leaves a starting page's code to the browser. */
const isCode = (url: string) => url.includes('/js/');

/** Without those that a dying link did not bring: the page stands without them, and so will the next one. */
function filesRead(): string[] {
  const asked = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
  return asked.filter(({ responseStatus }) => responseStatus !== 0).map(({ name }) => name);
}

const opening = () => performance.getEntriesByType('navigation')[0] as PerformanceNavigationTiming;

/** Of ground that has come: a page may know of a newer release and have none of it. */
const groundDrawn = () => [...nq.landed].findLast((url) => RELEASE.test(url))?.match(RELEASE)?.[1];

export async function keepSite(
  {
    S,
    roots,
    neighbours,
    q,
    runtime,
  }: Pick<ShellContext, 'S' | 'roots' | 'neighbours' | 'q' | 'runtime'>,
  workers: ServiceWorkerContainer | undefined = navigator.serviceWorker,
): Promise<void> {
  if (!workers) return;
  const isPhone = neighbours.phone.nativeOn();
  if (isPhone || roots.SITE !== '.') {
    for (const registration of await workers.getRegistrations()) {
      const { pathname } = new URL(registration.scope);
      if (isPhone || roleOf(pathname) === 'retired') await registration.unregister();
    }
    return;
  }
  let isRefused = false; // as in private windows
  const register = () =>
    workers.register(new URL('sw.js', document.baseURI)).catch((error: unknown) => {
      isRefused = (error as Error).name === 'SecurityError';
      throw error;
    });
  // Behind a download of the worker's newer self, which takes a minute on a slow link, the one that is there would
  // hear too late that the page stands.
  if (workers.controller)
    register().catch((error: unknown) => console.info('no newer worker:', error));
  else await untilAnswered(register, { clock: runtime, isWanted: () => !isRefused });
  const registration = await workers.ready;
  if (q.has('swlog')) installSwLog(runtime, workers);
  // A new build's worker may take over at any time.
  const tell = (files: readonly string[]) => registration.active?.postMessage(standing(files));
  // A worker that took over while the page started has not seen what it read until then.
  const readPastIt = () =>
    opening().workerStart > 0 ? filesRead().filter(isCode) : [...filesRead(), ...nq.landed];
  const groundAtHand = () => {
    const tiles = new Set(Array.from(S.merc?.heightTiles() ?? [], ({ key }) => key));
    return [...nq.landed].filter((url) => tiles.has(TILE.exec(url)?.[1] ?? ''));
  };
  tellWhatIsRead(runtime, { readPastIt, groundAtHand, tell });
}

function standing(files: readonly string[]): KeepMessage {
  const build = document.querySelector<HTMLMetaElement>('meta[name=build]')?.content ?? '';
  return { cmd: 'keep', build, ground: groundDrawn(), page: opening().name, files };
}

interface FilesOfPage {
  readPastIt(): readonly string[];
  groundAtHand(): readonly string[];
  tell(files: readonly string[]): void;
}

/** Some files are still on their way when the page stands. */
export function tellWhatIsRead(
  clock: ShellContext['runtime'],
  { readPastIt, groundAtHand, tell }: FilesOfPage,
): void {
  const told = new Set<string>();
  let landedThen = nq.landed.size;
  /** Mountains on the horizon are read once, and would seem long unused after hours of looking around. */
  function groundInUse(): readonly string[] {
    if (nq.landed.size - landedThen < NEW_VIEW_FILES) return [];
    landedThen = nq.landed.size;
    return groundAtHand();
  }
  const tellNew = () => {
    const files = readPastIt();
    const ground = groundInUse();
    if (!ground.length && files.every((url) => told.has(url))) return;
    // Code each time: a page is kept only with all of it, and some may not have come to the device.
    tell([...files.filter((url) => isCode(url) || !told.has(url)), ...ground]);
    for (const url of files) told.add(url);
  };
  tellNew();
  net.on(afterQuiet(clock, QUIET_MS, tellNew));
}
