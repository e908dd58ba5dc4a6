// Tours that a phone keeps. Those from the map have their sources with them, and their hazards are looked up anew.
import { readDocument } from '../../editor/files/read-tour-file.ts';
import { TG_ROOT, tourgraphRegion } from '../../extras/graph/graph-files.ts';
import { regionOfLon } from '../../geo/regions.ts';
import { legs } from '../../route/document/read.ts';
import { sourceOf } from './mapped-by.ts';
import type { TourAbout, TourExtras } from './tour-extras.ts';
import type { TourStage } from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

export interface KeptTours {
  /** From the text of a tour's file that is kept on the phone. False when it can't be shown. */
  openKeptTour(text: string, title: string): Promise<boolean>;
}

export function createKeptTours(
  root: string,
  { view, show }: TourStage,
  extras: TourExtras,
): KeptTours {
  return {
    openKeptTour(text, title) {
      const shown: OpenTour = { title };
      return show(shown, async ({ isWanted }) => {
        const tour = readDocument(text);
        const source = sourceOf(tour);
        const line = legs(tour).flatMap(({ geometry }) => geometry.coordinates);
        const read = { start: line[0], document: () => tour, source };
        if (!source) return read;
        const about: TourAbout = {};
        Object.assign(shown, { source, about, ended: extras.ended });
        view.renderTourView();
        const base = `${root}/${TG_ROOT}/${tourgraphRegion(regionOfLon(line[0][0])) ?? ''}/`;
        return {
          ...read,
          isCutByGround: Boolean(tour.velmora.graph?.tour),
          opening: () => extras.read(about, { line, base, isWanted }),
        };
      });
    },
  };
}
