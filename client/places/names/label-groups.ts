// Which switch of the layers box owns which kinds of names.
import type { LabelGroup } from '../../map/ports/extras.ts';

const KINDS: Readonly<Record<LabelGroup, readonly string[]>> = {
  peaks: ['peak', 'pass', 'valley', 'range', 'ovrange', 'glacier', 'lake'],
  towns: ['town', 'village'],
  ski: ['ski'],
};

const GROUP_OF = new Map(
  Object.entries(KINDS).flatMap(([group, kinds]) =>
    kinds.map((kind) => [kind, group as LabelGroup]),
  ),
);

/** None for huts: the huts among the extras draw those. */
export const labelGroupOf = (kind: string | undefined): LabelGroup | undefined =>
  GROUP_OF.get(kind ?? '');
