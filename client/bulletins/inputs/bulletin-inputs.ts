// A region's inputs to the avalanche model, from its bulletin or from our own estimate.
import { aspMaskOf, popcount8 } from '../aspects.ts';
import { TREELINE } from '../danger/danger-scale.ts';
import { ratingsIn } from '../danger/half-ratings.ts';
import type { AvalancheDayFile, Bulletin, PeriodKey } from '../day-file.ts';
import { type BulletinInputsRow, FLAG, type ModelInputs } from '../inputs-row.ts';
import { periodKey } from '../issue/period.ts';
import { ratingBulletin } from '../region-bulletin.ts';
import { rowsForPeriod, scoreOf } from './period-rows.ts';

export interface InputsOptions {
  /** The page's word or the file's key. */
  readonly period?: string | null;
  /** Metres; the region's own goes first. */
  readonly treeline?: number | null;
  readonly regionTl?: number | null;
  /** False leaves our estimates out. */
  readonly estimates?: boolean;
}

type Daily = AvalancheDayFile | null | undefined;

/** The riskiest row first. */
export function regionRows(
  daily: Daily,
  regionId: string,
  { period, treeline, regionTl, estimates = true }: InputsOptions = {},
): readonly BulletinInputsRow[] {
  const treelineM = [regionTl, treeline].find(Number.isFinite) ?? TREELINE;
  const bulletin = ratingBulletin(daily, regionId);
  if (bulletin) {
    const found = readBulletin(bulletin, periodKey(period), treelineM);
    const outlook = bulletin.outlook ? FLAG.OUTLOOK : 0;
    const { src } = bulletin;
    const rows = found.rows.map(({ dl, ce, aspMask, flags }) => {
      return { dl, ce, aspMask, flags: flags | outlook, src, period: found.period, bulletin };
    });
    if (rows.length) return rows;
  }
  return estimates ? estimateRows(daily, regionId) : [];
}

/** Where none is asked, the riskier half. */
function readBulletin(
  bulletin: Bulletin,
  asked: PeriodKey | null,
  treelineM: number,
): { readonly period: PeriodKey | null; readonly rows: readonly ModelInputs[] } {
  const halves = asked ? [asked] : (['earlier', 'later'] as const);
  return halves
    .map((half) => {
      const ratings = ratingsIn(bulletin, half);
      const given = ratings.bands.map(({ per }) => per);
      const period = given.includes(half) ? half : (given[0] ?? null);
      return { period, rows: rowsForPeriod(ratings, treelineM) };
    })
    .reduce((worst, half) => (scoreOf(half.rows[0]) > scoreOf(worst.rows[0]) ? half : worst));
}

function estimateRows(daily: Daily, regionId: string): readonly BulletinInputsRow[] {
  const estimate = daily?.estimates?.[regionId];
  const { dl = 0, ce = 0, asp } = estimate ?? {};
  if (!estimate || !(dl > 0)) return [];
  const flags = FLAG.ESTIMATED | FLAG.DEFAULT_L1;
  const inputs = { dl, ce: Number.isFinite(ce) ? ce : 0, aspMask: aspMaskOf(asp), flags };
  return [{ ...inputs, src: 'estimate', period: null, bulletin: null, estimate }];
}

/** How far a place lies inside the critical elevations, metres. */
export const dceOf = ({ ce, flags }: Pick<ModelInputs, 'ce' | 'flags'>, zM: number) =>
  flags & FLAG.BELOW ? ce - zM : zM - ce;

/** The share of a place's steep aspects that are critical. */
export function aofOf(cellMask: number, critMask: number): number {
  const steep = popcount8(cellMask);
  return steep ? popcount8(cellMask & critMask) / steep : 0;
}
