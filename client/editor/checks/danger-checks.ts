// Avalanche danger along the tour's lines. The search follows them and the bulletin by itself, whether or not a panel
// shows what it knows, and goes on after a failure for as long as the tour is there.
import type { BulletinStanding } from '../../avalanche/day/shown-bulletin.ts';
import type { RegionsAround } from '../../avalanche/route/regions-around.ts';
import { afterQuiet } from '../../core/after-quiet.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { createRests } from '../../core/yield-tick.ts';
import { isRide } from '../../route/document/modes.ts';
import { path } from '../../route/document/path.ts';
import { legs } from '../../route/document/read.ts';
import { legStats } from '../../route/stats/leg-stats.ts';
import { type SampledRoute, STALE } from '../legs/leg-desk.ts';
import type { DangerChecks, EditorContext } from '../rooms.ts';
import { type FoundDanger, searchLeg } from './leg-search.ts';

export interface DangerSource {
  /** Null while it is not known who rates the ground. */
  inputsAlong(lon: ArrayLike<number>, lat: ArrayLike<number>): RegionsAround | null;
  /** Another text when the ground around is rated otherwise, as in the other half of the day. */
  issueKey(lon: ArrayLike<number>, lat: ArrayLike<number>): string;
  bulletinState(): BulletinStanding;
}

/**
 * How far the danger of a leg is known, or why it is not: the bulletin or heights could not be read, the search has
 * failed, all of which are tried again; or the leg is out of its reach.
 */
export type LegDanger = 'known' | 'reading' | Unsearched;
export type Unsearched = 'bulletin' | 'ground' | 'search' | 'reach';

const SETTLED_MS = 600;
/** A signal may be lost without a word: after so long without any news, nobody is told that something is read. */
const SILENT_MS = 20_000;
/** Share of the time that may go into telling what was found, leg by leg: hundreds of them fill a large panel. */
const TELLING = 0.1;
/** Beside those of the present tour. */
const MOST_KEPT = 64;

const isSearched = (leg: SampledRoute) => !isRide(leg) && leg.lon.length > 1;

export function createDangerChecks(ctx: EditorContext): DangerChecks {
  const { host, rooms, state } = ctx;
  const { danger: source, runtime } = host;
  /** By line and what rates the ground. Null for what cannot be searched. */
  const kept = new Map<string, FoundDanger | null>();
  const failed = new Set<string>();
  const underWay = new Map<
    string,
    { readonly life: AbortController; readonly ended: Promise<void> }
  >();
  let followed = '';
  let round = 0;
  let isSilent = false;
  let toldAgainMs = 0;

  const keyOf = ({ geomSig, lon, lat }: SampledRoute) => `${geomSig}|${source.issueKey(lon, lat)}`;

  /** All of the tour's, the shown way first: its name reads the main line whatever is shown. */
  function lines(): SampledRoute[] {
    const isOnShow = state.active || state.viewing;
    if (!isOnShow || !rooms.legs.isTourHere()) return [];
    const all = new Set([...path(state.doc, state.vid), ...legs(state.doc)]);
    return Array.from(all, (leg) => rooms.legs.sample(leg)).filter(isSearched);
  }

  function dangerOf(key: string): LegDanger {
    const found = kept.get(key);
    if (found) return found.isWhole ? 'known' : 'ground';
    if (found === null) return 'reach';
    if (failed.has(key)) return 'search';
    if (!rooms.legs.isTourHere()) return 'ground';
    if (source.bulletinState() === 'unread') return 'bulletin';
    return isSilent ? 'search' : 'reading';
  }

  /** Puts in what is known by now. False when that is nothing new. */
  function recall(leg: SampledRoute): boolean {
    if (!isSearched(leg)) return false;
    const key = keyOf(leg);
    const danger = dangerOf(key);
    const found = kept.get(key);
    const hazards = found?.hazards ?? undefined;
    if (leg.danger === danger && leg.hazards === hazards) return false;
    const isOther = leg.hazards !== hazards;
    Object.assign(leg, { danger, hazards, avyOn: hazards?.on, avyUnder: hazards?.under });
    Object.assign(leg, { avyEstimated: hazards?.isEstimated, groundM: found?.groundM });
    if (isOther) leg.stats = legStats(leg);
    return true;
  }

  function tell(): void {
    const all = lines();
    if (!all.map(recall).includes(true)) return;
    rooms.panel.render();
    // Until then it keeps its name: it would be an easy tour for a moment.
    if (!all.some(({ danger }) => danger === 'reading')) void rooms.title.renew();
  }

  const tellSilence = afterQuiet(runtime, SILENT_MS, () => {
    isSilent = lines().some(({ danger }) => danger === 'reading');
    tell();
  });
  function heardNews({ mayWait = false } = {}): void {
    isSilent = false;
    tellSilence();
    const beganMs = runtime.ticksMs();
    if (mayWait && beganMs < toldAgainMs) return;
    tell();
    const endedMs = runtime.ticksMs();
    toldAgainMs = endedMs + (endedMs - beganMs) / TELLING;
  }

  function keep(key: string, found: FoundDanger | null): void {
    kept.set(key, found);
    const present = new Set(lines().map(keyOf));
    const others = [...kept.keys()].filter((each) => !present.has(each));
    for (const eldest of others.slice(0, -MOST_KEPT)) kept.delete(eldest);
  }

  async function search(leg: SampledRoute, key: string, { signal }: AbortController) {
    const inputs = source.inputsAlong(leg.lon, leg.lat);
    if (!inputs) return;
    try {
      const before = kept.get(key) ?? undefined;
      keep(key, await searchLeg(ctx, leg, inputs, { before, signal }));
      failed.delete(key);
    } catch (error) {
      if (signal.aborted) return;
      if (!failed.has(key)) console.warn('a leg could not be searched for avalanche danger', error);
      failed.add(key);
    }
    heardNews({ mayWait: true });
  }

  /** Nothing is searched twice at a time. */
  function searchOnce(leg: SampledRoute): Promise<void> {
    const key = keyOf(leg);
    const life = new AbortController();
    const begun = underWay.get(key) ?? {
      life,
      ended: search(leg, key, life).finally(() => underWay.delete(key)),
    };
    underWay.set(key, begun);
    return begun.ended;
  }

  function isLeft(leg: SampledRoute): boolean {
    const found = kept.get(keyOf(leg));
    return found === undefined || found?.isWhole === false;
  }

  async function searchAll(isWanted: () => boolean): Promise<void> {
    // The bulletin's coming begins the search. There are cliffs and steep slopes on a day without one, too.
    if (!['held', 'none'].includes(source.bulletinState())) return;
    const rests = createRests(runtime);
    for (const leg of lines().filter(isLeft)) {
      if (rests.isDue()) await rests.pause();
      if (isWanted()) await searchOnce(leg);
    }
    heardNews();
    if (isWanted() && lines().some(isLeft)) throw new Error('some of the danger is not known yet');
  }

  const searchSoon = afterQuiet(runtime, SETTLED_MS, () => {
    const own = ++round;
    const isWanted = () => own === round;
    // Rejects when the lines or the bulletin are others.
    untilAnswered(() => searchAll(isWanted), { clock: runtime, isWanted }).catch(() => {});
  });

  function follow(): void {
    const keys = lines().map(keyOf);
    const now = [source.bulletinState(), ...keys].join('\n');
    if (now === followed) return;
    followed = now;
    round++;
    for (const [key, { life }] of underWay) if (!keys.includes(key)) life.abort(STALE);
    heardNews();
    searchSoon();
  }
  source.onLanded(follow);

  return {
    follow,
    recall,
    forget() {
      kept.clear();
      failed.clear();
      followed = '';
    },
  };
}
