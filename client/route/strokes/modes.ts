// Chooses how the legs of a whole route are travelled, so that nobody changes skis for a few metres.
import type { Mode } from '../document/types.ts';
import { type ModeLeg, SKI_CLIMB_MAX_M } from '../stats/auto-legs.ts';

/** Metres of climb from which skins go on, and of a dip up to which they stay on. */
const GAIN_M = 30;
/** Metres that people walk without skins, or ski on with them. */
const LINK_LEN_M = 400;
/** Metres of a walk that is part of the ascent around it. */
const BRIDGE_M = 100;

const isAscent = (mode?: Mode) => mode === 'skin' || mode === 'boot';
const isDescent = (mode?: Mode) => mode === 'ski' || mode === 'piste';

const total = (legs: readonly ModeLeg[], what: 'up' | 'length') =>
  legs.reduce((sum, leg) => sum + (leg[what] || 0), 0);

/** Legs in travel order. Those that are not free keep their mode, and count for their neighbours. */
export function decideModes(
  legs: readonly ModeLeg[],
  { gain = GAIN_M, len = LINK_LEN_M, bridge = BRIDGE_M, stub = 80, skiUp = SKI_CLIMB_MAX_M } = {},
): Mode[] {
  const modes = legs.map(({ mode }) => mode);
  skinThroughDips(legs, modes, gain, len);
  settleAscents(legs, modes, gain, len, bridge);
  bootStubs(legs, modes, stub);
  skiConnectors(legs, modes, skiUp, len);
  return modes;
}

function skinThroughDips(legs: readonly ModeLeg[], modes: Mode[], gain: number, len: number): void {
  for (const [i, { free, mode, down, length }] of legs.entries()) {
    const isBetweenSkins = modes[i - 1] === 'skin' && modes[i + 1] === 'skin';
    if (free && mode === 'ski' && isBetweenSkins && down <= gain && length <= len) {
      modes[i] = 'skin';
    }
  }
}

/** A short ascent is walked; a longer one is skinned throughout, its short walks too. */
function settleAscents(
  legs: readonly ModeLeg[],
  modes: Mode[],
  gain: number,
  len: number,
  bridge: number,
): void {
  const isBridge = (i: number) =>
    modes[i] === 'walk' && legs[i]!.free && legs[i]!.length <= bridge && isAscent(modes[i + 1]);

  for (let i = 0; i < legs.length; i++) {
    if (!isAscent(modes[i])) continue;
    const start = i;
    while (isAscent(modes[i + 1]) || isBridge(i + 1)) i++;
    const ascent = legs.slice(start, i + 1);
    const isShort = total(ascent, 'up') < gain && total(ascent, 'length') <= len;
    const from = isShort ? 'skin' : 'walk';
    const changed = ascent.map((_, k) => start + k).filter((k) => modes[k] === from);
    if (changed.every((k) => legs[k]!.free)) {
      for (const k of changed) modes[k] = isShort ? 'walk' : 'skin';
    }
  }
}

/** Beside a bootpack the skis are on the back anyway. What lies between two of them may come in pieces. */
function bootStubs(legs: readonly ModeLeg[], modes: Mode[], stub: number): void {
  for (let i = 0; i < legs.length; i++) {
    const start = i;
    while (modes[i] === 'skin' && legs[i]!.free) i++;
    if (i === start || total(legs.slice(start, i), 'length') > stub) continue;
    const [before, after] = [modes[start - 1], modes[i]];
    const isStub =
      after === 'boot' ? before !== 'skin' : before === 'boot' && after && after !== 'skin';
    if (isStub) modes.fill('boot', start, i);
  }
}

/** Momentum carries over a level stretch between two descents. */
function skiConnectors(legs: readonly ModeLeg[], modes: Mode[], skiUp: number, len: number): void {
  for (let i = 1; i < legs.length; i++) {
    if (!isDescent(modes[i - 1])) continue;
    const start = i;
    while (modes[i] === 'skin' || modes[i] === 'walk') i++;
    const link = legs.slice(start, i);
    if (!isDescent(modes[i]) || !link.every(({ free }) => free)) continue;
    if (total(link, 'up') <= skiUp && total(link, 'length') <= len) modes.fill('ski', start, i);
  }
}
