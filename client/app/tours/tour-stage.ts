// Brings a tour onto the map with the panel that tells of it. The panel comes first, so that the map can frame the
// tour beside it.
import { t } from '../../core/language/i18n.ts';
import { missingPart } from '../../core/missing-part.ts';
import { failWords } from '../../core/net/netcache.ts';
import { type Patience, untilAnswered } from '../../core/net/until-answered.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import type { OpenTourEditor } from '../../editor/editor.ts';
import type { ShownTour } from '../../editor/rooms.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { ShellContext } from '../shell-context.ts';
import { mappedBy } from './mapped-by.ts';
import { showRangeOf } from './show-range.ts';
import type { TourDoor } from './tour-door.ts';
import { createTourView, type OpenTourView, type TourOnShow } from './tour-view.ts';

const SAID_MS = 5000;

/** For reads on behalf of one tour: of failures the person is told once. */
export type Patient = Required<Patience>;

export interface ReadTour extends Omit<ShownTour, 'doc'> {
  /** A tour of another range brings that range. */
  readonly start: LonLat;
  /** The map shows its range by then. */
  document(editor: OpenTourEditor): TourDocument | Promise<TourDocument>;
  /** The map shows its range, and the tour is about to be drawn. */
  opening?(): void;
}

export interface TourOptions {
  /** The map stands as an address says, and stays there if any of the tour can be seen. */
  readonly isPlaced?: boolean;
}

export interface OthersTourOptions extends TourOptions {
  /** Shown until the tour has been read. */
  readonly name?: string;
}

/** Its message is for the person. */
export class TourRefusal extends Error {}

export interface TourStage {
  readonly view: OpenTourView;
  /** False when it can't be shown, not when the reader has closed it, chosen another one or begun to draw. */
  show(
    tour: TourOnShow,
    read: (patient: Patient) => Promise<ReadTour>,
    options?: TourOptions,
  ): Promise<boolean>;
}

export function createTourStage(ctx: ShellContext, door: TourDoor): TourStage {
  const { env, neighbours, runtime } = ctx;
  const view = createTourView(ctx, door);
  neighbours.tourView = view;

  function patientWhile(isWanted: Patient['isWanted']): Patient {
    let isTold = false;
    return {
      clock: runtime,
      isWanted,
      failed(error) {
        const reason = t(failWords(error));
        if (!isTold) view.tellUnread(t('{reason}: the tour opens once it can be read', { reason }));
        isTold = true;
      },
    };
  }

  const getEditor = (isWanted: Patient['isWanted']) =>
    untilAnswered(door.load, {
      clock: runtime,
      isWanted,
      failed: () => view.tellUnread(missingPart(ctx.S)),
    });

  const stage: TourStage = {
    view,

    async show(tour, read, { isPlaced = false } = {}) {
      if (door.active) {
        env.toast(t('Close the tour editor to view another tour'), SAID_MS);
        return true;
      }
      const wasOff = env.follow.state === 'off';
      const isWanted = view.awaitTour(tour, () => {
        // The same record: `read` writes into it what it learns.
        void stage.show(Object.assign(tour, { isKnown: true }), read, { isPlaced: true });
      });
      neighbours.measure.end(); // which has the same panel
      neighbours.spot.closeReadout();
      neighbours.mapOv.closeCard();
      try {
        const [{ start, document, opening, ...about }, editor] = await Promise.all([
          read(patientWhile(isWanted)),
          getEditor(isWanted),
          yieldTick(), // the panel shows first
        ]);
        if (!editor || !isWanted()) return true;
        showRangeOf(ctx, start);
        opening?.();
        const doc = await document(editor);
        if (!isWanted()) return true;
        if (about.source) doc.velmora.mapped = mappedBy(about.source);
        await editor.show({ ...about, doc });
        await yieldTick(); // and the line before what is told of it
        if (!isWanted()) return true;
        view.showTourView();
        await yieldTick(); // and all that is told before the flight there
        if (!isWanted()) return true;
        // Who has pressed the locate button meanwhile looks at where they are.
        const isLocated = wasOff && env.follow.state !== 'off';
        if (!isLocated && isPlaced) view.bringBack();
        else if (!isLocated) editor.files.fit();
        await yieldTick(); // and whoever has asked for it closes their list after that
        return true;
      } catch (error) {
        if (!isWanted()) return true;
        console.warn('the tour', tour.title, error);
        neighbours.openNames.rename(null);
        ctx.closeSheet('sheetMeasure');
        const said = error instanceof TourRefusal ? error.message : t('could not open that tour');
        env.toast(said, SAID_MS);
        return false;
      }
    },
  };
  return stage;
}
