// Shows another range: at its home view, or at the same place on Earth when the camera has drifted there.
import { REGIONS } from '../../geo/regions.ts';
import { OV_SHOW_D } from '../../geo/view-ramps.ts';
import type { Coverage } from '../position/coverage.ts';
import type { RangeCommands, ShellContext } from '../shell-context.ts';

/** Metres outside the other range's forecast at which a camera still came for it. */
const REGION_SWITCH_M = 250_000;
const REST_MS = 400;
const LOOK_AGAIN_MS = 250;

export function createRangeSwitch(ctx: ShellContext): Pick<RangeCommands, 'switchRegion'> {
  const { S, env, map, neighbours } = ctx;
  return {
    async switchRegion(id, { keepView = false, from } = {}) {
      if (id === S.region?.id) return;
      ctx.closeSheet('sheetReport'); // a report is about one square of one range
      env.showRow(S.dateIdx); // what is still being read for the old range is dropped
      S.selectedStation = null;
      ctx.closeSheet('sheetStation');

      const view = map.captureView(keepView);
      map.buildRegion(id);
      map.homeCamera(REGIONS[id]);
      map.restoreView(view);
      if (from) map.view.setCamera(from);
      // Only for an overview that is on its way does the plan leave out the range's cells.
      if (map.viewDistance() >= OV_SHOW_D) void env.ovLoad();

      void neighbours.places.useRegionPlaces(id);
      neighbours.search.setRegion(id);
      if (neighbours.search.isOpen) void neighbours.places.loadSearchIndex({ region: id });
      ctx.reloadStations(S.dateIdx);
      await map.updateLOD();
      if (S.region?.id === id) ctx.schedulePrefetch();
    },
  };
}

/** On a globe the camera gets from one range to the other: the range follows once it rests there. */
export function switchAtRest(ctx: ShellContext, coverage: Coverage): void {
  const { S, map, runtime } = ctx;
  let regionRestT: (() => void) | undefined;

  function lookIn(waitMs: number): void {
    regionRestT?.();
    regionRestT = runtime.after(waitMs, look);
  }

  function look(): void {
    // Start-up reads its own range first.
    if (S.firstPass || map.camMoving() || map.isPanning()) {
      lookIn(LOOK_AGAIN_MS);
      return;
    }
    if (!S.frame) return;
    const { x, z } = map.target();
    const cov = coverage(...S.frame.toGeo(x, z));
    if (!cov || cov.region === S.region?.id || cov.outsideM >= REGION_SWITCH_M) return;
    void ctx.switchRegion(cov.region, { keepView: true });
  }

  map.onCameraChange(() => {
    if (S.globe) lookIn(REST_MS);
  });
}
