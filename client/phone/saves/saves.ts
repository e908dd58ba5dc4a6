// The offline saves: tours and areas that are kept on the phone with all that the map reads there.
import type { DownloadJob } from '../records.ts';
import { createCatchUp } from './catch-up.ts';
import { createPump } from './pump.ts';
import { approveNow, createQueue } from './queue/download-queue.ts';
import { createRemovals, type Removals } from './removals.ts';
import { createRequests, type Requests } from './requests.ts';
import { createSaveNews } from './save-news.ts';
import type { Downloads } from './save-state.ts';
import type { SavesEnv, SavesState } from './saves-env.ts';

const ONLINE_MS = 3000;

export interface Saves extends Requests, Removals {
  readonly job: DownloadJob | null;
  readonly queue: readonly DownloadJob[];
  /** What is under way, and what holds it back. */
  downloads(): Downloads;
  /** Looks whether a waiting download may run now. */
  pump(): void;
  /** Lets one waiting download that the person started run on this connection, or all of them. */
  downloadNow(onlyId?: string | null): void;
  /** The network is back. */
  online(): void;
  /** Brings all saves up to date that need it, if the link lets it. */
  catchUp(): Promise<void>;
}

export function createSaves(page: SavesEnv): Saves {
  const env: SavesEnv = {
    ...page,
    changed() {
      page.changed();
      news.look();
    },
  };
  const state: SavesState = {
    queue: createQueue(),
    running: null,
    isBlocked: false,
    refused: new Set(),
  };
  const downloads = (): Downloads => ({
    job: state.running,
    queue: state.queue.jobs,
    isBlocked: state.isBlocked,
    refused: state.refused,
    connection: env.connection(),
    isOnline: env.isOnline(),
    linkPoor: env.store.linkPoor,
  });
  const news = createSaveNews(env, downloads);
  const pump = createPump(env, state, () => upkeep.ended());
  const requests = createRequests(env, state, pump, news);
  const upkeep = createCatchUp(env, state, pump, requests.refreshStale);

  return {
    ...requests,
    ...createRemovals(env, state),
    get job() {
      return state.running;
    },
    get queue() {
      return [...state.queue.jobs];
    },
    downloads,
    pump: pump.pump,
    downloadNow(onlyId = null) {
      approveNow(state.queue, onlyId);
      env.closeWifi();
      state.isBlocked = false;
      env.changed();
      pump.pump();
    },
    online() {
      env.changed();
      void env.refreshConnection().catch(() => {});
      upkeep.hurry();
      env.clock.after(ONLINE_MS, upkeep.catchUp);
    },
    catchUp: upkeep.catchUp,
  };
}
