// Reads the forecast's manifest, from where there is one, and tells which of two is the newer.
import { manifestDeadline, type takeEarly } from '../core/net/early.ts';
import { fetchJSON, type ReadMeta, type ReadOptions } from '../core/net/fetches.ts';
import { save, saved } from '../core/net/netcache.ts';
import type { ForecastManifest } from './records.ts';

/** Where forecasts are published; no address ends in a slash. */
export interface ForecastRoots {
  readonly DATA_LIVE: string;
  /** The beta publisher's own forecast; nowhere else. */
  readonly DATA_BETA: string | undefined;
  readonly DATA_FIXTURE: string;
  /** The forecast that station measurements have corrected. */
  readonly DATA_ST: string;
  /** Hosts that nobody vouches for, since only the page's address names them, by the root that lies there. */
  readonly FOREIGN: Readonly<Record<string, string>>;
}

type OwnRoots = Pick<ForecastRoots, 'DATA_LIVE' | 'DATA_BETA' | 'FOREIGN'>;

export interface ManifestChoice {
  readonly current: ForecastManifest;
  /** Of the tree that it came from. */
  readonly root: string;
  readonly source?: 'beta' | 'live';
  readonly betaUnavailable?: boolean;
}

export interface ManifestOptions {
  /** Takes over what the page asked for before any module ran. */
  readonly early?: typeof takeEarly;
  /** Is told where the answer came from. */
  readonly meta?: ReadMeta;
}

/** Rejects what is no manifest, as a half-written file or the sign-in page of a hotel's network. */
async function readManifest(root: string, options?: ReadOptions): Promise<ForecastManifest> {
  const file = await fetchJSON(`${root}/current.json`, 'snow', {
    cache: 'no-cache',
    ...options,
  });
  const { dates } = (file ?? {}) as Partial<ForecastManifest>;
  if (typeof dates !== 'object' || !dates) throw new Error('the manifest lists no days');
  return file as ForecastManifest;
}

/** An early request counts its time from before the code came, which takes a minute on a slow link. */
async function readEarly(
  root: string,
  { response, ...options }: ReadOptions,
): Promise<ForecastManifest> {
  if (response) {
    try {
      return await readManifest(root, { ...options, response });
    } catch (error) {
      if (!/^(Timeout|Abort)Error$/.test((error as Error).name)) throw error;
    }
  }
  return readManifest(root, options);
}

/**
 * Only the site tells the page what day it is: a link to a list that calls yesterday today would have yesterday's
 * avalanche danger pass for today's.
 */
const liveChoice = (
  current: ForecastManifest,
  { DATA_LIVE: root, FOREIGN }: OwnRoots,
): ManifestChoice => ({
  current: FOREIGN[root] ? { ...current, today: undefined } : current,
  root,
});

/** Rejects when no usable manifest came. */
export async function fetchLiveCurrent(
  roots: OwnRoots,
  { early, meta }: ManifestOptions = {},
): Promise<ManifestChoice> {
  const { DATA_LIVE, DATA_BETA, FOREIGN } = roots;
  const signal = manifestDeadline(roots);
  const ofLive = early?.('current', `${DATA_LIVE}/current.json`);
  if (!DATA_BETA) {
    const current = await readEarly(DATA_LIVE, { signal, meta, response: ofLive });
    if (meta && FOREIGN[DATA_LIVE]) meta.sent = undefined;
    return liveChoice(current, roots);
  }
  const metas = { beta: {} as ReadMeta, live: {} as ReadMeta };
  const ofBeta = early?.('currentBeta', `${DATA_BETA}/current.json`);
  const [beta, live] = await Promise.allSettled([
    readEarly(DATA_BETA, { signal, meta: metas.beta, response: ofBeta }),
    readEarly(DATA_LIVE, { signal, meta: metas.live, response: ofLive }),
  ]);
  const answerOf = (read: PromiseSettledResult<ForecastManifest>) =>
    read.status === 'fulfilled' ? read.value : null;
  const choice = pickBetaData(answerOf(beta), answerOf(live), DATA_BETA, DATA_LIVE);
  if (choice) {
    Object.assign(meta ?? {}, metas[choice.source]);
    return choice;
  }
  for (const read of [live, beta]) if (read.status === 'rejected') throw read.reason;
  throw new Error('neither data source returned a usable forecast manifest');
}

/** The last one that was read on this device, if any: the server may lack it for a moment. */
export async function savedCurrent(roots: OwnRoots): Promise<ManifestChoice | undefined> {
  const { DATA_LIVE, DATA_BETA } = roots;
  const copyOf = async (root: string) =>
    (await saved(`${root}/current.json`))?.json as ForecastManifest | undefined;
  const live = await copyOf(DATA_LIVE);
  if (DATA_BETA) return pickBetaData(await copyOf(DATA_BETA), live, DATA_BETA, DATA_LIVE);
  return live && liveChoice(live, roots);
}

export const saveCurrent = ({ current, root }: ManifestChoice): Promise<void> =>
  save(`${root}/current.json`, JSON.stringify(current));

/** A past season, for a site without a forecast. */
export async function readExample(root: string): Promise<ManifestChoice> {
  return { current: { ...(await readManifest(root)), fixture: true }, root };
}

/** Only the refresh that began last may apply what it read. */
export function createRefreshGuard() {
  let latest = 0;
  return {
    begin: () => ++latest,
    owns: (generation: number) => generation === latest,
  };
}

export function isOlder(candidate: ForecastManifest, inUse: ForecastManifest): boolean {
  // A stamp that is missing or no date compares as NaN: not older.
  return Date.parse(candidate.generated ?? '') < Date.parse(inUse.generated ?? '');
}

export function isOlderRun(
  candidate: ForecastManifest,
  inUse: ForecastManifest,
  sameRoot: boolean,
): boolean {
  const run = candidate.latest_run ?? '';
  const shown = inUse.latest_run ?? '';
  return run === shown ? sameRoot && isOlder(candidate, inUse) : run < shown;
}

/** The test site shows its own forecast unless production's is fresher. */
export function pickBetaData(
  beta: ForecastManifest | null | undefined,
  live: ForecastManifest | null | undefined,
  betaRoot: string,
  liveRoot: string,
): (ManifestChoice & { source: 'beta' | 'live' }) | undefined {
  const hasBeta = isUsable(beta);
  const hasLive = isUsable(live);
  if (hasBeta && (!hasLive || (beta.latest_run ?? '') >= (live.latest_run ?? ''))) {
    return { current: beta, root: betaRoot, source: 'beta' };
  }
  if (hasLive) return { current: live, root: liveRoot, source: 'live', betaUnavailable: !hasBeta };
  return undefined;
}

function isUsable(manifest: ForecastManifest | null | undefined): manifest is ForecastManifest {
  if (!manifest || manifest.fixture) return false;
  const run = manifest.latest_run;
  if (typeof run !== 'string' || !/^\d{10}$/.test(run)) return false;
  return Object.entries(manifest.dates ?? {}).some(
    ([date, day]) =>
      /^\d{4}-\d{2}-\d{2}$/.test(date) &&
      [day?.dezorozer_30m, day?.coarse_120m].some(
        (entry) => entry?.run === run && typeof entry.path === 'string' && entry.path !== '',
      ),
  );
}
