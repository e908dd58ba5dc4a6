// The numbers and words of a ranked cell.
import { number, t } from '../../core/language/i18n.ts';
import { cm, dNum, metric, refCm, signedM } from '../../core/language/units.ts';
import { fmt } from '../../look/format.ts';
import type { FreshCell, RankedCell } from '../../map/ports/snow-ranking.ts';
import type { Band, CellDetail } from './cell-detail.ts';

export type Metric = 'fresh' | 'depth';

/** Metres; a small gain never reads as none. */
export function bandCm(metres: number): string {
  if (!metric()) return signedM(metres);
  const value = 100 * metres;
  const text = value > 0 && value < 1 ? fmt(value, 1) : number(Math.round(value) || 0);
  return `${metres > 0 ? '+' : ''}${text} cm`;
}

const depthText = (metres: number) => cm(100 * metres);

export function fmtK(count: number): string {
  if (count < 10_000) return String(Math.round(count));
  return `${number(count / 1000, { maximumFractionDigits: 1 })}k`;
}

/** What a cell is ranked by. */
export function keyNumber(cell: RankedCell, by: Metric): string {
  if (by === 'depth') return depthText(cell.p90);
  const value = 100 * cell.mean;
  return metric() ? `+${fmt(value, value < 10 ? 1 : 0)} cm` : `+${dNum(value / refCm())} d`;
}

export function statsLine(cell: RankedCell | FreshCell, by: Metric): string {
  const count = `n ${fmtK(cell.n)}`;
  return by === 'fresh'
    ? `max ${bandCm(cell.max)} · p90 ${bandCm(cell.p90)} · ${count}`
    : `${t('mean')} ${depthText(cell.mean)} · max ${depthText(cell.max)} · ${count}`;
}

/** In parts that may stand on lines of their own. */
export function splitLine(detail: CellDetail | null, by: Metric): readonly string[] {
  if (!detail?.hasHv) return [t('elevation split: heightmap still loading')];
  const text = (band: Band | null) =>
    band ? `${(by === 'fresh' ? bandCm : depthText)(band.mean)} · n ${fmtK(band.n)}` : '–';
  return [`${t('above 2,000 m')} ${text(detail.above)} · `, `${t('below')} ${text(detail.below)}`];
}

/** `until` and `since` say by when each of the two days' depths holds. */
export function howFound(by: Metric, until: string, since: string): string {
  const what =
    by === 'fresh'
      ? t(
          "powder = the model's depth {until} minus its depth {since}, square by square; where one of the two days has only squares of 120 m, the other is averaged to them",
          { until, since },
        )
      : t("p90 over the cell's valid pixels, exact from the decoder");
  const heights = t(
    "the elevation split reads each pixel's height from the cell's own coarse height map (about 120 m between points), not from the finer terrain drawn on screen",
  );
  return `${what}; ${heights}`;
}
