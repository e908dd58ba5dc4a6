// What the Offline panel says: how much room the phone's copies take, how old they are, and what is under way.
import { locale, t } from '../../../core/language/i18n.ts';
import { fmtBytes, GB, LIMIT_STOPS, MB } from '../../index/budget.ts';
import type { OfflineSummary } from '../../index/offline-index.ts';
import type { OfflineManifest } from '../../records.ts';
import type { Copies } from '../../store/copies/copies.ts';
import type { Connection } from '../queue/connection.ts';
import {
  type Downloads,
  type Hindrance,
  hindrance,
  type SaveState,
  shareThere,
  stateOf,
} from '../save-state.ts';
import type { Saves } from '../saves.ts';

/**
 * Everything that the panel's words depend on, gathered in one go, so that all lines of one redraw
 * tell of the same moment.
 */
export interface PanelFacts extends Downloads {
  readonly summary: Pick<OfflineSummary, 'keptBytes' | 'autoBytes' | 'looseBytes'>;
  readonly limit: number;
  readonly hasMapRoom: boolean;
  /** Of the phone; infinite while unknown. */
  readonly freeBytes: number;
  /** The last used first. */
  readonly saves: readonly (OfflineManifest & { readonly allBytes: number })[];
  readonly wifiOnly: boolean;
}

export function panelFacts(
  copies: Pick<Copies, 'index' | 'limit' | 'hasMapRoom' | 'freeBytes'>,
  saves: Pick<Saves, 'downloads'>,
  wifiOnly: boolean,
): PanelFacts {
  const { index } = copies;
  return {
    ...saves.downloads(),
    summary: index.summary(),
    limit: copies.limit(),
    hasMapRoom: copies.hasMapRoom(),
    freeBytes: copies.freeBytes,
    saves: index.list().map((save) => ({ ...save, allBytes: index.tourBytes(save.id).all })),
    wifiOnly,
  };
}

export interface SaveRow {
  readonly id: string;
  readonly name: string;
  readonly text: string;
}

export interface PanelView {
  readonly wifiOnly: boolean;
  /**
   * Null hides the whole row. Otherwise canStart decides whether its button shows.
   */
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

/** For the menu's row. A limit that falls with the phone's free room may lie below what is kept already. */
export function usedWords(usedBytes: number, limit: number, isTest: boolean): string {
  const n = fmtBytes(usedBytes);
  // With 3 GB used under a limit of 2 GB, "3 GB of 2 GB" would make no sense, so the used size
  // stands alone.
  const used = usedBytes > limit ? n : t('{n} of {total}', { n, total: fmtBytes(limit) });
  return isTest ? `${used} · ${t('test mode')}` : used;
}

export function panelView(facts: PanelFacts): PanelView {
  const { summary, limit, saves, queue, isBlocked, connection } = facts;
  const { keptBytes, autoBytes, looseBytes } = summary;
  // 3 GB under a limit of 12 GB gives 25. Nothing used gives 0 before any division, so even a
  // limit of 0 yields no NaN, and more than the limit stops at 100.
  const share = (bytes: number) => (bytes > 0 ? Math.min(100, (100 * bytes) / limit) : 0);
  const row = (save: PanelFacts['saves'][number]): SaveRow => ({
    id: save.id,
    name: save.name,
    text: saveText(save, facts),
  });
  // The button starts only downloads that the person asked for, so one of those must be in the
  // queue, and without a network it would achieve nothing.
  const canStart = hindrance(facts) !== 'offline' && queue.some(({ manual }) => manual);
  // Null unless something waits and is held back, and then the view's waiting is null too.
  const held = isBlocked && queue.length > 0 ? hindrance(facts) : null;

  return {
    wifiOnly: facts.wifiOnly,
    waiting: held && { text: waitingLine(queue.length, waitingWord(held, connection)), canStart },
    space: spaceWords(facts),
    keptShare: share(keptBytes),
    autoShare: share(autoBytes),
    stop: nearestStop(limit),
    kept: saves.filter(({ pin }) => pin).map(row),
    automatic: saves.filter(({ pin }) => !pin).map(row),
    loose: `${t('Recently viewed map and forecast')} · ${fmtBytes(looseBytes)}`,
    state: `${stateWords(facts)} · ${lastRefresh(saves)}`,
    connection: connectionWords(hindrance(facts) === 'offline' ? NO_NETWORK : connection),
  };
}

/**
 * What remains after the first two cases is the Wi-Fi rule. On a metered network plain "Wi-Fi"
 * could mislead somebody who is on a hotspot, hence the longer wording.
 */
function waitingWord(held: Hindrance, { metered }: Connection): string {
  if (held === 'offline') return t('waiting for a connection (offline)');
  if (held === 'link') return t('waiting for a better connection');
  return t(metered ? 'waiting for unmetered Wi-Fi' : 'waiting for Wi-Fi');
}

/**
 * Put together from two translated parts: a count of 2 and the Wi-Fi rule give "2 downloads
 * waiting for Wi-Fi".
 */
function waitingLine(count: number, waiting: string): string {
  const downloads = t(count === 1 ? '1 download' : '{n} downloads', { n: count });
  return t('{downloads} {waiting}', { downloads, waiting });
}

function spaceWords({ summary, limit, freeBytes, hasMapRoom }: PanelFacts): string {
  const { keptBytes, autoBytes } = summary;
  // The limit is named only while kept and automatic saves together lie within it. The loose files
  // are not part of this sum.
  const words =
    keptBytes + autoBytes > limit
      ? 'Kept {kept}, automatic {automatic}{free}.'
      : 'Kept {kept}, automatic {automatic}, limit {limit}{free}.';
  const line = t(words, {
    kept: fmtBytes(keptBytes),
    automatic: fmtBytes(autoBytes),
    limit: fmtBytes(limit),
    free: freeWords(freeBytes),
  });
  if (hasMapRoom) return line;
  return `${line} ${t('No room for the map: it needs 600 MB free on this phone, or a higher limit.')}`;
}

function freeWords(bytes: number): string {
  // Infinity means that the free room is unknown, and the sentence then closes without it. The
  // words returned below begin with a semicolon because they are set right before its full stop.
  if (!Number.isFinite(bytes)) return '';
  // Whole units are enough here: 2.4 GB reads as 2 GB, and half a GB is given in MB.
  const size = bytes >= GB ? `${Math.round(bytes / GB)} GB` : `${Math.round(bytes / MB)} MB`;
  return t('; the phone has {size} free', { size });
}

/** The smaller one of two that are equally near. */
function nearestStop(limit: number): number {
  // The result is a position in LIMIT_STOPS, not a size, and the panel marks the chip at that
  // position. On a tie indexOf takes the first, which is the smaller one only as long as the stops
  // are listed in rising order.
  const off = LIMIT_STOPS.map((stop) => Math.abs(stop - limit));
  return off.indexOf(Math.min(...off));
}

/** On the phone's own calendar. */
const dayOf = (ms: number): string =>
  new Date(ms).toLocaleDateString(locale, { day: 'numeric', month: 'short' });

function saveText(save: PanelFacts['saves'][number], facts: PanelFacts): string {
  const { kind, refreshedAt, today, allBytes } = save;
  const state = stateOf(save, facts);
  const parts = [t(kind === 'area' ? 'Area' : 'Tour')];
  // Its list is written now and then only, while the foot of the panel counts on.
  if (allBytes && state !== 'coming') parts.push(fmtBytes(allBytes));
  // A save without any files, or one never refreshed, has no forecast to date.
  if (allBytes && refreshedAt) {
    // Today's may have yet to come, to the phone or to the site.
    const forecastMs = today ? Date.parse(`${today}T12:00`) : refreshedAt;
    // Noon without a zone is read as local time. The bare date would be read as midnight UTC,
    // which is still the day before in zones west of Greenwich.
    parts.push(t('forecast of {day}', { day: dayOf(forecastMs) }));
  }
  if (state === 'whole') return parts.join(' · ');
  // A save that lacks only the room for its map gets no percentage: the reason says it all.
  // Elsewhere null means that no share can be told, and the part is left out.
  const share = state === 'room' ? null : shareThere(save, facts.job);
  if (share !== null) parts.push(t('{n} % there', { n: share }));
  return [...parts, whyIncomplete(state, facts.connection)].join(' · ');
}

/**
 * The states handled one by one leave only those that are also hindrances, so waitingWord can word
 * them. A new SaveState needs its own line here.
 */
function whyIncomplete(state: Exclude<SaveState, 'whole'>, connection: Connection): string {
  if (state === 'coming') return t('downloading');
  if (state === 'queued') return t('waiting for another download');
  if (state === 'room') return t('without map: no room');
  if (state === 'full') return t('incomplete: this phone is full');
  if (state === 'later') return t('incomplete: tried again later');
  return waitingWord(state, connection);
}

function lastRefresh(saves: PanelFacts['saves']): string {
  // The 0 stands for never. Without it, an empty list would give -Infinity, which counts as a
  // date.
  const last = Math.max(0, ...saves.map(({ refreshedAt }) => refreshedAt));
  return last ? t('last refresh {day}', { day: dayOf(last) }) : t('last refresh never');
}

/**
 * A running job is told of first, the queue only when there is none to describe, so the queue
 * appears beside a download merely as "more waiting".
 */
function stateWords(facts: PanelFacts): string {
  const { job, queue, connection } = facts;
  const progress = job?.progress;
  const held = hindrance(facts);
  // A job that has not reported any progress yet counts as planning.
  if (job && (!progress || progress.phase === 'planning')) {
    return t('Saving "{name}": planning…', { name: job.name });
  }
  if (job && progress?.phase === 'downloading') {
    const { name } = job;
    // No manifest is at hand here, so the counts are empty and the share has to come from the
    // running job.
    const n = shareThere({ id: job.id, counts: {} }, job);
    const saving =
      n === null
        ? t('Saving "{name}" for offline', { name })
        : t('Saving "{name}": {n} %', { name, n });
    const parts = [saving, fmtBytes(progress.bytes)];
    // A running download can be held back as well, for instance when the network goes away
    // halfway.
    if (held) parts.push(waitingWord(held, connection));
    if (queue.length) parts.push(t('{n} more waiting', { n: queue.length }));
    return parts.join(' · ');
  }
  if (!queue.length) return t('Nothing downloading.');
  const n = queue.length;
  const count = t(n === 1 ? '1 download waiting' : '{n} downloads waiting', { n });
  // With two in the queue this reads "no network connection (2 downloads waiting)". A poor link
  // gives "waiting for a better connection (2 waiting)", and with nothing in the way the count
  // stands alone.
  if (held === 'offline') return `${t('no network connection')} (${count})`;
  if (held === 'wifi') return `${waitingWord(held, connection)} (${count})`;
  return held ? `${waitingWord(held, connection)} (${t('{n} waiting', { n })})` : count;
}

/**
 * Shown in place of the reported connection when the hindrance is being offline, so that this line
 * can't name a network while the others say there is none.
 */
const NO_NETWORK: Connection = { type: 'none', metered: false };

/**
 * The first three types are settled whatever their metered flag says. After them, what isn't Wi-Fi
 * is worded as ethernet.
 */
function connectionWords({ type, metered }: Connection): string {
  if (type === 'none') return t('On no network. Downloads wait until you have a connection.');
  if (type === 'unknown') {
    return t(
      "On an unknown connection. This app version can't tell if you're on Wi-Fi: a download you start asks first, automatic downloads proceed.",
    );
  }
  if (type === 'cellular') {
    return `${t('On cellular.')} ${t('A download you start asks first; automatic downloads wait for Wi-Fi.')}`;
  }
  const isWifi = type === 'wifi';
  if (!metered) {
    return t(isWifi ? 'On wifi. Downloads run now.' : 'On ethernet. Downloads run now.');
  }
  const where = t(isWifi ? 'On metered Wi-Fi (hotspot).' : 'On metered ethernet (hotspot).');
  return `${where} ${t('A download you start asks first; automatic downloads wait for unmetered Wi-Fi.')}`;
}
