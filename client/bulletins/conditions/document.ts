// Reads the published conditions. The schema alone tells their version, and a version that we do not
// know is no document.
import type {
  ConditionsDocument,
  PublishedVector,
  UnplacedClause,
} from '../conditions-document.ts';
import type { AvalancheDayFile, ConditionsRule } from '../day-file.ts';
import { parseTs } from '../issue/validity.ts';
import { ratingBulletin } from '../region-bulletin.ts';

const CONDITIONS_V1 = 'velmora.avalanche.conditions.v1';
export const CONDITIONS_V2 = 'velmora.avalanche.conditions.v2';

type Document = ConditionsDocument | null | undefined;

export function conditionsVersion(doc: Document): 'v1' | 'v2' | null {
  if (doc?.schema === CONDITIONS_V1) return 'v1';
  return doc?.schema === CONDITIONS_V2 ? 'v2' : null;
}

export const documentVector = (doc: Document, regionId: string): PublishedVector | null =>
  (conditionsVersion(doc) && doc?.vectors?.[doc.regions?.[regionId] ?? -1]) || null;

/**
 * Only of the issue that the day file gives the region: the document may have been written for an
 * earlier one of the same day, and a region whose bulletin has ended has none.
 */
export function issueVector(
  doc: Document,
  daily: AvalancheDayFile | null | undefined,
  regionId: string,
): PublishedVector | null {
  const bulletin = ratingBulletin(daily, regionId);
  const vector = documentVector(doc, regionId);
  if (!bulletin || !vector) return null;
  const { src = bulletin.src, pub = bulletin.pub } = vector;
  return src === bulletin.src && parseTs(pub) === parseTs(bulletin.pub) ? vector : null;
}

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
