// Has the browser keep the site on the device, so that it opens again without a network.
import { afterQuiet } from '../../core/after-quiet.ts';
import { net } from '../../core/net/net.ts';
import { nq } from '../../core/raster/nq.ts';
import type { KeepMessage } from '../../sw/messages.ts';
import { roleOf } from '../../sw/role.ts';
import { installSwLog } from '../instruments/sw-log.ts';
import type { ShellContext } from '../shell-context.ts';

/** The page reads on for a while after its first picture. */
const QUIET_MS = 1500;
/** The worker leaves a starting page's code to the browser. */
const CODE = /\/js\//;

const filesRead = () => performance.getEntriesByType('resource').map(({ name }) => name);

export async function keepSite(
  { roots, neighbours, q, runtime }: Pick<ShellContext, 'roots' | 'neighbours' | 'q' | 'runtime'>,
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
  const hasServed = workers.controller !== null;
  await workers.register(new URL('sw.js', document.baseURI));
  const registration = await workers.ready;
  if (q.has('swlog')) installSwLog(runtime, workers);
  // A new build's worker may take over at any time.
  const tell = (files: readonly string[]) => registration.active?.postMessage(standing(files));
  if (hasServed) tell(filesRead().filter((url) => CODE.test(url)));
  else tellWhatIsRead(runtime, tell);
}

function standing(files: readonly string[]): KeepMessage {
  const build = document.querySelector<HTMLMetaElement>('meta[name=build]')?.content ?? '';
  const [{ name: page }] = performance.getEntriesByType('navigation');
  return { cmd: 'keep', build, page, files };
}

/** A page that opened without the worker has read its files past it. */
function tellWhatIsRead(
  clock: ShellContext['runtime'],
  tell: (files: readonly string[]) => void,
): void {
  const told = new Set<string>();
  const tellNew = () => {
    const files = [...filesRead(), ...nq.landed].filter((url) => !told.has(url));
    for (const url of files) told.add(url);
    if (files.length) tell(files);
  };
  tellNew();
  net.on(afterQuiet(clock, QUIET_MS, tellNew));
}
