// Settles how the legs of a fresh reading are travelled, and joins those that are one.
import { joinLegs } from '../../route/document/edit.ts';
import { legs } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import type { ModeLeg } from '../../route/stats/auto-legs.ts';
import { isRide } from '../../route/stats/pace.ts';
import { decideModes } from '../../route/strokes/modes.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import type { LegRoom } from '../legs/legs.ts';
import { endsFreely } from '../legs/terrain-leg.ts';

/** `way`: legs in order of travel, of which those that `isLive` names may change. */
export async function tidyLegs(
  { doc, samples, slice }: LegDesk,
  way: readonly TourLeg[],
  isLive: (leg: TourLeg) => boolean,
  sample: LegRoom['sample'],
): Promise<void> {
  if (way.length < 2) return;
  const isFree = (leg: TourLeg) => {
    const { ref, back } = leg.properties;
    return isLive(leg) && !ref && !back && !isRide(leg.properties);
  };
  const read: ModeLeg[] = [];
  for (const leg of way) {
    const { mode, ref } = leg.properties;
    const { up, down, length } = sample(leg, samples).stats;
    const isRoad = ref?.kind === 'road' && isLive(leg);
    read.push({ mode, free: isFree(leg) || isRoad, up, down, length });
    await slice();
  }
  for (const [i, mode] of decideModes(read).entries()) way[i].properties.mode = mode;

  for (let i = way.length - 1; i > 0; i--) {
    const [a, b] = [way[i - 1], way[i]];
    const isOne =
      isFree(a) &&
      isFree(b) &&
      a.properties.mode === b.properties.mode &&
      a.properties.variant === b.properties.variant &&
      a.properties.to === b.properties.from &&
      endsFreely({ doc }, a, b);
    if (!isOne) continue;
    const [{ router, anchors }, { router: other, anchors: ofOther }] = [a.properties, b.properties];
    joinLegs(doc, a.id, b.id);
    if (router && other && anchors && ofOther) {
      a.properties.anchors = [...anchors, ...ofOther.slice(1)];
    } else {
      delete a.properties.router;
      delete a.properties.anchors;
    }
  }
  samples.clear();
}

export const legsMade = ({ doc, vid }: LegDesk, after: number): TourLeg[] =>
  legs(doc, vid).filter(({ properties: { by, after: own } }) => by === 'paint' && own === after);
