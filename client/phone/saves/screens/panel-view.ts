// What the Offline panel says: how much room the phone's copies take, how old they are, and what is under way.
import { fmtBytes, GB, LIMIT_STOPS, MB } from '../../index/budget.ts';
import type { OfflineSummary } from '../../index/offline-index.ts';
import type { DownloadJob, OfflineManifest } from '../../records.ts';
import type { Connection } from '../queue/connection.ts';

export interface PanelFacts {
  readonly summary: Pick<OfflineSummary, 'keptBytes' | 'autoBytes' | 'looseBytes'>;
  readonly limit: number;
  readonly hasMapRoom: boolean;
  /** Of the phone; infinite while unknown. */
  readonly freeBytes: number;
  /** The last used first. */
  readonly saves: readonly (OfflineManifest & { readonly allBytes: number })[];
  readonly job: DownloadJob | null;
  readonly queue: readonly DownloadJob[];
  readonly isBlocked: boolean;
  readonly wifiOnly: boolean;
  readonly connection: Connection;
  readonly linkPoor: boolean;
}

export interface SaveRow {
  readonly id: string;
  readonly name: string;
  readonly text: string;
}

export interface PanelView {
  readonly wifiOnly: boolean;
  readonly waiting: { readonly text: string; readonly canStart: boolean } | null;
  readonly space: string;
  /** Percent of the limit. */
  readonly keptShare: number;
  readonly autoShare: number;
  /** Which of the limits is the present one, about. */
  readonly stop: number;
  readonly kept: readonly SaveRow[];
  readonly automatic: readonly SaveRow[];
  readonly loose: string;
  readonly state: string;
  readonly connection: string;
}

/** For the menu's row. */
export function usedWords(usedBytes: number, limit: number, isTest: boolean): string {
  const used = `${fmtBytes(usedBytes)} of ${fmtBytes(limit)}`;
  return isTest ? `${used} · test mode` : used;
}

export function panelView(facts: PanelFacts): PanelView {
  const { summary, limit, saves, job, queue, isBlocked, connection } = facts;
  const { keptBytes, autoBytes, looseBytes } = summary;
  const waiting = waitingWord(connection);
  const ids = new Set([job?.id, ...queue.map(({ id }) => id)]);
  const share = (bytes: number) => (bytes > 0 ? Math.min(100, (100 * bytes) / limit) : 0);
  function whyIncomplete({ id, pin, needs }: OfflineManifest): string {
    if (needs && !ids.has(id)) return 'without map: no room';
    return pin && isBlocked && ids.has(id) ? waiting : 'incomplete';
  }
  const row = (save: PanelFacts['saves'][number]): SaveRow => ({
    id: save.id,
    name: save.name,
    text: saveText(save, whyIncomplete(save)),
  });
  const canStart = connection.type !== 'none' && queue.some(({ manual }) => manual);
  const isWaiting = isBlocked && queue.length > 0;
  return {
    wifiOnly: facts.wifiOnly,
    waiting: isWaiting ? { text: `${downloads(queue.length)} ${waiting}`, canStart } : null,
    space: `Kept ${fmtBytes(keptBytes)}, automatic ${fmtBytes(autoBytes)}, limit ${fmtBytes(limit)}${freeWords(facts.freeBytes)}.${facts.hasMapRoom ? '' : NO_ROOM}`,
    keptShare: share(keptBytes),
    autoShare: share(autoBytes),
    stop: nearestStop(limit),
    kept: saves.filter(({ pin }) => pin).map(row),
    automatic: saves.filter(({ pin }) => !pin).map(row),
    loose: `Recently viewed map and forecast · ${fmtBytes(looseBytes)}`,
    state: `${stateWords(facts, waiting)} · last refresh ${lastRefresh(saves)}`,
    connection: connectionWords(connection),
  };
}

const NO_ROOM = ' No room for the map: it needs 600 MB free on this phone, or a higher limit.';
const BETTER = 'waiting for a better connection';

const downloads = (count: number): string => `${count} download${count === 1 ? '' : 's'}`;

function waitingWord({ type, metered }: Connection): string {
  if (type === 'none') return 'waiting for a connection (offline)';
  return metered ? 'waiting for unmetered Wi-Fi' : 'waiting for Wi-Fi';
}

function freeWords(bytes: number): string {
  if (!Number.isFinite(bytes)) return '';
  const size = bytes >= GB ? `${Math.round(bytes / GB)} GB` : `${Math.round(bytes / MB)} MB`;
  return `; the phone has ${size} free`;
}

/** The smaller one of two that are equally near. */
function nearestStop(limit: number): number {
  const off = LIMIT_STOPS.map((stop) => Math.abs(stop - limit));
  return off.indexOf(Math.min(...off));
}

/** On the phone's own calendar. */
const dayOf = (ms: number): string =>
  new Date(ms).toLocaleDateString('en-GB', { day: 'numeric', month: 'short' });

function saveText(
  { kind, complete, refreshedAt, savedAt, today, allBytes }: PanelFacts['saves'][number],
  whyIncomplete: string,
): string {
  // A refresh that failed has left the older forecast in place.
  const forecastMs = today && !complete ? Date.parse(`${today}T12:00`) : refreshedAt;
  const when = refreshedAt ? `forecast of ${dayOf(forecastMs)}` : `saved ${dayOf(savedAt)}`;
  const parts = [kind === 'area' ? 'Area' : 'Tour'];
  if (allBytes) parts.push(fmtBytes(allBytes), when);
  if (!complete) parts.push(whyIncomplete);
  return parts.join(' · ');
}

function lastRefresh(saves: PanelFacts['saves']): string {
  const last = Math.max(0, ...saves.map(({ refreshedAt }) => refreshedAt));
  return last ? dayOf(last) : 'never';
}

function stateWords(
  { job, queue, linkPoor, isBlocked, connection }: PanelFacts,
  waiting: string,
): string {
  const progress = job?.progress;
  if (job && (!progress || progress.phase === 'planning')) return `Saving "${job.name}": planning…`;
  if (job && progress?.phase === 'downloading') {
    const { done, total, bytes } = progress;
    const percent = total ? Math.round((100 * done) / total) : 100;
    const more = queue.length ? ` · ${queue.length} more waiting` : '';
    const pause = linkPoor ? ` · ${BETTER}` : '';
    return `Saving "${job.name}": ${percent} % · ${fmtBytes(bytes)}${pause}${more}`;
  }
  if (!queue.length) return 'Nothing downloading.';
  const count = `${downloads(queue.length)} waiting`;
  if (isBlocked && connection.type === 'none') return `no network connection (${count})`;
  if (isBlocked) return `${waiting} (${count})`;
  return linkPoor ? `${BETTER} (${queue.length} waiting)` : count;
}

function connectionWords({ type, metered }: Connection): string {
  const asks = 'A download you start asks first;';
  if (type === 'none') return 'On no network. Downloads wait until you have a connection.';
  if (type === 'unknown') {
    return "On an unknown connection. This app version can't tell if you're on Wi-Fi: a download you start asks first, automatic downloads proceed.";
  }
  if (type === 'cellular') return `On cellular. ${asks} automatic downloads wait for Wi-Fi.`;
  if (!metered) return `On ${type}. Downloads run now.`;
  return `On metered ${type === 'wifi' ? 'Wi-Fi' : type} (hotspot). ${asks} automatic downloads wait for unmetered Wi-Fi.`;
}
