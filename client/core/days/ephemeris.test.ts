// Sun and moon against positions computed with astronomy-engine 2.1.19: as seen from the ground, without
// refraction.
import { expect, test } from 'vitest';
import { moonIllumination, moonPosition } from './moon.ts';
import { sunPosition } from './sun-position.ts';

type Direction = readonly [az: number, el: number];

const RAD = Math.PI / 180;

/**
 * The angle between the two directions on the sphere, by the law of cosines. Azimuths compared
 * alone would exaggerate high up: at 74.3 degrees of elevation, one degree of azimuth is only
 * about 0.27 degrees of sky.
 */
function degreesApart([az, el]: Direction, found: { az: number; el: number }): number {
  const cos =
    Math.sin(el * RAD) * Math.sin(found.el * RAD) +
    Math.cos(el * RAD) * Math.cos(found.el * RAD) * Math.cos((az - found.az) * RAD);
  // Rounding can lift the cosine of two equal directions just above 1, where `acos` gives NaN.
  return Math.acos(Math.min(1, cos)) / RAD;
}

// Each row holds the instant in UTC, the place as latitude and longitude, the sun and the moon as
// azimuth and elevation, and the lit share of the moon.
test.each([
  ['2026-12-21T07:30Z', [47.27, 11.39], [130.68, 3.41], [347.2, -19.8], 0.89],
  ['2026-12-21T11:15Z', [47.27, 11.39], [180.61, 19.29], [37.6, -11.2], 0.901],
  ['2027-01-22T22:00Z', [46.42, 9.85], [317.11, -57.17], [128.7, 53.2], 0.997],
  ['2027-02-14T15:50Z', [45.92, 6.87], [239.71, 9.75], [123.5, 59.2], 0.538],
  ['2027-03-20T05:30Z', [46.98, 12.6], [92.51, 2.0], [300.4, -13.1], 0.936],
  ['2027-06-21T03:30Z', [47.42, 13.85], [56.97, 2.27], [217.4, 9.7], 0.959],
  ['2027-06-21T11:15Z', [46.53, 8.13], [171.71, 66.73], [301.5, -54.6], 0.946],
  ['2027-07-18T20:00Z', [44.92, 6.36], [309.38, -7.17], [128.2, 4.3], 1],
  ['2026-12-24T00:00Z', [42.78, 0.7], [2.42, -70.63], [186.0, 74.3], 0.999],
  ['2027-01-06T16:00Z', [42.65, 1.55], [233.48, 4.58], [239.5, -8.2], 0.014],
  ['2027-04-20T19:00Z', [42.63, -0.11], [288.81, -2.98], [113.9, 1.7], 0.998],
  ['2027-08-15T12:30Z', [42.67, 0.99], [194.68, 60.66], [53.3, -58.8], 0.972],
] as const)(
  'at %s sun and moon stand over %j where an ephemeris has them',
  (at, place, sun, moon, lit) => {
    const ms = Date.parse(at);
    expect(degreesApart(sun, sunPosition(ms, place[0], place[1]))).toBeLessThan(0.1);
    // The moon gets twelve times the sun's tolerance because its series is much shorter.
    expect(degreesApart(moon, moonPosition(ms, place[0], place[1]))).toBeLessThan(1.2);
    expect(Math.abs(moonIllumination(ms).fraction - lit)).toBeLessThan(0.015);
  },
);
