// Keeps an open page up to date: it reads the forecast's manifest again when the reader comes back to it
// or the network does.

import { onChange } from '../core/language/units.ts';
import { isOpen } from '../core/panel-focus.ts';
import type { createManifestRefresh } from './boot/manifest.ts';
import type { ShellContext } from './shell-context.ts';

type Refresh = Pick<
  ReturnType<typeof createManifestRefresh>,
  'refreshCurrent' | 'setOffline' | 'noteRevalidation'
>;

/** The phone app's store of files has read one anew. */
interface StoreNews {
  readonly key: string;
  /** It has reached the network. */
  readonly ok?: boolean;
}

const isManifest = ({ key }: StoreNews, root = '') =>
  key.endsWith(new URL(`${root}/current.json`, document.baseURI).pathname);

export function installRefresh(
  ctx: Pick<ShellContext, 'S' | 'neighbours' | 'reloadStations'>,
  { refreshCurrent, setOffline, noteRevalidation }: Refresh,
  page: Pick<Window, 'addEventListener'> & {
    readonly document: Pick<Document, 'addEventListener' | 'visibilityState'>;
  } = window,
): void {
  const { S, neighbours } = ctx;
  page.addEventListener('offline', setOffline);
  page.addEventListener('online', () => {
    setOffline();
    if (S.stationsError) ctx.reloadStations(S.dateIdx);
    void refreshCurrent();
  });
  page.document.addEventListener('visibilitychange', () => {
    if (page.document.visibilityState !== 'visible') return;
    S.avy?.refreshDay();
    void refreshCurrent();
  });
  if (!neighbours.phone.nativeOn()) return;
  page.addEventListener('velmora:offline-fresh', (event) => {
    if (isManifest((event as CustomEvent<StoreNews>).detail)) void refreshCurrent();
  });
  page.addEventListener('velmora:offline-reval', (event) => {
    const { detail } = event as CustomEvent<StoreNews>;
    // Station-corrected snow has a manifest of its own, which may fail alone.
    if (isManifest(detail, S.dataRoot ?? undefined)) noteRevalidation(detail.ok !== false);
  });
}

/** Printed depths follow the declared length. */
export function followUnits(ctx: Pick<ShellContext, '$' | 'env' | 'neighbours'>): void {
  const { $ } = ctx;
  onChange(() => {
    const { spot, ranking, stations } = ctx.neighbours;
    ctx.env.updateLegend();
    spot.refreshReadout();
    if (isOpen($('sheetDumps'))) ranking.scheduleDumps();
    if (isOpen($('sheetStations'))) stations.renderStationList();
  });
}
