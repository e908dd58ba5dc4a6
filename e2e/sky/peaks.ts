// Ground for shadows: a plain with peaks, one of them beyond the window whose shadows are looked at.

/** Metres east and south of the frame's zero, the height above the plain, and metres down for each away. */
const PEAKS = [
  { x: -2000, z: -1500, top: 900, fall: 0.7 },
  { x: 1500, z: 800, top: 1400, fall: 0.9 },
  { x: 3000, z: -3500, top: 500, fall: 0.4 },
  { x: 9000, z: 9000, top: 2300, fall: 0.6 },
];

export const groundM = (x: number, z: number) =>
  1000 + Math.max(0, ...PEAKS.map((at) => at.top - at.fall * Math.hypot(x - at.x, z - at.z)));
