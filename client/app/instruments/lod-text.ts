// What the level-of-detail readout says. Shares are percent of the screen's ground.
import { lodVerdict } from '../../merc/cut/lod.ts';
import type { MercReport } from '../../merc/scene/report.ts';

/**
 * Turns one report into lines of plain text, with one line at the end for each of the worst cells.
 */
export function lodText(report: MercReport, downloads: number): string {
  const { all, nearThird: near, merc, tierCounts } = report;
  // The verdict is drawn from the same report as the shares, so both describe the same moment.
  const { pass, reason } = lodVerdict(report);
  const finePx = report.farDetail ? 'far map (drawing-buffer 1.5 px)' : 'near (CSS 4 px)';
  const nodes = `${merc.drawnCount} drawn, ${merc.wantedCount} wanted, ${tierCounts.loading} loading`;
  const snow = all.fieldHave;
  // The shares of the ground texel are printed in the key order of meshHave. The heading
  // 5/10-15/30/60/120/coarser fits only as long as the report lists them from fine to coarse, so a
  // new step there needs a change here.
  return [
    `LOD  d ${report.d} m  ${finePx}  K ${report.K}/${report.mapK}  ${report.tilesInFrustum} nodes in view (${nodes})  ${downloads} downloads`,
    `verdict ${pass ? 'PASS' : 'FAIL'} - ${reason}`,
    `at target: all ${all.pctMeshAtTarget}%  near third ${near.pctMeshAtTarget}%, up to ${report.nearThirdMaxDistM} m`,
    `near: mesh short ${near.pctMeshShort}%  by node budget ${near.pctMeshBudgetLimited}%  field short ${near.pctFieldShort}%`,
    `ground texel 5/10-15/30/60/120/coarser ${Object.values(all.meshHave).join('/')}  field 30 m ${snow['30m']}%  120 m ${snow['120m']}%  none ${snow.none}%`,
    `nodes drawn by zoom ${JSON.stringify(merc.nodesDrawnByZoom)}`,
    `imagery: placeholder on ${all.pctNoPicture}% of the ground`,
    ...report.worst.map(
      ({ cell, minDistM, pctScreen, mesh, loading }) =>
        `${cell}  ${minDistM} m  ${pctScreen}%  ${mesh}${loading ? '  loading' : ''}`,
    ),
  ].join('\n');
}
