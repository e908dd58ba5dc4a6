// The buttons of layers, wherever they stand: the desktop's bar, its layers menu, the phone's sheet, and the legend
// while a tour is drawn.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { isChange, SNOW_LAYERS, type SnowLayer, type TerrainCover } from '../../core/map-layers.ts';
import { clickPick, coverNames, layerOptions, SNOW, TERRAIN } from '../../look/layer-tables.ts';
import { layerSwatch } from '../../shading/ramps.ts';
import type { ShellContext } from '../shell-context.ts';
import { writeLayerAddress } from './layer-address.ts';
import { OV_DISABLED_TERRAINS } from './layer-choice.ts';
import { paintOpacitySlider, wireOpacitySlider } from './opacity-slider.ts';

/**
 * setSince cuts off at five as well: a button for a sixth day would choose five and never light up
 * itself.
 */
const DAYS = [1, 2, 3, 4, 5];
/**
 * All three show the one S.terrainOpacity, so paintOpacity writes to each of them whichever was
 * dragged.
 */
const SLIDERS = ['layerOpacity', 'flyOpacity', 'lpOpacity'] as const;

/**
 * Asked for anew for each place, because an element of the page can have only one parent.
 */
function optionsOf(group: 'snow' | 'terrain'): HTMLElement[] {
  const isSnow = group === 'snow';
  const buttons = layerOptions(isSnow ? SNOW : TERRAIN, isSnow ? 'layer' : 'terrain');
  for (const button of buttons) {
    const swatch = layerSwatch(group, button.dataset.layer ?? button.dataset.terrain ?? '');
    // An option without a swatch stays a plain button.
    if (!swatch) continue;
    button.classList.add('swatched');
    button.style.setProperty('--swatch', swatch);
  }
  return buttons;
}

/** One set of days to look back, painted by `paintDays` wherever it stands. */
function dayRow(): HTMLElement[] {
  return DAYS.map((days) => {
    const button = h('button', 'chip', number(days));
    // press and paintDays both read the number from here, not from the text, which is written in
    // the reader's language.
    button.dataset.days = String(days);
    button.ariaLabel = t(days === 1 ? '{n} day' : '{n} days', { n: number(days) });
    return button;
  });
}

/**
 * Builds the buttons and starts listening at once, but leaves showing the state to the returned
 * paint functions. These read S and the map afresh, so they can be called at any time and in any
 * number.
 */
export function createLayerButtons(ctx: ShellContext) {
  const { $, S } = ctx;
  // Buttons are sought and clicks are heard inside these elements alone. A set that is put
  // elsewhere is neither painted nor pressed.
  const hosts = ['bar', 'layerMenu', 'sheetLayers', 'legend'] as const;
  const picker = $('layerSince');
  // These two rows are kept by name since paintDays hides them one by one; the picker's own row is
  // hidden with the picker.
  const flyoutDays = h('div', 'days chips', ...dayRow());
  const phoneDays = h('div', 'days chips', ...dayRow());
  const phoneLine = h('p', 'hint');

  // Searches the page at each call, so that it also finds buttons that have been put in since.
  const all = (selector: string) =>
    hosts.flatMap((id) => [...$(id).querySelectorAll<HTMLButtonElement>(selector)]);
  const buttons = () => all('button[data-layer], button[data-terrain]');

  function build(): void {
    $('layerSeg').replaceChildren(...optionsOf('snow'));
    $('terrainSeg').replaceChildren(...optionsOf('terrain'));
    for (const [flyout, sheet, group] of [
      ['layerSnow', 'lpSnow', 'snow'],
      ['layerTerrain', 'lpTerrain', 'terrain'],
    ] as const) {
      // The flyout keeps what it already holds below the tiles, whereas the sheet's part is filled
      // afresh.
      $(flyout).prepend(h('div', 'tiles', ...optionsOf(group)));
      $(sheet).replaceChildren(...optionsOf(group));
    }
    const forTours = coverNames(({ isForTours }) => isForTours);
    const inLegend = h('div', 'lg-layers lg-choices', ...layerOptions(forTours, 'terrain'));
    inLegend.role = 'group';
    inLegend.ariaLabel = t('Terrain layer');
    for (const button of inLegend.children) button.classList.add('chip');
    $('legend').append(inLegend);

    $('layerSnow').append(flyoutDays);
    const [from, unit] = [t('Zuvere from the last'), t('days')];
    picker.replaceChildren(h('span', '', from), ...dayRow(), h('span', '', unit));
    $('lpSnow').after(phoneDays, phoneLine);
  }

  /** The download pill makes room. */
  function showOverBar(id: 'layerSince' | 'layerOp', isShown: boolean): void {
    // paintDays closes the picker at each paint without a change layer, so without this check the
    // label room would be worked out again each time.
    if ($(id).hidden === !isShown) return;
    $(id).hidden = !isShown;
    ctx.syncLabelRoom();
  }
  /** The layer whose button opened the window of days, which has the focus back also when another layer closes it. */
  let opener: SnowLayer = 'off';
  function setPicker(isOpen: boolean): void {
    // Kept from the opening, since S.layer may already be another layer when paintDays closes the
    // picker.
    if (isOpen) opener = S.layer;
    else if (picker.contains(document.activeElement)) {
      // The focus has to move before the picker is hidden, or it would be lost with the chip that
      // had it.
      $('layerSeg').querySelector<HTMLElement>(`[data-layer="${opener}"]`)?.focus();
    }
    showOverBar('layerSince', isOpen);
    $('bar').classList.toggle('choosing', isOpen);
  }

  function pressSnow(id: string, isInBar: boolean): void {
    // Pressed once more, a change in the bar opens its window of days.
    if (isInBar && id === S.layer && isChange(S.layer)) setPicker(picker.hidden === true);
    else ctx.setDataLayer('snow', clickPick(S.layer, id) as SnowLayer, 'off');
  }

  // A button carries days, a snow layer or a cover, tried in that order. Days change the window
  // and close the picker, while the other two go through setDataLayer, which lets go of the other
  // kind of layer.
  function press(button: HTMLButtonElement): void {
    const { layer, terrain, days } = button.dataset;
    if (days) {
      ctx.setSince(Number(days));
      setPicker(false);
    } else if (layer) pressSnow(layer, $('bar').contains(button));
    // While a snow layer is on, the cover's Off is lit already.
    else if (terrain && !(terrain === 'off' && S.layer !== 'off')) {
      // Passing "off" for the snow here is why the cover's Off has to be ignored above: pressing
      // it would take away the snow layer.
      ctx.setDataLayer('terrain', 'off', clickPick(S.terrain, terrain) as TerrainCover);
    }
  }

  function listen(): void {
    for (const id of hosts) {
      // One listener for each host serves whatever buttons it holds, and closest() finds the
      // button when the click lands on something inside it.
      $(id).addEventListener('click', ({ target }) => {
        const button = (target as Element).closest<HTMLButtonElement>(
          'button[data-layer], button[data-terrain], button[data-days]',
        );
        if (button) press(button);
      });
    }
    document.addEventListener(
      'pointerdown',
      ({ target }) => {
        // A press on the bar's layer buttons must not close the picker here: the click that
        // follows would find it closed and open it again instead of closing it.
        if (!$('layerSeg').parentElement?.contains(target as Node)) setPicker(false);
      },
      { capture: true },
    );
    document.addEventListener(
      'keydown',
      (event) => {
        // With the picker closed, Escape goes on to whatever else listens for it.
        if (event.key !== 'Escape' || picker.hidden) return;
        event.stopPropagation(); // it would close a sheet too
        setPicker(false);
      },
      { capture: true },
    );
    for (const id of SLIDERS) {
      wireOpacitySlider($(id), {
        set: (percent) => ctx.setLayerOpacity(percent),
        settled: () => writeLayerAddress(ctx),
      });
    }
  }

  function paintDays(): void {
    for (const button of all('button[data-days]')) {
      // With S.since at 3, the chip "3" lights up in all three rows at once, whichever of them was
      // pressed.
      const isOn = Number(button.dataset.days) === S.since;
      button.classList.toggle('on', isOn);
      button.ariaPressed = String(isOn);
    }
    const snow = S.layer === 'off' ? null : SNOW_LAYERS[S.layer];
    const hasDays = snow?.isChange === true;
    for (const days of [flyoutDays, phoneDays]) days.hidden = !hasDays;
    phoneLine.textContent = t(snow?.about ?? 'Pick Zuvere or Depth to show snow.');
    // This also closes the picker when the layer was changed from somewhere else, such as by a
    // cover or by the overview.
    if (!hasDays) setPicker(false);
  }

  function paintOpacity(): void {
    for (const id of SLIDERS) {
      $(id).disabled = S.terrain === 'off';
      paintOpacitySlider($(id), S.terrainOpacity, S.terrain);
    }
    // The bar gives the slider's room back while there is no cover; the flyout and the sheet keep
    // theirs and mark it idle.
    showOverBar('layerOp', S.terrain !== 'off');
    for (const id of ['flyOp', 'lpOp'] as const) {
      $(id).classList.toggle('idle', S.terrain === 'off');
    }
  }

  function paintLayerSummaries(): void {
    const rows = [...$('overlayRows').querySelectorAll('.ov-row')];
    // Counted from what the rows say of themselves, so they have to be painted before this runs.
    const on = rows.filter((row) => row.ariaChecked === 'true').length;
    ctx.neighbours.layerSelector.sync({
      snow: S.layer,
      terrain: S.terrain,
      background: ctx.env.season.shown,
      goodies: on,
    });
    // Two of seven rows switched on read as "2/7".
    $('goodiesN').replaceChildren(h('span', 'goodies-n', number(on)), `/${number(rows.length)}`);
  }

  function paintButtons(): void {
    const isOverview = ctx.map.ovShowing();
    for (const button of buttons()) {
      const { layer, terrain } = button.dataset;
      // The snow group's Off means that nothing at all is drawn, so it stays dark while a cover is
      // on. The cover's Off looks at S.terrain alone and is lit under a snow layer. Any other
      // button is compared with the value of its own group.
      const isOn =
        layer === 'off'
          ? S.layer === 'off' && S.terrain === 'off'
          : (layer ?? terrain) === (layer === undefined ? S.terrain : S.layer);
      button.classList.toggle('on', isOn);
      button.ariaPressed = String(isOn);
      // Snow buttons have no terrain and so are never switched off here.
      const isOff = isOverview && OV_DISABLED_TERRAINS.includes(terrain as TerrainCover);
      button.disabled = isOff;
      button.ariaDisabled = String(isOff);
      button.title = isOff ? t('Zoom in to see this layer') : '';
      button.classList.toggle('ov-disabled', isOff);
    }
    paintOpacity();
    paintLayerSummaries();
    paintDays();
  }

  build();
  listen();
  return { buttons, paintButtons, paintDays, paintOpacity, paintLayerSummaries };
}
