// Reads the published conditions. The schema alone tells their version, and a version that we do not
// know is no document.
import type {
  ConditionsDocument,
  PublishedVector,
  UnplacedClause,
} from '../conditions-document.ts';
import type { ConditionsRule } from '../day-file.ts';

export const CONDITIONS_V1 = 'velmora.avalanche.conditions.v1';
export const CONDITIONS_V2 = 'velmora.avalanche.conditions.v2';

type Document = ConditionsDocument | null | undefined;

export function conditionsVersion(doc: Document): 'v1' | 'v2' | null {
  if (doc?.schema === CONDITIONS_V1) return 'v1';
  return doc?.schema === CONDITIONS_V2 ? 'v2' : null;
}

export const documentVector = (doc: Document, regionId: string): PublishedVector | null =>
  (conditionsVersion(doc) && doc?.vectors?.[doc.regions?.[regionId] ?? -1]) || null;

/** Notes, which the first version has, are no rules. */
export const vectorRules = (
  vector: PublishedVector | null | undefined,
): readonly ConditionsRule[] => vector?.rules ?? [];

export interface ReviewLine extends UnplacedClause {
  readonly text: string;
}

/** What the bulletin says, and nobody could place yet. */
export const unresolvedLines = (
  vector: PublishedVector | null | undefined,
  max = 3,
): readonly ReviewLine[] =>
  (vector?.unresolved ?? []).slice(0, max).map(({ quote, reason, note }) => ({
    text: `Not localisable yet: "${quote ?? ''}"`,
    reason,
    quote,
    note,
  }));
