// Keeps the look point in view beside or above an open card, by shifting the picture.
import { isOpen, type StationsHost } from './stations-host.ts';

/** Lengths in CSS pixels. */
export interface Surroundings {
  readonly W: number;
  readonly H: number;
  /** A square for a field report is being picked. */
  readonly isReporting: boolean;
  /** Where the panel stands; a sheet rises from the bottom. */
  readonly panel: 'left' | 'right' | 'sheet';
  readonly isOpen: boolean;
  readonly panelW: number;
  readonly panelH: number;
  /** The lower edge of the controls on top. */
  readonly topB: number;
}

/** Of the window: taller controls and sheets are taken as that tall. */
const MOST_TOP = 0.45;
const MOST_SHEET = 0.8;
const LEAST_STRIP = 40;

/** How far the picture shifts, and in a sheet's case the middle of the strip above it. */
export function framing(around: Surroundings): { dx: number; dy: number; midY: number | null } {
  const { W, H, isReporting, panel, panelW, panelH, topB } = around;
  if (panel !== 'sheet') {
    const dx = around.isOpen ? Math.round(Math.min(panelW, W) / 2) : 0;
    return { dx: panel === 'left' && dx ? -dx : dx, dy: 0, midY: null };
  }
  const top = isReporting ? 0 : Math.min(topB, MOST_TOP * H);
  const sheetTop = H - Math.min(panelH, MOST_SHEET * H);
  const midY = (top + Math.max(sheetTop, top + LEAST_STRIP)) / 2;
  const dy = isReporting || around.isOpen ? Math.round(H / 2 - midY) : 0;
  return { dx: 0, dy: Math.max(0, dy), midY };
}

const SIDEWAYS_PHONE = '(orientation:landscape) and (max-height:500px) and (pointer:coarse)';

export function createCardFraming(host: StationsHost): () => void {
  const { $ } = host;
  const sideways = matchMedia(SIDEWAYS_PHONE);

  function frameAboveCard(): void {
    const isReporting = document.body.classList.contains('reporting');
    const sheet = $(isReporting ? 'sheetReport' : 'sheetStation');
    const isAtLeft = !host.mqPhone.matches && sheet.classList.contains('lpanel');
    const { innerWidth: W, innerHeight: H } = window;
    const { dx, dy, midY } = framing({
      W,
      H,
      isReporting,
      panel: isReporting ? 'sheet' : isAtLeft ? 'left' : sideways.matches ? 'right' : 'sheet',
      isOpen: isOpen(sheet),
      panelW: sheet.offsetWidth,
      panelH: sheet.offsetHeight,
      topB: $('top').getBoundingClientRect().bottom,
    });
    if (midY !== null) $('rpReticle').style.top = `${Math.round(midY)}px`;
    if (dx || dy) host.map.setViewOffset(W, H, dx, dy);
    else host.map.clearViewOffset();
    host.map.poke();
  }

  const sizes = new ResizeObserver(frameAboveCard);
  sizes.observe($('sheetStation'));
  sizes.observe($('sheetReport'));
  return frameAboveCard;
}
