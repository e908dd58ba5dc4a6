// Judges a view by its coverage report.
import type { MercReport } from '../scene/report.ts';

/** Percent of the near ground that may fall short. */
const TOLERANCE_PCT = 0.5;

type Judged = {
  readonly nearThird: Pick<
    MercReport['nearThird'],
    'pctMeshShort' | 'pctMeshBudgetLimited' | 'pctFieldShort'
  >;
};

export interface Verdict {
  readonly pass: boolean;
  readonly reason: string;
  /** Percent of the near ground: coarser than wanted without an excuse, and what else was counted. */
  readonly meshPct?: number;
  readonly budgetLimited?: number;
  readonly meshShort?: number;
  readonly fieldShort?: number;
  readonly tolPct?: number;
}

/** Ground that the node budget keeps coarse is no fault, but the reason says so. */
export function lodVerdict(report: Judged | null, tolPct = TOLERANCE_PCT): Verdict {
  if (!report) return { pass: false, reason: 'no report' };
  const {
    pctMeshShort: meshShort,
    pctMeshBudgetLimited: budgetLimited,
    pctFieldShort: fieldShort,
  } = report.nearThird;
  const meshPct = Math.max(0, meshShort - budgetLimited);
  const pass = meshPct <= tolPct && fieldShort <= tolPct;
  const met = budgetLimited ? 'at target except where the node budget ran out' : 'at target';
  const missed =
    meshPct > tolPct ? `mesh ${meshPct}% below its wanted zoom` : `field ${fieldShort}% short`;
  const reason = pass ? met : missed;
  return { pass, meshPct, budgetLimited, meshShort, fieldShort, tolPct, reason };
}
