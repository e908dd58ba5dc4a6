// How long a tour takes by the rule that guidebooks print: the one time that people compare tours by.
import { HUMAN_UP, SKI_DOWN } from '../document/modes.ts';
import type { LegStatsRecord } from './leg-stats.ts';

/** Kilometres an hour on the way up, and metres of height an hour. */
const DAV = { kmh: 4, upMh: 350, skiDownMh: 1000, footDownMh: 500 };

/** Seconds. The shorter of the times for height and for distance counts by half. */
export function davSeconds({ km = 0, up = 0, skiDown = 0, footDown = 0 }): number {
  const hours = (amount: number, anHour: number) => Math.max(0, amount) / anHour;
  const [along, climb] = [hours(km, DAV.kmh), hours(up, DAV.upMh)];
  const down = hours(skiDown, DAV.skiDownMh) + hours(footDown, DAV.footDownMh);
  return 3600 * (Math.max(along, climb) + Math.min(along, climb) / 2 + down);
}

/** Of a way must lie on known ground before its numbers stand for the whole. */
const NEARLY_ALL = 0.98;
export const isGroundKnown = (share: number): boolean => share >= NEARLY_ALL;

/** By length; 1 without any legs. */
export function groundShare(legs: readonly Pick<LegStatsRecord, 'length' | 'coverage'>[]): number {
  const length = legs.reduce((total, leg) => total + leg.length, 0);
  const known = legs.reduce((total, leg) => total + leg.coverage * leg.length, 0);
  return length ? known / length : 1;
}

type TimedLeg = Pick<LegStatsRecord, 'mode' | 'length' | 'up' | 'down' | 'seconds' | 'coverage'>;

const isOnFoot = ({ mode }: TimedLeg) => HUMAN_UP.has(mode);
const isOnSkis = ({ mode }: TimedLeg) => SKI_DOWN.has(mode);

/**
 * Seconds of each leg of one way, which together are the tour's time. The guidebooks' rule is for whole tours: the legs
 * on foot share out what it asks for without any descent on skis, so that a climb takes as long before its way down is
 * drawn as after, and those on skis the rest, each by its own pace. Lifts and buses keep their own time. The others have
 * none, NaN, where ground is missing: the tour would pass for a shorter one.
 */
export function legTimes(way: readonly TimedLeg[]): number[] {
  const sum = (of: readonly TimedLeg[], part: 'length' | 'up' | 'down' | 'seconds') =>
    of.reduce((total, leg) => total + leg[part], 0);
  const onFoot = way.filter(isOnFoot);
  const onSkis = way.filter(isOnSkis);
  const climb = {
    km: sum(onFoot, 'length') / 1000,
    up: sum(onFoot, 'up'),
    footDown: sum(onFoot, 'down'),
  };
  const footSeconds = davSeconds(climb);
  const up = climb.up + sum(onSkis, 'up');
  const seconds = davSeconds({ ...climb, up, skiDown: sum(onSkis, 'down') });
  const isKnown = isGroundKnown(groundShare([...onFoot, ...onSkis]));
  const share = (of: readonly TimedLeg[], time: number) =>
    isKnown ? time / (sum(of, 'seconds') || 1) : Number.NaN;
  const [footShare, skiShare] = [share(onFoot, footSeconds), share(onSkis, seconds - footSeconds)];
  return way.map((leg) => {
    if (isOnFoot(leg)) return leg.seconds * footShare;
    return isOnSkis(leg) ? leg.seconds * skiShare : leg.seconds;
  });
}
