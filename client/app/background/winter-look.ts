// The season of the ground: winter pictures on Satellite, and winter's colours on Topo.
import type { ShellContext } from '../shell-context.ts';

export function createWinterLook(
  { S, roots }: Pick<ShellContext, 'S' | 'roots'>,
  renderAttribution: () => void,
) {
  const { imagery } = S;
  let isOn = false;

  /** `isNew`: the range has just been built, or it has just become known where pictures exist. */
  function applyWinter(isNew = false): void {
    const { ts, merc } = S;
    imagery.setSeason(isOn ? 'winter' : 'summer');
    document.body.classList.toggle('winterbg', isOn);
    if (isNew) ts?.setWinterCoverage(imagery.winterCoverage());
    ts?.setWinterTint(isOn);
    merc?.setWinter(isOn, isNew);
    renderAttribution();
  }

  imagery.onWinter = () => applyWinter(true);
  void imagery.loadWinter(roots.TERRAIN);

  return {
    applyWinter,
    winterImageryOn: () => isOn,
    onWinter(on: boolean): void {
      isOn = on;
      applyWinter();
    },
  };
}
