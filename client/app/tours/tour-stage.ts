// Brings a tour onto the map with the panel that tells of it. The panel comes first, so that the map can frame the
// tour beside it.
import { t } from '../../core/language/i18n.ts';
import { missingPart } from '../../core/missing-part.ts';
import { failWords } from '../../core/net/netcache.ts';
import { type Patience, untilAnswered } from '../../core/net/until-answered.ts';
import type { TourFiles } from '../../editor/rooms.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { ShellContext } from '../shell-context.ts';
import { showRangeOf } from './show-range.ts';
import type { TourDoor } from './tour-door.ts';
import { createTourView, type OpenTourView, type TourOnShow } from './tour-view.ts';

const SAID_MS = 5000;

/** For reads on behalf of one tour: of failures the person is told once. */
export type Patient = Required<Patience>;

export interface ReadTour {
  /** A tour of another range brings that range. */
  readonly start: LonLat;
  /** By its name, a saved tour or a recording. */
  readonly file: { readonly name: string; readonly text: string };
  /** The map shows its range, and the file is about to be opened. */
  opening?(): void;
  readonly options?: Omit<NonNullable<Parameters<TourFiles['open']>[1]>, 'result'>;
}

/** Its message is for the person. */
export class TourRefusal extends Error {}

export interface TourStage {
  readonly view: OpenTourView;
  /** True once the tour shows; false when it can't be shown, or another one was wanted meanwhile. */
  show(tour: TourOnShow, read: (patient: Patient) => Promise<ReadTour>): Promise<boolean>;
}

export function createTourStage(
  ctx: ShellContext,
  door: TourDoor,
  /** A step through the history has reached a shared tour. */
  onLink: (slug: string) => void,
): TourStage {
  const { env, neighbours, runtime } = ctx;
  const view = createTourView(ctx, door, onLink);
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

    async show(tour, read) {
      if (door.active) {
        env.toast(t('Close the tour editor to view another tour'), SAID_MS);
        return false;
      }
      const isWanted = view.awaitTour(tour, () => void stage.show(tour, read));
      neighbours.measure.end(); // which has the same panel
      neighbours.spot.closeReadout();
      neighbours.mapOv.closeCard();
      try {
        const [{ start, file, opening, options }, editor] = await Promise.all([
          read(patientWhile(isWanted)),
          getEditor(isWanted),
        ]);
        if (!editor || !isWanted()) return false;
        showRangeOf(ctx, start);
        opening?.();
        editor.viewMode(true);
        const last = editor.doc;
        const { name, text } = file;
        await editor.openFile({ name, text: async () => text }, { ...options, result: true });
        if (!isWanted()) {
          editor.clearView();
          return false;
        }
        if (editor.doc === last) throw new Error('the editor refused it');
        view.showTourView();
        editor.files.fit(); // above the panel, which is higher by now
        return true;
      } catch (error) {
        if (!isWanted()) return false;
        console.warn('the tour', tour.title, error);
        ctx.closeSheet('sheetMeasure');
        const said = error instanceof TourRefusal ? error.message : t('could not open that tour');
        env.toast(said, SAID_MS);
        return false;
      }
    },
  };
  return stage;
}
