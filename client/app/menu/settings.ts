// The menu's switches and the snow threshold.
import { sense, t } from '../../core/language/i18n.ts';
import { cm, onChange } from '../../core/language/units.ts';
import { missingPart } from '../../core/missing-part.ts';
import type { MapHandle } from '../../map/map-handle.ts';
import type { ShellContext } from '../shell-context.ts';

const FLOOR_KEY = 'snowThreshold';
const FLOOR_CM = 5;
const MOST_FLOOR_CM = 10;

/** 0 is a choice; nothing stored is none. */
export function storedFloor(text: string | null): number {
  // Number('') is 0, which would pass for a choice, so blank text is made NaN first. Then "0"
  // gives 0 and "7" gives 7, while "12", "2.5" and null fall back to 5.
  const value = text?.trim() ? Number(text) : Number.NaN;
  return Number.isInteger(value) && value >= 0 && value <= MOST_FLOOR_CM ? value : FLOOR_CM;
}

type FpsMeter = NonNullable<MapHandle['fpsMeter']> & { dispose(): void };

export interface SettingsParts {
  setLowPerf(on: boolean): void;
  /** Once it is known whether there is a corrected forecast. */
  toggleIngest(): void;
  /** Its code is loaded with the first use. `extra` is one more line of it. */
  loadFpsMeter(): Promise<(extra: () => string) => FpsMeter>;
}

export function createSettings(ctx: ShellContext, parts: SettingsParts) {
  const { $, S, runtime } = ctx;

  // The switch's aria-checked is itself the state; no second flag has to be kept in step.
  const isOn = (id: 'fpsShow' | 'shotModeShow') => $(id).ariaChecked === 'true';

  function paintFloor(): void {
    $('thrSlider').value = String(S.snowFloor);
    $('thrVal').textContent = S.snowFloor === 0 ? sense('Off (a switch)') : cm(S.snowFloor);
  }

  // State, slider and storage take the value even before there is any snow data; the map is told
  // just when `S.ts` is there.
  function setFloor(floorCm: number): void {
    S.snowFloor = floorCm;
    paintFloor();
    runtime.local.write(FLOOR_KEY, String(floorCm));
    if (!S.ts) return;
    ctx.map.setSnowFloor(floorCm);
    ctx.map.invalidate();
  }

  let meter: FpsMeter | null = null;

  // The switch and the tab's store change before the code is loaded, so a second click during the
  // wait sees the new state. Off, then on again can leave two loads running: the first to finish
  // makes the meter, and the other finds it and stops.
  async function setFpsMeter(on: boolean): Promise<void> {
    $('fpsShow').ariaChecked = String(on);
    runtime.tab.write('brelkan.fps', on ? '1' : '0');
    if (!on) {
      meter?.dispose();
      meter = null;
      ctx.map.fpsMeter = null;
      return;
    }
    if (meter) return;
    let make: Awaited<ReturnType<SettingsParts['loadFpsMeter']>>;
    try {
      make = await parts.loadFpsMeter();
    } catch (error) {
      console.warn('frame meter', error);
      ctx.env.toast(missingPart(S));
      // Turning it off again also stores '0', so a reload of the tab does not try once more by
      // itself.
      return setFpsMeter(false);
    }
    // The switch may have been turned while the code was on its way.
    if (!isOn('fpsShow') || meter) return;
    // The line is a function, so its counts are read afresh whenever the meter asks. Both are 0
    // while there is no data.
    meter = make(() => `${S.ts?.tiles.size ?? 0} cells, ${S.merc?.nodes.size ?? 0} nodes drawn`);
    ctx.map.fpsMeter = meter;
    ctx.map.poke();
  }

  // Stores nothing: the click handler writes the choice, and the start just applies what was read.
  function setShotMode(on: boolean): void {
    $('shotModeShow').ariaChecked = String(on);
    ctx.map.shotMode.setEnabled(on);
  }

  $('thrSlider').addEventListener('input', () => setFloor(Number($('thrSlider').value)));
  $('thrWhy').addEventListener('click', () => {
    // The state to come, not the present one: a text that is visible now gets hidden, and
    // aria-expanded becomes false.
    const isHidden = !$('thrWhyText').hidden;
    $('thrWhyText').hidden = isHidden;
    $('thrWhy').ariaExpanded = String(!isHidden);
  });
  $('fpsShow').addEventListener('click', () => void setFpsMeter(!isOn('fpsShow')));
  $('lowPerfShow').addEventListener('click', () => parts.setLowPerf(!ctx.env.lowPerf()));
  $('shotModeShow').addEventListener('click', () => {
    const on = !isOn('shotModeShow');
    runtime.local.write('brelkan.shotmode', on ? '1' : '0');
    setShotMode(on);
  });
  $('ingestShow').addEventListener('click', parts.toggleIngest);

  S.snowFloor = storedFloor(runtime.local.read(FLOOR_KEY));
  paintFloor();
  // The threshold is written out in the reader's unit, so a change of units has to paint it again.
  onChange(paintFloor);
  setShotMode(runtime.local.read('brelkan.shotmode') === '1');
  // The meter's choice is kept per tab, unlike the threshold and the shot mode.
  if (runtime.tab.read('brelkan.fps') === '1') void setFpsMeter(true);

  return {
    toggleSnow(): void {
      const isSnowing = ctx.map.toggleSnowAnimation();
      runtime.local.write('brelkan.snow', isSnowing ? '1' : '0');
      ctx.env.toast(`${t(isSnowing ? 'Snow animation on' : 'Snow animation off')} (Shift+N)`);
      ctx.map.poke();
    },
  };
}
