// A track's numbers as the menu shows them.
import './gpx.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDeg, fmtDist, fmtH } from '../../core/language/measures.ts';
import type { LineSummaryRecord } from '../../route/line/profile-stats.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';
import { row } from '../number-row.ts';
import { steepestText } from '../view/ground-note.ts';
import type { GpxOutline } from './gpx-outline.ts';

const HARDLY_ANY = 0.02;

function noteOf(coverage: number, spacingM: number): string {
  if (coverage < HARDLY_ANY) return t('The terrain along the tour is not loaded yet.');
  if (!isGroundKnown(coverage)) {
    return t(
      'The terrain is loaded under {share} % of the tour; fly along it and the numbers fill in.',
      { share: Math.round(100 * coverage) },
    );
  }
  return t(
    "From the terrain under the tour, a sample about every {metres} m; the file's own elevations are only shown for comparison.",
    { metres: Math.round(spacingM) },
  );
}

export function gpxNumbers(
  { name, length, fileGain, notes }: GpxOutline,
  spacingM: number,
  stats: LineSummaryRecord,
  fmtSnow: (metres: number) => string,
): HTMLElement[] {
  const steepest = (deg: number) => steepestText(deg, stats.coverage < 1);
  const whole = row(t('length'), '', fmtDist(length));
  whole.classList.add('hl');
  const rows = [
    whole,
    row(t('ascent'), '', fmtH(stats.up, true)),
    row(t('descent'), '', fmtH(-stats.down, true)),
    row(
      t('steepest'),
      t('over {metres} m', { metres: Math.round(Math.max(20, spacingM)) }),
      steepest(stats.lineMax),
    ),
    row(
      t('terrain'),
      t('average · steepest'),
      fmtDeg(stats.terrainMean),
      steepest(stats.terrainMax),
    ),
  ];
  if (Number.isFinite(stats.depthMax)) {
    rows.push(
      row(t('snow'), t('deepest · average'), fmtSnow(stats.depthMax), fmtSnow(stats.depthMean)),
    );
  }
  rows.push(row(t('highest · lowest'), '', fmtH(stats.maxH), fmtH(stats.minH)));
  if (fileGain) {
    const own = `${fmtH(fileGain.up, true)} / ${fmtH(-fileGain.down, true)}`;
    rows.push(row(t('GPX elevation gain'), '', own));
  }
  return [
    h('div', 'ginfo-h', name || t('GPX tour')),
    ...rows,
    ...notes.map(({ text }) => h('p', 'warnbox', text)),
    h('p', 'tl-note', noteOf(stats.coverage, spacingM)),
  ];
}
