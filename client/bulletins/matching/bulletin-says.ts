// What the chosen issue says at a place: each of its statements, asked about that place, and the message
// for the whole region.
import { adviceItem } from '../advice/advice-item.ts';
import { issueVector } from '../conditions/document.ts';
import type { ConditionsSummary } from '../conditions/summary.ts';
import type { ConditionsDocument } from '../conditions-document.ts';
import type { AdviceFile, AvalancheDayFile } from '../day-file.ts';
import { bulletinOf } from '../region-bulletin.ts';
import type { BulletinStatement, EvaluatorSite, StatementExplanation } from '../statement.ts';
import { evaluateAll } from './evaluate-all.ts';

const MAX_LINES = 99;

/** A day's files; those beside the day file belong to the same issue. */
export interface IssueFiles {
  readonly daily: AvalancheDayFile | null;
  readonly advice?: AdviceFile | null;
  readonly conditions?: ConditionsDocument | null;
}

export interface BulletinSays {
  /** What applies here or stays open; both names hold the same list. */
  readonly lines: readonly StatementExplanation[];
  readonly all: readonly StatementExplanation[];
  /** With those that lie outside the place. */
  readonly every: readonly StatementExplanation[];
  readonly applies: number;
  readonly unresolved: number;
  readonly site: EvaluatorSite;
  readonly src: string | null;
  /** The statements were read from the bulletin's prose. */
  readonly read: boolean;
  readonly version: 'v1' | 'v2';
  readonly region: { readonly id: string } & Partial<
    Pick<ConditionsSummary, 'title' | 'lines' | 'notes'>
  >;
}

/** `site` names the region that the statements are of. */
export function bulletinSays(
  { daily, advice, conditions }: IssueFiles,
  statements: readonly BulletinStatement[],
  site: EvaluatorSite,
  { lang, summary }: { readonly lang: string; readonly summary: ConditionsSummary | null },
): BulletinSays {
  const id = site.region ?? '';
  const { items, all, applies, unresolved } = evaluateAll(statements, site, {
    lang,
    max: MAX_LINES,
  });
  const published = issueVector(conditions, daily, id);
  return {
    lines: items,
    all: items,
    every: all,
    applies,
    unresolved,
    site,
    src: published?.src ?? bulletinOf(daily, id)?.src ?? null,
    read: Boolean(published?.rules_from || adviceItem(advice, daily, id)),
    version: published ? 'v2' : 'v1',
    region: {
      id,
      ...(summary && { title: summary.title, lines: summary.lines, notes: summary.notes }),
    },
  };
}
