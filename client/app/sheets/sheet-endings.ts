// What ends when a sheet closes. Whoever owns a panel that is not here adds its own ending.
import { commitUrl, stateUrl } from '../../core/address/urlstate.ts';
import type { ShellContext } from '../shell-context.ts';
import type { LayersSheet } from './layers-sheet.ts';

export function installSheetEndings(
  ctx: ShellContext,
  layersSheet: Pick<LayersSheet, 'reset'>,
): void {
  const { $, S, neighbours, onSheetClosed } = ctx;

  // Endings run inside closeSheet, after the class open is gone and before the overlays hear of
  // it. A sheet that is already closed runs none.
  onSheetClosed('sheetStation', () => {
    S.selectedStation = null;
    neighbours.stations.clearStationHighlight();
  });
  onSheetClosed('sheetStations', () => {
    const address = stateUrl();
    address.searchParams.delete('stations_sheet');
    commitUrl(address);
  });
  onSheetClosed('sheetReport', () => neighbours.reportsCtl.close());
  onSheetClosed('sheetLayers', layersSheet.reset);
  onSheetClosed('sheetSpot', () => {
    neighbours.spot.clearSpot();
    // A sheet closed in mid-drag still carries the inline shift of the finger, which would
    // otherwise be there when it opens again.
    $('sheetSpot').style.transform = '';
  });
  // Opening sheetTour closes this sheet even with a tour on show, so the view can end that way
  // too.
  onSheetClosed('sheetMeasure', () => {
    neighbours.measure.end();
    if (neighbours.tourView.isOnShow) neighbours.tourView.endTourView();
  });
  onSheetClosed('sheetPlace', () => neighbours.mapOv.panelClosed());
  onSheetClosed('sheetTour', () => {
    neighbours.tourEd.close();
    if (neighbours.tourView.isEdited) neighbours.tourView.endTourView();
  });
}
