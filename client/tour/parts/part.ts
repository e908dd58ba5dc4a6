// The parts that a tour on show is drawn by: what one does there, rather than how one travels.
import type { Mode, TourLeg } from '../../route/document/types.ts';
import { MODE_COLORS } from '../../route/profile/colours.ts';

/** In the order of the key. */
export const PARTS = [
  'climb',
  'boot',
  'descent',
  'glide',
  'lift',
  'slog',
  'transit',
  'other',
] as const;
export type Part = (typeof PARTS)[number];

export const PART_COLOR: Readonly<Record<Part, string>> = {
  climb: MODE_COLORS.skin,
  boot: MODE_COLORS.boot,
  descent: MODE_COLORS.ski,
  glide: '#34d399',
  lift: MODE_COLORS.lift,
  slog: MODE_COLORS.walk,
  transit: MODE_COLORS.transit,
  other: MODE_COLORS.unknown,
};

/** Message keys. */
export const PART_LABEL: Readonly<Record<Part, string>> = {
  climb: 'climb on skins',
  boot: 'bootpack',
  descent: 'descent',
  glide: 'glide',
  lift: 'lift',
  slog: 'slog and walk',
  transit: 'bus / train',
  other: 'other',
};

const PART_OF_MODE: Readonly<Partial<Record<Mode, Part>>> = {
  skin: 'climb',
  boot: 'boot',
  ski: 'descent',
  piste: 'descent',
  lift: 'lift',
  walk: 'slog',
  transit: 'transit',
};

/** Words that older tours have. */
const PART_ALIAS: Readonly<Record<string, Part>> = { ski: 'descent', skin: 'climb', walk: 'slog' };

type PartedLeg = { readonly properties: Pick<TourLeg['properties'], 'mode' | 'part'> };

export function partOf({ properties: { mode, part } }: PartedLeg): Part {
  const own = part && (PART_ALIAS[part] ?? part);
  return PARTS.find((each) => each === own) ?? PART_OF_MODE[mode] ?? 'other';
}

/** A way on foot that leads down is drawn as a descent. */
export function partColor(leg: PartedLeg, { up = 0, down = 0 } = {}): string {
  const part = partOf(leg);
  const isDown = (part === 'boot' || part === 'slog') && down > up;
  return PART_COLOR[isDown ? 'descent' : part];
}

export interface PartKey {
  readonly part: Part;
  readonly label: string;
  readonly color: string;
}

export function partKey(legs: readonly PartedLeg[]): PartKey[] {
  const present = new Set(legs.map(partOf));
  return PARTS.filter((part) => present.has(part)).map((part) => ({
    part,
    label: PART_LABEL[part],
    color: PART_COLOR[part],
  }));
}
