// Keeps the names on the map clear of the page's bars and panels.
import { onceAFrame } from '../../core/once-a-frame.ts';
import { WINDOWS } from '../../core/windows.ts';
import type { ScreenBox } from '../../map/ports/glass.ts';
import { isPageCovered } from '../progress/splash.ts';
import type { ShellContext } from '../shell-context.ts';
import { dockPx } from './dock.ts';
import type { Scale } from './scale.ts';

/** They float over the map in every layout. */
const CONTROLS = [
  'menuBtn',
  'searchBtn',
  'ctlNorth',
  'mapctl',
  'ctlLayers',
  'scale',
  'topleft',
  'legend',
  'bar',
] as const;

/** They lie over the map while they are open. */
const CARDS = ['search', 'suggestPanel', 'readout', 'ovCard', 'goodiesPop'] as const;

/** Made where they are wanted: a track's profile, and the editor's brushes. */
const ADDED = '.pstrip-on:not(.dock-b) > #profileStrip, #teMapTools';

/** Those of sun and moon that stand still at an edge. */
const SKY_MARKS = ':is(.sm-l, .sm-r):not([hidden]) > *';

/** What stands above the bar's layer tabs. */
const LAYER_POPS = ['layerSince', 'layerOp'] as const;

/** What is told above the bar, and above the download pill where that shows. */
const OVER_PILL = ['toast', 'copyModal'] as const;
const TOLD = ['pill', ...OVER_PILL] as const;

/** The scale and the gap below it. */
const SCALE_PX = 40;
const GAP_PX = 8;

export function createLabelRoom(ctx: ShellContext, scale: Pick<Scale, 'isShown'>) {
  const { $, mqPhone } = ctx;
  const sideways = matchMedia(WINDOWS.sideways);
  const { body } = document;

  /** The widest since it came, or names would come and go with each figure that it tells. */
  let pillPx = 0;

  function boxesOf(
    ids: readonly ((typeof CONTROLS | typeof CARDS)[number] | 'pill')[],
  ): ScreenBox[] {
    return ids
      .map((id) => $(id).getBoundingClientRect())
      .filter(({ height }) => height > 0)
      .map(({ left, top, right, bottom }) => [left, top, right, bottom]);
  }

  const skyMarks = () =>
    [...document.querySelectorAll(SKY_MARKS)].map((part): ScreenBox => {
      const { left, top, right, bottom } = part.getBoundingClientRect();
      return [left, top, right, bottom];
    });
  const controls = () => boxesOf(CONTROLS.filter((id) => id !== 'scale' || scale.isShown));
  const cards = () =>
    boxesOf(CARDS.filter((id) => $(id).checkVisibility({ visibilityProperty: true })));

  function pillRoom(): ScreenBox[] {
    if (!$('pill').matches('.on')) {
      pillPx = 0;
      return [];
    }
    return boxesOf(['pill']).map(([left, top, right, bottom]) => {
      pillPx = Math.max(pillPx, right - left);
      const middle = (left + right) / 2;
      return [middle - pillPx / 2, top, middle + pillPx / 2, bottom];
    });
  }

  /** The column of layers with its open flyout, for which its rows make way. */
  function layerColumn(): ScreenBox[] {
    const parts = $('layerMenu').querySelectorAll('.layer-heading, .layer-flyout:not([hidden])');
    const boxes = [...parts].map((part) => part.getBoundingClientRect());
    const shown = boxes.filter(({ height }) => height > 0);
    if (!shown.length) return [];
    const tops = shown.map(({ top }) => top);
    const rights = shown.map(({ right }) => right);
    const bottoms = shown.map(({ bottom }) => bottom);
    return [[shown[0].left, Math.min(...tops), Math.max(...rights), Math.max(...bottoms)]];
  }

  function panels(): ScreenBox[] {
    const taken = body.matches('.lpanel-open') ? [] : layerColumn();
    for (const panel of document.querySelectorAll<HTMLElement>(`.sheet.open, ${ADDED}`)) {
      if (!panel.checkVisibility({ visibilityProperty: true })) continue;
      // Where it will rest, not where its slide is now.
      const { offsetLeft: left, offsetTop: top, offsetWidth, offsetHeight } = panel;
      taken.push([left, top, left + offsetWidth, top + offsetHeight]);
    }
    if (body.matches('.dock-b')) {
      taken.push([0, innerHeight - dockPx('--tqB'), innerWidth, innerHeight]);
    }
    return taken;
  }

  function topPx(): number {
    const { snow, terrain } = body.dataset;
    const isLegendAway = snow === 'off' && terrain === 'off';
    const shown = isLegendAway
      ? (['topleft', 'menuBtn', 'searchBtn', 'ribbon'] as const)
      : (['top'] as const);
    const bottoms = shown.map((id) => $(id).getBoundingClientRect()).filter((box) => box.height);
    return Math.max(0, ...bottoms.map(({ bottom }) => bottom));
  }

  /** And what is told above it. On a phone held upright, the styles place them. */
  function liftPill(): void {
    const bar = $('bar').getBoundingClientRect();
    const overBar = LAYER_POPS.map((id) => {
      const { top, height } = $(id).getBoundingClientRect();
      return height ? bar.top - top + GAP_PX : 0;
    });
    const px = Math.max(scale.isShown ? SCALE_PX : 0, ...overBar);
    const isLifted = px > 0 && (!mqPhone.matches || sideways.matches);
    // On the body, these lengths would have the whole page styled anew.
    for (const id of TOLD) {
      $(id).style.setProperty('--lift', `${isLifted ? Math.round(px) : 0}px`);
    }
  }

  const syncLabelRoom = onceAFrame(ctx.runtime, () => {
    if (isPageCovered()) return;
    const { labels } = ctx.env;
    if (ctx.env.reportingMap()) {
      labels.insetTop = 0;
      labels.insetBottom = innerHeight / 2;
    } else {
      labels.insetTop = topPx();
      // A phone's tour puts the bar away.
      const { top, height } = $('bar').getBoundingClientRect();
      labels.insetBottom = height > 0 ? innerHeight - top : 0;
      liftPill();
    }
    // Behind a phone's other sheets the names fade as a whole.
    const areNamesAway = mqPhone.matches && body.matches('.sheet-open');
    const taken = areNamesAway ? [] : panels();
    labels.avoid = [...taken, ...controls(), ...cards(), ...skyMarks(), ...pillRoom()];
    ctx.map.pokeLabels();
  });

  // The map's buttons come and go with what they do, and panels grow with what they have to tell.
  const sizes = new ResizeObserver(syncLabelRoom);
  for (const id of ['mapctl', 'sheetSpot', 'sheetMeasure', ...CARDS] as const) sizes.observe($(id));
  const places = new MutationObserver(syncLabelRoom);
  for (const id of CARDS) places.observe($(id), { attributeFilter: ['class', 'style', 'hidden'] });
  places.observe($('layerMenu'), { attributeFilter: ['data-expanded', 'style'] });
  places.observe(body, { attributeFilter: ['class'] });
  for (const mark of document.querySelectorAll('.skymark')) {
    places.observe(mark, { attributeFilter: ['class', 'hidden'] });
  }
  new ResizeObserver(() => {
    const { offsetHeight } = $('pill');
    for (const id of OVER_PILL) {
      if (offsetHeight > 0) $(id).style.setProperty('--pillH', `${offsetHeight}px`);
    }
    if (pillPx > 0 && $('pill').offsetWidth > pillPx) syncLabelRoom();
  }).observe($('pill'));

  return { syncLabelRoom };
}
