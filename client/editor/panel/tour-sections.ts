// The shown way as the profile strip wants it. Pure.
import { t } from '../../core/language/i18n.ts';
import { SKI_DOWN } from '../../route/document/modes.ts';
import { liftTopAt, nodeById } from '../../route/document/read.ts';
import type { TourDocument, TourLeg } from '../../route/document/types.ts';
import { legStarts } from '../../route/stats/path-stats.ts';
import { legTimes } from '../../route/stats/tour-time.ts';
import type { NamedStop, ProfileSection } from '../../tour/strip/strip-options.ts';
import { coarseGroundM, dangerKnown } from '../checks/unsearched.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { switchRuns } from '../legs/switch-runs.ts';
import { travelWords } from './leg-words.ts';
import { type Place, placeOfNode } from './places.ts';

/** One for each sample where skis go up in turns. A road has its own. */
function winding(leg: SampledRoute): Uint8Array | undefined {
  if (leg.mode !== 'skin' || leg.ref?.kind === 'road') return undefined;
  const mask = new Uint8Array(leg.s.length);
  for (const { a, b, sw } of switchRuns(leg)) if (sw) mask.fill(1, a, b + 1);
  return mask;
}

const masks = new WeakMap<SampledRoute, Uint8Array | undefined>();
function turnsOf(leg: SampledRoute): Uint8Array | undefined {
  if (!masks.has(leg)) masks.set(leg, winding(leg));
  return masks.get(leg);
}

const stopOf = (place: Place | null): NamedStop | null =>
  place?.kind === 'bus' || place?.kind === 'train' ? { kind: place.kind, name: place.name } : null;

/** A climb on skins goes on where they are carried. */
const travelOf = ({ properties: { mode } }: TourLeg) => (mode === 'boot' ? 'skin' : mode);

/** Climbs and descents of a published tour come in parts by their slope. */
const isOnlyCut = (a: TourLeg, b: TourLeg) =>
  Boolean(a.properties.part && b.properties.part) && travelOf(a) === travelOf(b);

export function tourSections(
  doc: TourDocument,
  way: readonly TourLeg[],
  sampled: readonly SampledRoute[],
  colourOf: (leg: TourLeg) => string,
): readonly ProfileSection[] {
  const stats = sampled.map((read) => read.stats);
  const starts = legStarts(stats);
  const times = legTimes(stats);
  const placeAt = (id: string) => placeOfNode(nodeById(doc, id));
  return way.map((leg, i) => {
    const { from, to, mode } = leg.properties;
    const read = sampled[i];
    const end = placeAt(to);
    return {
      ...read,
      at: starts[i],
      seconds: times[i],
      descent: SKI_DOWN.has(mode),
      mode,
      color: colourOf(leg),
      isCut: i > 0 && isOnlyCut(way[i - 1], leg),
      avy: read.hazards,
      danger: dangerKnown([read]),
      isRoughlySearched: coarseGroundM([read]) > 0,
      sw: turnsOf(read),
      ...wordsOf(leg, read),
      summit: end?.kind === 'summit' ? end.name : '',
      hut: end?.kind === 'hut' ? end.name : '',
      stop: stopOf(end),
      stopFrom: i === 0 ? stopOf(placeAt(from)) : null,
      isFromLift: i === 0 && liftTopAt(doc, way) !== undefined,
    };
  });
}

function wordsOf(leg: TourLeg, read: SampledRoute) {
  const { label, name } = travelWords(leg, read);
  const { ref } = leg.properties;
  return { label, name: ref?.kind === 'road' && !ref.name ? t('road') : name };
}
