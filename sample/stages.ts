// All stages of the sample world, in the order in which they are written.
import { bulletinFiles } from './bulletins/bulletin-files.ts';
import { globePictures } from './globe/globe-pictures.ts';
import { landCover } from './land-cover.ts';
import { olderForecasts } from './made-up/older-days.ts';
import { mobileCoverage } from './mobile-coverage.ts';
import { offlineFiles } from './offline/offline-files.ts';
import { passFiles } from './passes/pass-files.ts';
import { winterPictures } from './pictures/winter.ts';
import { pisteFiles } from './pistes/piste-files.ts';
import { placeFiles } from './places/place-files.ts';
import { statusFiles } from './resorts/status-files.ts';
import { roadFiles } from './roads/road-files.ts';
import { signFiles } from './signs/sign-files.ts';
import { displayTiles } from './snow/display-tiles.ts';
import { snowFields } from './snow/fields.ts';
import { forecastManifests } from './snow/manifests.ts';
import { overviewPictures } from './snow/overview-pictures.ts';
import { regionSnow } from './snow/region-snow.ts';
import { skyFile } from './snow/sky-file.ts';
import type { Stage } from './stage.ts';
import { stationFiles } from './stations/station-files.ts';
import { heightGrids } from './terrain/grids.ts';
import { overviewRelief } from './terrain/overview-relief.ts';
import { heightTiles } from './terrain/pyramid.ts';
import { heightTree } from './terrain/tree.ts';
import { finderFiles } from './tours/finder-files.ts';
import { routeDetails } from './tours/route-details.ts';
import { tourFiles } from './tours/tour-files.ts';
import { transitFiles } from './transit/stop-files.ts';
import { webcamFiles } from './webcams/webcam-files.ts';

/**
 * A stage's place in the list is its turn. The cast drops the stages' own task and result types so
 * that they fit in one list, and the compiler then checks neither the entries nor how they are
 * driven: a stage must get the tasks of its own `plan`, and its `finish` the results of its own
 * `run`. `finish` is due even when nothing was planned: `skyFile` never plans a task and writes
 * its file there, and `stationFiles` sums up the accuracy there. `regionSnow` in turn relies on an
 * empty list to leave its files alone.
 */
export const STAGES = [
  heightTiles,
  heightGrids,
  heightTree,
  overviewRelief,
  globePictures,
  stationFiles,
  snowFields,
  overviewPictures,
  olderForecasts,
  forecastManifests,
  displayTiles,
  landCover,
  winterPictures,
  placeFiles,
  mobileCoverage,
  bulletinFiles,
  regionSnow,
  skyFile,
  pisteFiles,
  tourFiles,
  routeDetails,
  finderFiles,
  roadFiles,
  signFiles,
  transitFiles,
  webcamFiles,
  passFiles,
  statusFiles,
  offlineFiles,
] as unknown as readonly Stage<unknown, unknown>[];
