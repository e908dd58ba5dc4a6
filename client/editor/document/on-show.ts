// Tours that are only looked at. The person's own steps aside for them, and comes back as it was.
import { isBlank, legs, unsnappedObjectives, waypoints } from '../../route/document/read.ts';
import { isSameWork } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { classifyGraphParts, joinGraphParts } from '../../tour/parts/by-slope.ts';
import { tellKeepers } from '../files/tell-keepers.ts';
import { awaitGround } from '../legs/missing-ground.ts';
import type { EditorContext, Step, ToursOnShow } from '../rooms.ts';
import { type NewTour, replaceTour } from '../state.ts';

/** What a hand has dragged or taken away. The legs tell of it only once the way has been found. */
const dragsIn = (doc: TourDocument): string =>
  JSON.stringify([waypoints(doc).map(({ id, to }) => [id, to]), unsnappedObjectives(doc)]);

const isSame = (a: TourDocument, b: TourDocument): boolean =>
  isSameWork(a, b) && dragsIn(a) === dragsIn(b);

export function createToursOnShow(ctx: EditorContext): ToursOnShow {
  const { host, rooms, state, terrain } = ctx;
  /** The person's own, while another one is in its place. */
  let aside: NewTour | null = null;
  /** The tour that was taken into the editor, for as long as nobody has changed it there. */
  let copied: {
    readonly doc: TourDocument;
    readonly from: NewTour;
    readonly step: Step | null;
  } | null = null;

  function install(tour: NewTour): void {
    rooms.reading.cancel(); // what it lacks is read when that tour is opened again
    replaceTour(state, tour);
  }

  function isUntouched(): boolean {
    if (copied && !isSame(state.doc, copied.doc)) copied = null;
    return aside !== null || copied !== null;
  }

  function takeOff(): void {
    if (aside) install(aside);
    else if (isUntouched()) {
      const { from, step } = copied!;
      if (step) rooms.history.withdraw(step);
      install(from);
    }
    aside = null;
    copied = null;
  }

  return {
    isUntouched,
    takeOff,

    async put({ doc, source = null, link = null, isCutByGround = false }) {
      takeOff();
      aside = { key: state.key, doc: state.doc, start: state.start };
      install({ doc, source });
      state.viewing = true;
      await terrain.ensure(legs(doc).flatMap(({ geometry }) => geometry.coordinates));
      if (state.doc !== doc) return;
      const uncut = isCutByGround ? doc.features : null;
      const cut = () => {
        // What has been taken into the editor is the person's own work from then on.
        if (!uncut || !aside) return;
        // Finer ground may have come since, and names for the nodes.
        doc.features = uncut.map((each) =>
          each.properties?.velmora === 'node' ? each : structuredClone(each),
        );
        classifyGraphParts(doc, terrain.heightAt);
      };
      cut();
      ctx.changed();
      rooms.route.drawPaint();
      void rooms.reading.rebuildStale();
      void awaitGround(ctx, cut);
      tellKeepers(link ? 'link' : 'open', doc, link);
    },

    takeOver() {
      const { doc } = state;
      if (!aside) {
        const draft = isBlank(doc) && !state.start ? host.drafts.last() : null;
        if (draft) install(draft);
        return;
      }
      joinGraphParts(doc);
      const from = aside;
      aside = null;
      // One step back leads to the person's own tour, also when this visit had not opened it yet.
      install(isBlank(from.doc) ? (host.drafts.last() ?? from) : from);
      const step = isBlank(state.doc) ? null : rooms.history.record();
      install({ doc });
      copied = { doc: structuredClone(doc), from, step };
    },
  };
}
