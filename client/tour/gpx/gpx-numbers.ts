// A track's numbers as the menu shows them.
import './gpx.css';
import { h } from '../../core/dom.ts';
import { fmtDeg, fmtDist, fmtH } from '../../route/line/line-format.ts';
import type { LineSummaryRecord } from '../../route/line/profile-stats.ts';
import { row } from '../number-row.ts';
import type { GpxOutline } from './gpx-outline.ts';

const HARDLY_ANY = 0.02;
const NEARLY_ALL = 0.98;

function noteOf(coverage: number, spacingM: number): string {
  if (coverage < HARDLY_ANY) return 'The terrain along the tour is not loaded yet.';
  if (coverage < NEARLY_ALL) {
    return `The terrain is loaded under ${Math.round(100 * coverage)} % of the tour; fly along it and the numbers fill in.`;
  }
  return `From the terrain under the tour, a sample about every ${Math.round(spacingM)} m; the file's own elevations are only shown for comparison.`;
}

export function gpxNumbers(
  { name, length, fileGain }: GpxOutline,
  spacingM: number,
  stats: LineSummaryRecord,
  fmtSnow: (metres: number) => string,
): HTMLElement[] {
  const whole = row('length', '', fmtDist(length));
  whole.classList.add('hl');
  const rows = [
    whole,
    row('ascent', '', fmtH(stats.up, true)),
    row('descent', '', fmtH(-stats.down, true)),
    row('steepest', 'over 20 m', fmtDeg(stats.lineMax)),
    row('terrain', 'average · steepest', fmtDeg(stats.terrainMean), fmtDeg(stats.terrainMax)),
  ];
  if (Number.isFinite(stats.depthMax)) {
    rows.push(row('snow', 'deepest · average', fmtSnow(stats.depthMax), fmtSnow(stats.depthMean)));
  }
  rows.push(row('highest · lowest', '', fmtH(stats.maxH), fmtH(stats.minH)));
  if (fileGain) {
    const own = `${fmtH(fileGain.up, true)} / ${fmtH(-fileGain.down, true)}`;
    rows.push(row('GPX elevation gain', '', own));
  }
  return [
    h('div', 'ginfo-h', name || 'GPX tour'),
    ...rows,
    h('p', 'tl-note', noteOf(stats.coverage, spacingM)),
  ];
}
