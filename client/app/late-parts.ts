// What the first picture does without: all that answers the reader's pointer and keys, stations, and the numbers
// on contour lines. Nobody reaches or sees them behind the loading screen, so their code comes after that picture.

import { fetchJSON } from '../core/net/fetches.ts';
import { isOpen } from '../core/panel-focus.ts';
import { readServices } from '../core/services.ts';
import { windowSize } from '../core/window-size.ts';
import { createPassFiles } from '../extras/passes/pass-files.ts';
import type { SkiPasses } from '../extras/passes/ski-passes.ts';
import type { SkiStatus } from '../extras/status/live-status.ts';
import { createSkiStatus } from '../extras/status/ski-status.ts';
import type { TopoLabels } from '../map/ports/name-layers.ts';
import type { Outbox } from '../neighbours/reports.ts';
import { createTopoLabels } from '../places/contours/topo-labels.ts';
import { createPointing, type PointingParts } from '../spot/pointing.ts';
import type { SpotWeather } from '../spot/spot-weather.ts';
import { createStations } from '../stations/stations.ts';
import type { LateAnswers } from './boot/early-presses.ts';
import { keepSite } from './boot/keep-site.ts';
import { hotkeyApi, type KeyToggles } from './chrome/hotkey-api.ts';
import { installHotkeys } from './keys/install.ts';
import { createLinesOnGround } from './lines/lines-on-ground.ts';
import { createMeasuring } from './lines/measuring.ts';
import { createTrackFile, type TrackFileParts } from './lines/track-file.ts';
import type { LateNeighbours } from './neighbours.ts';
import { createReportsDoor, type ReportsDoor } from './reports/reports-door.ts';
import type { ReportsHostParts } from './reports/reports-host.ts';
import type { ShellContext } from './shell-context.ts';

export interface LateParts extends LateAnswers {
  readonly weather: SpotWeather;
  /**
   * Taken from the factory itself, so this type follows whatever `createPointing` returns.
   */
  readonly lines: ReturnType<typeof createPointing>['lines'];
  readonly skiPasses: SkiPasses;
  readonly skiStatus: SkiStatus;
  readonly outbox: Outbox;
  readonly keepReports: ReportsDoor['keepReports'];
}

/** Each takes up what has changed while it was not there. */
export function createLateParts(
  ctx: ShellContext,
  parts: PointingParts & KeyToggles & TrackFileParts & ReportsHostParts,
): LateParts {
  const { $, neighbours } = ctx;
  const stations = createStations(ctx);
  // `createPointing` comes early because its `lines` are handed to the track file, the measuring
  // and the lines on the ground. `hearPress` and `weather` go back to the caller, `lines` too, and
  // what remains in `pointing` goes to the neighbours.
  const { lines, weather, ranking, hearPress, ...pointing } = createPointing(ctx, parts);
  const { frameTrack } = createTrackFile(ctx, lines, parts);
  const { measure, frameMeasure } = createMeasuring(ctx, lines);
  const { reportsCtl, ...reports } = createReportsDoor(ctx, parts);
  const topo = createNumbers(ctx);
  // The type makes the compiler ask for each late neighbour but `tourView`, which is not made
  // here.
  const made: Omit<LateNeighbours, 'tourView'> = {
    ...pointing,
    ranking,
    stations,
    measure,
    reportsCtl,
    topo,
    linesOnGround: createLinesOnGround(ctx, lines, [frameTrack, frameMeasure]),
  };
  // Fills the object that `ctx` already holds instead of replacing it, so code that took
  // `neighbours` earlier finds the new parts in it. Until this line has run they are absent there.
  Object.assign(neighbours, made);
  // The switch may have been turned before the stations existed, so its present state is handed
  // over once by hand.
  stations.setShowStations(neighbours.mapOv.isOn('stations'));
  ctx.reloadStations(ctx.S.dateIdx);
  ranking.scheduleDumps();
  topo.refresh();
  // Not awaited, as `keepSite` below is not: this function stays synchronous and returns its parts
  // without waiting for the network.
  void neighbours.mapOv.load();
  // Browsers refuse it in private windows; the page does without.
  keepSite(ctx).catch((error: unknown) => console.info('the site is not kept:', error));

  // Installing tags the controls at once and starts listening for keys, so it comes after the
  // neighbours are filled in. `hearKey` is also returned, for a key that was pressed before this
  // listener existed.
  const { writeHelp, hearKey } = installHotkeys(hotkeyApi(ctx, parts), $, ctx.runtime);
  // Written anew at each opening, since the shortcuts on offer depend on what the page has at that
  // time.
  ctx.onSheetOpening('sheetHelp', writeHelp);
  // If the reader opened the help before this code arrived, that opening has passed unheard and
  // the sheet would stay empty.
  if (isOpen($('sheetHelp'))) writeHelp();
  return { weather, lines, ...reports, hearPress, hearKey, ...createSkiNews(ctx) };
}

/** What resorts and ski passes say of lifts and runs. */
function createSkiNews({
  roots,
  runtime,
}: ShellContext): Pick<LateParts, 'skiPasses' | 'skiStatus'> {
  // Both parts read below the same root.
  const root = roots.SITE;
  return {
    skiPasses: createPassFiles(root, fetchJSON),
    skiStatus: createSkiStatus({
      clock: runtime,
      local: runtime.local,
      page: document,
      root,
      feeds: readServices().liftStatus,
    }),
  };
}

/** Heights on the contour lines. */
const createNumbers = ({ $, S, env, map }: ShellContext): TopoLabels =>
  createTopoLabels({
    canvas: $('topoLabelCanvas'),
    labels: env.labels,
    camera: map.camera,
    // Functions and not values: the target, the scene and the season are looked up when the labels
    // ask, so a later change needs no new labels.
    getTarget: () => map.controls.target,
    getScene: () => S,
    // The numbers belong to the topo season alone, and they also go while `reportingMap` says yes.
    isOn: () => env.season.mode === 'topo' && !env.reportingMap(),
    size: windowSize,
    pixelRatio: map.pixelRatio,
  });
