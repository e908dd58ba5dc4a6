// Keeps the page's code in the phone app as new as the site's. Whatever happens on the way, the build that the app
// starts next is whole.
import { isRecord } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import type { Runtime } from '../../core/runtime.ts';
import type {
  FileSystemPlugin,
  FindPlugin,
  OwnPlugin,
  WebViewPlugin,
} from '../bridge/plugin-types.ts';
import { bringFiles } from './snapshot-files.ts';
import { createSnapshotFolders, type SnapshotFolders } from './snapshot-folders.ts';
import { type BuildFiles, planSnapshotUpdate, snapshotsToDelete } from './snapshot-plan.ts';

const PREV_SNAP_KEY = 'velmora.snapshot.prev';
/** The build that the app was told to start from; empty while that is not certain. */
const NEXT_SNAP_KEY = 'velmora.snapshot.next';
/** So soon after the start, a page that nobody has touched may still be replaced. */
const SWITCH_WINDOW_MS = 8000;
/** While a build is being uploaded, its files don't fit together: they are not fetched again and again. */
const RETRY_MS = 60_000;

export interface CodeUpdaterEnv {
  readonly runtime: Pick<Runtime, 'nowMs' | 'ticksMs' | 'after' | 'local'>;
  readonly plugin: FindPlugin;
  /** The running build, "dev" for one without a name. */
  readonly runningId: string;
  /** The site that newer builds come from, without a slash at its end. */
  readonly channel: string;
  /** From the site, never from the phone's copies. */
  fetchNew(url: string): Promise<Response>;
  /** From the folder that the page is served from, by a path. */
  fetchOwn(path: string): Promise<Response>;
  /** No network, a poor one, or one that is too dear for this. */
  mustWait(): boolean;
  note(text: string): void;
  /** What the menu says of the build. */
  stamp(text: string): void;
  offerReload(reload: () => Promise<unknown>): void;
}

export interface StartFacts {
  /** On the `ticksMs` scale. */
  readonly bootMs?: number;
  /** The person has touched the map. */
  readonly userTouched?: () => boolean;
}

export interface CodeUpdater {
  /** Looks for a newer build, and installs it; never rejects. */
  check(): Promise<void>;
  /** After the wait at the earliest, unless a look is due already. */
  checkIn(waitMs: number): void;
}

interface Phone {
  readonly own: Pick<OwnPlugin, 'snapshotRoot' | 'stageSnapshot'>;
  readonly webView: WebViewPlugin;
  readonly folders: SnapshotFolders;
}

function phoneOf(plugin: FindPlugin): Phone | null {
  const [files, own, webView] = [plugin('FileSystem'), plugin('VelmoraNative'), plugin('WebView')];
  if (!files || !own || !webView) return null;
  return {
    own: own as OwnPlugin,
    webView: webView as WebViewPlugin,
    folders: createSnapshotFolders(files as FileSystemPlugin),
  };
}

export function createCodeUpdater(
  env: CodeUpdaterEnv,
  { bootMs = env.runtime.ticksMs(), userTouched = () => false }: StartFacts = {},
): CodeUpdater {
  const { runtime, note, runningId, channel } = env;
  let isDue = false;
  let isChecking = false;
  /** Nothing is left to do for this page. */
  let isDone = false;
  let restUntilMs = 0;

  const ask = (name: string) => env.fetchNew(`${channel}/${name}?t=${runtime.nowMs()}`);

  async function ownFiles(): Promise<unknown> {
    try {
      return (await (await env.fetchOwn('app-files.json')).json()).files;
    } catch {
      return {};
    }
  }

  /** True once the build's folder has all its files. */
  async function load(id: string, { folders }: Phone): Promise<boolean> {
    const answer = await ask('app-files.json');
    if (answer.status === 404) {
      note('app-files.json not published on beta yet');
      isDone = true;
    }
    if (!answer.ok) return false;
    const list: unknown = await answer.json();
    // The site is being renewed just now.
    if (!isRecord(list) || list.id !== id) return false;
    const plan = planSnapshotUpdate(list.files, await ownFiles());
    const files = list.files as BuildFiles; // as planned
    const { toCopy, toDownload, downloadBytes } = plan;
    const kilobytes = (downloadBytes / 1024).toFixed(0);
    const counts = `${toDownload.length} fetch, ${toCopy.length} copy (${kilobytes} KB)`;
    note(`downloading snapshot ${id}: ${counts}`);
    try {
      await bringFiles(plan, files, {
        copy: env.fetchOwn,
        download: (path) => env.fetchNew(`${channel}/${path}?v=${encodeURIComponent(id)}`),
        write: (path, bytes) => folders.write(id, path, bytes),
      });
    } catch (error) {
      note(`snapshot ${id} aborted: ${(error as Error).message}`);
      await folders.remove(id).catch(() => {});
      restUntilMs = runtime.ticksMs() + RETRY_MS;
      return false;
    }
    await folders.complete(id, list);
    return true;
  }

  async function removeOld(id: string, earlier: string | null, folders: SnapshotFolders) {
    try {
      const old = snapshotsToDelete(await folders.ids(), [runningId, earlier, id]);
      for (const each of old) await folders.remove(each);
    } catch {
      // They only take up room, and the next build tries again.
    }
  }

  async function handOver(id: string, isNew: boolean, { own, webView, folders }: Phone) {
    const path = `${(await own.snapshotRoot()).root}/${id}`;
    const elapsedMs = runtime.ticksMs() - bootMs;
    const isRunning = id === runningId;
    const isAtOnce = isNew && !isRunning && elapsedMs < SWITCH_WINDOW_MS && !userTouched();
    isDone = true;
    note(
      isAtOnce
        ? `switching immediately to snapshot ${id} (${Math.round(elapsedMs)} ms)`
        : `snapshot ${id} staged for next start`,
    );
    runtime.local.write(NEXT_SNAP_KEY, '');
    await own.stageSnapshot({ path, armed: isAtOnce });
    runtime.local.write(NEXT_SNAP_KEY, id);
    if (isNew) {
      const earlier = runtime.local.read(PREV_SNAP_KEY);
      runtime.local.write(PREV_SNAP_KEY, runningId);
      // Only now: until then the app may have been about to start from one of them.
      await removeOld(id, earlier, folders);
    }
    if (isAtOnce) {
      await webView.serveFrom({ path });
      return;
    }
    if (isRunning) return;
    env.stamp(t('app {id} · {next} ready (tap reload)', { id: runningId, next: id }));
    env.offerReload(async () => {
      await own.stageSnapshot({ path, armed: true });
      await webView.serveFrom({ path });
    });
  }

  async function checkAndInstall(): Promise<void> {
    const answer = await ask('build.json');
    if (!answer.ok) return;
    const { id, built } = (await answer.json()) as { id?: string; built?: string };
    if (!id || id === runningId) {
      const own = `app ${runningId}`;
      env.stamp(built ? `${own} · ${t('uploaded {when}', { when: built })}` : own);
      // Another build that waits for the next start has been withdrawn: this one has to take its place.
      const next = runtime.local.read(NEXT_SNAP_KEY) ?? runningId;
      if (!id || next === runningId) {
        isDone = true;
        return;
      }
    }
    const phone = phoneOf(env.plugin);
    if (!phone) return;
    // The app may be about to start from a folder that has all its files: nothing is written there again.
    const isHere = await phone.folders.isComplete(id);
    if (isHere || (await load(id, phone))) await handOver(id, !isHere, phone);
  }

  async function check(): Promise<void> {
    if (isChecking || isDone || env.mustWait()) return;
    isChecking = true;
    try {
      await checkAndInstall();
    } catch (error) {
      note(`update check failed: ${(error as Error).message}`);
    }
    isChecking = false;
  }

  env.stamp(`app ${runningId}`);
  return {
    check,
    checkIn(waitMs) {
      if (isDue || isDone) return;
      isDue = true;
      runtime.after(Math.max(waitMs, restUntilMs - runtime.ticksMs()), () => {
        isDue = false;
        void check();
      });
    },
  };
}
