// What makes a way good: on skins, on foot with the skis on the pack, and down on skis.
import {
  AVY_FROM,
  CLIFF,
  DOWN_EASY,
  FLAT_BELOW,
  FLAT_FACTOR,
  GLIDE_FROM,
  IDEAL,
  KICK,
  KIND,
  LINE_EASY,
  LINE_MAX,
  LOSS_FACTOR,
  POWDER_FULL,
  POWDER_GAIN,
  PROFILE_SIZE,
  RISK,
  SIDE,
  SIDE_FROM,
  stepCost,
  TRAVERSE,
  TRAVERSE_FROM,
  UP_FACTOR,
  UP_PER_M,
  V_DOWN,
  V_FLAT,
  V_UP,
  WALK_MAX,
} from './core/costs.ts';

/** Where each parameter lies in the block that the search reads. */
const SLOTS = {
  vFlat: V_FLAT,
  vUp: V_UP,
  vDown: V_DOWN,
  ideal: IDEAL,
  kick: KICK,
  walkMax: WALK_MAX,
  lineEasy: LINE_EASY,
  lineMax: LINE_MAX,
  lossFactor: LOSS_FACTOR,
  downEasy: DOWN_EASY,
  avyFrom: AVY_FROM,
  cliff: CLIFF,
  side: SIDE,
  sideFrom: SIDE_FROM,
  risk: RISK,
  flatBelow: FLAT_BELOW,
  glideFrom: GLIDE_FROM,
  flatFactor: FLAT_FACTOR,
  upFactor: UP_FACTOR,
  upPerM: UP_PER_M,
  powderFull: POWDER_FULL,
  powderGain: POWDER_GAIN,
  traverse: TRAVERSE,
  traverseFrom: TRAVERSE_FROM,
} as const;

export type ProfileParameters = { readonly [K in keyof typeof SLOTS]?: number };

/** "time" costs seconds, "dist" metres weighted by how well they ski. */
export interface SearchProfile extends ProfileParameters {
  readonly name: string;
  readonly kind: 'time' | 'dist';
}

/** Speeds in metres a second, `vUp` and `vDown` of height; angles in degrees; snow in metres. */
const PROFILES: Readonly<Record<string, Omit<SearchProfile, 'name'>>> = {
  skin: {
    kind: 'time',
    vFlat: 4000 / 3600,
    vUp: 400 / 3600,
    ideal: 20,
    kick: 0.12,
    walkMax: 38,
    lossFactor: 1,
    downEasy: 8,
    avyFrom: 30,
    cliff: 45,
    side: 1,
    sideFrom: 5,
    risk: 1,
  },
  boot: {
    kind: 'time',
    vFlat: 3000 / 3600,
    vUp: 300 / 3600,
    vDown: 600 / 3600,
    lineEasy: 35,
    lineMax: 50,
    lossFactor: 0.3,
    downEasy: 30,
    avyFrom: 30,
    cliff: 55,
    risk: 1,
  },
  ski: {
    kind: 'dist',
    avyFrom: 35,
    cliff: 50,
    risk: 1,
    flatBelow: 3,
    glideFrom: 8,
    flatFactor: 4,
    upFactor: 4,
    upPerM: 40,
    powderFull: 0.3,
    powderGain: 0.4,
    traverse: 3,
    traverseFrom: 10,
  },
};

/** An unknown name has the parameters of "skin". */
export function profile(name: string, over: ProfileParameters = {}): SearchProfile {
  const known = Object.hasOwn(PROFILES, name) ? PROFILES[name] : PROFILES.skin;
  return { name, ...known!, ...over };
}

export function encodeProfile(p: SearchProfile): Float64Array {
  const block = new Float64Array(PROFILE_SIZE).fill(Number.NaN);
  block[KIND] = p.kind === 'time' ? 0 : 1;
  for (const [name, slot] of Object.entries(SLOTS)) {
    const value = p[name as keyof typeof SLOTS];
    if (typeof value === 'number') block[slot] = value;
  }
  return block;
}

/** `L` metres with `dh` metres of height, on ground of `s` degrees in `pw` metres of new snow. */
export function edgeCost(p: SearchProfile, L: number, dh: number, s = 0, pw = 0): number {
  return stepCost(encodeProfile(p), L, dh, s, pw);
}
