// The places of a tour that are worth a row, and a sign on its profile.
import { number, t } from '../../core/language/i18n.ts';
import type { NodeKind, TourNode } from '../../route/document/types.ts';

const UNNAMED = {
  summit: 'summit',
  hut: 'hut',
  bus: 'bus stop',
  train: 'train station',
} as const satisfies Partial<Record<NodeKind, string>>;

export interface Place {
  readonly kind: keyof typeof UNNAMED;
  /** What it is, where it has none. */
  readonly name: string;
}

/** Some names end in the height, which files have in bare digits. */
const HEIGHT = /\d+(?= m$)/;

export const isPlace = (kind: string): kind is Place['kind'] => Object.hasOwn(UNNAMED, kind);

/** Null for a mere point of the route. */
export function placeOfNode(node: TourNode | undefined): Place | null {
  const { kind, name } = node?.properties ?? {};
  if (!kind || !isPlace(kind)) return null;
  const own = name?.replace(HEIGHT, (height) => number(Number(height)));
  return { kind, name: own || t(UNNAMED[kind]) };
}
