// What is left of an earlier day's issue: its services end at different hours.
import type { AvalancheDayFile } from '../day-file.ts';
import { endOf } from '../region-bulletin.ts';
import { parseTs } from './validity.ts';

/**
 * A copy that rates only the regions whose own bulletin is still valid at `ms`; null when there is
 * none. Our estimates stay behind, since they were made for the earlier day's snow. `bulletins`
 * stays whole: `regions` counts into it.
 */
export function inForceAt(doc: AvalancheDayFile, ms: number): AvalancheDayFile | null {
  const hasEnded = (doc.bulletins ?? []).map((bulletin) => {
    const toMs = parseTs(endOf(doc, bulletin));
    return toMs !== null && toMs <= ms;
  });
  const regions = Object.entries(doc.regions ?? {}).filter(
    ([, index]) => hasEnded[index] === false,
  );
  if (!regions.length) return null;
  return { ...doc, regions: Object.fromEntries(regions), estimates: {} };
}
