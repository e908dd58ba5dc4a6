// Settles how the legs of a fresh reading are travelled, and joins those that are one.
import { joinLegs } from '../../route/document/edit.ts';
import { isRide } from '../../route/document/modes.ts';
import { legs } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import type { ModeLeg } from '../../route/stats/auto-legs.ts';
import { decideModes } from '../../route/strokes/modes.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import type { LegRoom } from '../legs/legs.ts';
import { endsFreely } from '../legs/terrain-leg.ts';

/**
 * Legs that differ in any one of these are never joined, however well their ends meet.
 */
const ALIKE = ['mode', 'variant', 'by', 'after'] as const;

/** `way`: legs in order of travel, of which those that `isLive` names may change. Others may get longer by them. */
export async function tidyLegs(
  { doc, samples, slice }: LegDesk,
  way: readonly TourLeg[],
  isLive: (leg: TourLeg) => boolean,
  sample: LegRoom['sample'],
): Promise<void> {
  if (way.length < 2) return;
  const isOpen = ({ properties }: TourLeg) =>
    !properties.ref && !properties.back && !isRide(properties);
  const read: ModeLeg[] = [];
  for (const leg of way) {
    const { mode, ref } = leg.properties;
    const { up, down, length } = sample(leg, samples).stats;
    // `isLive` alone frees no leg: a ride that isn't a road, or a leg with `back`, keeps its mode
    // as a fixed neighbour for the decision.
    read.push({
      mode,
      free: isLive(leg) && (isOpen(leg) || ref?.kind === 'road'),
      up,
      down,
      length,
    });
    // Nothing has been written to the legs up to here, so a reading that is broken off in this
    // loop leaves their modes and joints as they were.
    await slice();
  }
  // Results go back by position, so `read` must hold one entry for each leg of `way`, in the same
  // order.
  for (const [i, mode] of decideModes(read).entries()) way[i].properties.mode = mode;

  // From the back, a whole chain folds into its first leg: of three alike, 2 goes into 1, then 1
  // into 0. `way` still lists the joined legs, but the loop doesn't come back to them.
  for (let i = way.length - 1; i > 0; i--) {
    const [a, b] = [way[i - 1], way[i]];
    const isOne =
      (isLive(a) || isLive(b)) &&
      isOpen(a) &&
      isOpen(b) &&
      ALIKE.every((name) => a.properties[name] === b.properties[name]) &&
      a.properties.to === b.properties.from &&
      endsFreely({ doc }, a, b);
    if (!isOne) continue;
    const [{ router, anchors }, { router: other, anchors: ofOther }] = [a.properties, b.properties];
    joinLegs(doc, a.id, b.id);
    if (router && other && anchors && ofOther) {
      // The first anchor of `b` is dropped where the two meet: three anchors and two make four.
      a.properties.anchors = [...anchors, ...ofOther.slice(1)];
    } else {
      // Anchors of one half would not describe the whole line, so both records go.
      delete a.properties.router;
      delete a.properties.anchors;
    }
  }
  samples.clear();
}

export const legsMade = ({ doc, vid }: LegDesk, after: number): TourLeg[] =>
  legs(doc, vid).filter(({ properties: { by, after: own } }) => by === 'paint' && own === after);
