// How much the glass of each panel bends the map at its rim, and whether the bend fringes colours.
import { WINDOWS } from '../core/windows.ts';

export interface GlassKind {
  /** 0, 0.5 or 1. */
  readonly refract: number;
  readonly disperse: boolean;
}

/** Lenses that lie on a panel's own glass. */
export const INNER_GLASS =
  '#bar .seg, #barBg .img-seg, #daterow .nav, #datePill, #goodiesBtn, #goodiesPop .gp-cell, #legend > .lg-plate';

const CONTROLS =
  '#fresh, #accChip, #menuBtn, #searchBtn, #scale, #copyModal, #toast, #pill, #mapctl, #ctlNorth .cdrop, #ctlLayers, #layerMenu, #bar > .lg-under, #goodiesPop > .lg-under, #legend > .lg-under';
const CARDS = '#readout, #bubble';

/** Every panel that bends the map in some layout. */
export const CATALOGUE = [INNER_GLASS, CONTROLS, CARDS, '#mapctl button', '.sheet'].join();

const PLAIN: GlassKind = { refract: 0, disperse: false };
const READING: GlassKind = { refract: 0.5, disperse: false };
const LENS: GlassKind = { refract: 0.5, disperse: true };
const CLEAR: GlassKind = { refract: 1, disperse: true };

interface Matching {
  matches(selector: string): boolean;
}

/** Whether it lies under text, which the tones of the map behind it must leave readable. */
export const isToned = (el: Matching, isPhone: boolean): boolean =>
  !isPhone && el.matches('#legend > .lg-under');

export function glassKind(el: Matching, isPhone = matchMedia(WINDOWS.phone).matches): GlassKind {
  if (el.matches(isPhone ? '.sheet' : '.sheet:not(.g-plain)')) return READING;
  if (el.matches('#readout') || isToned(el, isPhone)) return READING;
  if (el.matches(`#bubble, ${INNER_GLASS}`)) return LENS;
  if (el.matches(CONTROLS) || (isPhone && el.matches('#mapctl button'))) return CLEAR;
  return PLAIN;
}
