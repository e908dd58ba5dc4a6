// A ski tour that nobody has walked: by bus to the foot, on skins past a hut to a summit, down its other side, and
// a lift back. Metres, degrees.
import type { Mode } from '../../client/route/document/types.ts';
import { MODE_COLORS } from '../../client/route/profile/colours.ts';
import type { ProfileSection } from '../../client/tour/strip/strip-options.ts';

const STEP_M = 10;
const START = { lon: 11.1, lat: 47 };
const M_PER_DEG = 111_320;

/**
 * Only the length and the height at the end are given. A stretch begins at the height where the
 * one before it ended.
 */
interface Stretch extends Partial<ProfileSection> {
  readonly mode: Mode;
  readonly lengthM: number;
  readonly toM: number;
}

/** Rolls like ground, the same each time. */
const roll = (s: number) =>
  9 * Math.sin(s / 61) + 5 * Math.sin(s / 23 + 2) + 14 * Math.sin(s / 210);

/**
 * The order is part of the data: the second stretch climbs from 1460 to 2195 m only because the
 * first one ends at 1460.
 */
const STRETCHES: readonly Stretch[] = [
  {
    mode: 'walk',
    lengthM: 600,
    toM: 1460,
    label: 'walk',
    name: 'road',
    stopFrom: { kind: 'bus', name: 'Ranalt' },
  },
  { mode: 'skin', lengthM: 3800, toM: 2195, label: 'skin', hut: 'Sulzenauhütte' },
  { mode: 'skin', lengthM: 4300, toM: 3120, label: 'skin' },
  { mode: 'boot', lengthM: 420, toM: 3418, label: 'bootpack', summit: 'Wilder Freiger' },
  { mode: 'ski', lengthM: 5200, toM: 1740, label: 'ski', descent: true },
  { mode: 'lift', lengthM: 2400, toM: 2870, label: 'lift', name: 'Gamsgarten' },
  {
    mode: 'piste',
    lengthM: 4100,
    toM: 1721,
    label: 'piste',
    name: 'Wilde Grub’n',
    descent: true,
    stop: { kind: 'bus', name: 'Mutterbergalm' },
  },
];
/**
 * Modes that are not listed, here skin and boot, go at 0.9 m/s, so the 3800 m on skins take about
 * 4222 s.
 */
const SPEED_MS: Readonly<Partial<Record<Mode, number>>> = { ski: 4, piste: 7, lift: 5, walk: 1.2 };

export function madeUpTour(stepM = STEP_M): ProfileSection[] {
  // Distance, height and time so far, carried from one stretch to the next by the callback below,
  // which therefore relies on going through them in order.
  let [walkedM, fromM, at] = [0, 1320, 0];
  return STRETCHES.map((stretch) => {
    const { mode, lengthM, toM } = stretch;
    // Both ends get a point, and the spacing is adjusted so that the last falls on the full
    // length: 5200 m at a step of 1000 gives 6 points, 1040 m apart. The step has to stay at or
    // below 840, so that the shortest stretch, 420 m, keeps two points.
    const n = Math.round(lengthM / stepM) + 1;
    const s = Array.from({ length: n }, (_, i) => (i * lengthM) / (n - 1));
    const startM = fromM;
    const isRide = mode === 'lift';
    const heightAt = (along: number) => {
      const share = along / lengthM;
      // Fades the roll in and out over the first and last eighth, so neighbouring stretches meet
      // at exactly the given height. On the 600 m of road the factor is 0.4 after 30 m.
      const ends = Math.min(1, 8 * share, 8 * (1 - share));
      return startM + (toM - startM) * share + (isRide ? 0 : ends * roll(walkedM + along));
    };
    const h = s.map(heightAt);
    const slope = s.map((along, i) => {
      // Steepness along the line, taken over 30 m around the point. It is combined with a made-up
      // tilt across the line of 0.22 to 0.42, so even level stretches have a slope of at least 12
      // degrees.
      const own = Math.abs(heightAt(along + 15) - heightAt(along - 15)) / 30;
      const across = 0.22 + 0.2 * Math.sin((walkedM + along) / 330) ** 2;
      return isRide ? Number.NaN : (Math.atan(Math.hypot(own, across)) * 180) / Math.PI + (i % 2);
    });
    // Nothing lies below 1250 m. At 2150 m there is 1 m, less up to a quarter that comes and goes
    // along the line.
    const depth = h.map((m, i) =>
      isRide ? Number.NaN : Math.max(0, (m - 1250) / 900) * (1 - 0.25 * Math.sin(i / 17) ** 2),
    );
    // One level for every 5 degrees from 26 on, held between 0 and 3: 33 degrees give 2. On a lift
    // the slope is NaN, and so is the level.
    const danger = slope.map((deg) => Math.min(3, Math.max(0, Math.floor((deg - 21) / 5))));
    const seconds = lengthM / (SPEED_MS[mode] ?? 0.9);
    const section: ProfileSection = {
      ...stretch,
      s,
      h,
      slope,
      depth,
      at,
      seconds,
      lon: s.map((along) => START.lon + (walkedM + along) / M_PER_DEG / 1.5),
      lat: s.map((along) => START.lat + (Math.sin((walkedM + along) / 2500) * 900) / M_PER_DEG),
      powder: depth.map((m, i) => (h[i]! > 1900 ? 0.24 * Math.min(1, m) : -0.06)),
      aspect: s.map((along) => (isRide ? Number.NaN : (20 + (walkedM + along) / 45) % 360)),
      lc: h.map((m) => (m < 1900 ? 10 : m < 2500 ? 30 : m < 3000 ? 60 : 70)),
      avy: {
        on: danger.map((each) => (isRide ? Number.NaN : each / 3)),
        under: danger.map((_, i) => (Math.sin(i / 40) > 0.8 ? 2 / 3 : 0)),
        underDist: danger.map(() => 180),
        below: danger.map((_, i) => (i % 97 < 4 ? 14 : 0)),
        msa: slope.map((deg) => deg + 4),
      },
      color: MODE_COLORS[mode],
      sw: slope.map((deg, i) => Number(mode === 'skin' && deg > 27 && i % 90 > 50)),
    };
    // Moved on only now, because the heights and places above are still worked out from the old
    // distance.
    walkedM += lengthM;
    fromM = toM;
    at += seconds;
    return section;
  });
}
