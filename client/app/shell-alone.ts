// The shell's commands while none of its files has made them: nothing is shown, read or opened.
import type { ShellCommands } from './shell-context.ts';

export const shellAlone = (): ShellCommands => ({
  setDate: async () => {},
  stepDay: () => {},
  renderDatePill: () => {},
  nameDatePill: () => {},
  schedulePrefetch: () => {},
  reloadStations: () => {},
  loadStations: async () => null,
  updateFreshness: () => {},

  setDataLayer: () => {},
  setSince: () => {},
  setLayerOpacity: () => {},
  setLayerParams: () => {},
  paintLayerSummaries: () => {},
  setDepthScaleNow: () => {},

  switchRegion: async () => {},
  ovDay: async () => false,
  ovBase: () => {},
  syncOverviewTerrain: () => {},

  openSheet: () => {},
  closeSheet: () => {},
  closeSheets: () => {},
  syncScrim: () => {},
  syncMenuBtn: () => {},
  onSheetOpening: () => {},
  onSheetClosed: () => {},

  pillUpdate: () => {},
  syncChromeState: () => {},
  updateLabelInsets: () => {},
  syncLabelAvoid: () => {},
});
