// Tours that a phone keeps. Those from the map have their sources with them.
import { readDocument } from '../../editor/files/read-tour-file.ts';
import { legs } from '../../route/document/read.ts';
import { sourceOf } from './mapped-by.ts';
import type { TourStage } from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

export interface KeptTours {
  /** From the text of a tour's file that is kept on the phone. False when it can't be shown. */
  openKeptTour(text: string, title: string): Promise<boolean>;
}

export function createKeptTours({ view, show }: TourStage): KeptTours {
  return {
    openKeptTour(text, title) {
      const shown: OpenTour = { title };
      return show(shown, async () => {
        const tour = readDocument(text);
        const source = sourceOf(tour);
        shown.source = source;
        view.renderTourView();
        return {
          start: legs(tour)[0].geometry.coordinates[0],
          document: () => tour,
          source,
          isCutByGround: Boolean(source && tour.velmora.graph?.tour),
        };
      });
    },
  };
}
