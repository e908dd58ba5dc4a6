// The point that a report is about, and with how many digits it is told. Pure.
import { METRES_PER_DEGREE } from '../geo/frame.ts';
import type { ReportFix } from '../neighbours/reports.ts';
import type { ReportedPoint } from './record/field-report.ts';

/** About eleven metres: a finger on the map is no better. */
const MAP_DECIMALS = 4;

/** As many as the accuracy supports; null is a point of the map. */
export function coordDecimals(accM: number | null): number {
  if (accM === null || !(accM > 0)) return MAP_DECIMALS;
  return Math.min(6, Math.max(3, Math.round(Math.log10(METRES_PER_DEGREE / accM))));
}

const roundCoord = (degrees: number, decimals: number) =>
  Math.round(degrees * 10 ** decimals) / 10 ** decimals;

/** `isAtFix`: the cross lies on the square in which the device is. */
export function pointToReport(
  fix: ReportFix,
  isAtFix: boolean,
  [lon, lat]: readonly [lon: number, lat: number],
): ReportedPoint {
  const isOwn = fix.source === 'gps' && isAtFix;
  const decimals = coordDecimals(isOwn ? fix.acc : null);
  const at = isOwn ? fix : { lon, lat };
  return {
    lat: roundCoord(at.lat, decimals),
    lon: roundCoord(at.lon, decimals),
    acc_m: isOwn ? fix.acc : null,
    source: isOwn ? 'gps' : 'map',
    nudged: fix.source === 'gps' && !isAtFix,
    alt_m: isOwn ? fix.alt : null,
    alt_acc_m: isOwn ? fix.altAcc : null,
    heading_deg: isOwn ? fix.heading : null,
    speed_ms: isOwn ? fix.speed : null,
    fix_at_ms: isOwn ? fix.fixAt : null,
  };
}

export function pointText({ lat, lon, acc_m }: ReportedPoint): string {
  const decimals = coordDecimals(acc_m);
  return `${lat.toFixed(decimals)}, ${lon.toFixed(decimals)}`;
}
