// Tours that are only looked at. The person's own steps aside for them, and comes back as it was.
import { isRide } from '../../route/document/modes.ts';
import { isBlank, legs, pointsAlong } from '../../route/document/read.ts';
import { isSameWork } from '../../route/document/same-tour.ts';
import { classifyGraphParts, joinGraphParts } from '../../tour/parts/by-slope.ts';
import { cutAnew } from '../files/read-tour-file.ts';
import { tellKeepers } from '../files/tell-keepers.ts';
import { awaitGround } from '../legs/missing-ground.ts';
import type { EditorContext, Step, ToursOnShow } from '../rooms.ts';
import { type NewTour, replaceTour } from '../state.ts';
import { handKey } from './by-hand.ts';
import { keptWords } from './kept-words.ts';

export function createToursOnShow(ctx: EditorContext): ToursOnShow {
  const { host, rooms, state, terrain } = ctx;
  /** The person's own, while another one is in its place. */
  let aside: NewTour | null = null;
  /** The tour that was taken into the editor, for as long as nobody has changed it there. */
  let copied: {
    /** Its `handKey`. */
    readonly made: string;
    readonly from: NewTour;
    readonly step: Step | null;
  } | null = null;

  function install(tour: NewTour): void {
    rooms.reading.cancel(); // what it lacks is read when that tour is opened again
    replaceTour(state, tour);
  }

  /** With what was drawn last, or with what another window has made of the tour since this one has left it. */
  function goOn(): void {
    const isEmpty = isBlank(state.doc) && !state.start;
    const draft = isEmpty ? host.drafts.last() : host.drafts.newer(state);
    if (!draft) return;
    if (!isEmpty) rooms.history.record();
    else if (host.drafts.isOwnBeside(draft)) host.toast(keptWords());
    install(draft);
  }

  function isUntouched(): boolean {
    if (copied && handKey(state.doc) !== copied.made) copied = null;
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

    makeOwn() {
      copied = null;
    },

    async put({ doc, source = null, link = null, isCutByGround = false }) {
      takeOff();
      aside = { key: state.key, doc: state.doc, start: state.start };
      install({ doc, source });
      state.viewing = true;
      await terrain.ensure(pointsAlong(legs(doc)));
      if (state.doc !== doc) return;
      const uncut = isCutByGround ? doc.features : null;
      const cut = () => {
        // What has been taken into the editor is the person's own work from then on.
        if (!aside) return;
        if (!uncut) return cutAnew(doc);
        // Finer ground may have come since, and names for the nodes and lifts.
        doc.features = uncut.map((each) => {
          const { properties } = each;
          const isOnGround = properties?.velmora === 'leg' && !isRide(properties);
          return isOnGround ? structuredClone(each) : each;
        });
        classifyGraphParts(doc, terrain.heightAt);
      };
      cut();
      if (!(await rooms.legs.prepareAll())) return;
      ctx.changed();
      rooms.route.drawPaint();
      void rooms.reading.rebuildStale();
      void awaitGround(ctx, cut);
      void rooms.resorts.findLifts(doc);
      tellKeepers(link ? 'link' : 'open', doc, link);
    },

    takeOver(chosen) {
      if (chosen) {
        if (aside) takeOff();
        // By what is drawn: versions of a tour may share an id.
        const isOther = isUntouched() || !isSameWork(chosen.doc, state.doc);
        if (isOther) rooms.history.replace(chosen, { isStep: !isBlank(state.doc) });
        copied = null;
        return isOther || !state.active;
      }
      if (!aside) {
        if (state.active) return false;
        goOn();
        return true;
      }
      const { doc } = state;
      joinGraphParts(doc);
      const from = aside;
      aside = null;
      // One step back leads to the person's own tour, also when this visit had not opened it yet.
      install(isBlank(from.doc) ? (host.drafts.last() ?? from) : from);
      const step = isBlank(state.doc) ? null : rooms.history.record();
      install({ doc });
      copied = { made: handKey(doc), from, step };
      return true;
    },
  };
}
