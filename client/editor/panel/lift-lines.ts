// What stands under the lifts and runs of the tour: whether a lift runs, with the way up on skins beside it, and
// that a run is closed.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { brushOf, legs, strokes } from '../../route/document/read.ts';
import type { LegRef, TourLeg } from '../../route/document/types.ts';
import { densifyPoints } from '../../route/line/densify.ts';
import { lineOf } from '../../route/line/polyline.ts';
import type { EditorContext } from '../rooms.ts';
import type { Brushes } from './brushes.ts';

const STEP_M = 20;
const RADIUS_M = 100;
const BRUSH = 'B';

export interface LiftLines {
  lineOf(leg: TourLeg): HTMLElement | null;
  skinBeside(legId: string): void;
}

export function createLiftLines(
  { rooms, state }: EditorContext,
  brushes: Pick<Brushes, 'isUsed' | 'reveal'>,
): LiftLines {
  /** The brush of a stroke that climbs beside the lift. */
  const besideOf = (ref: LegRef | undefined) => {
    const id = ref && 'id' in ref ? ref.id : undefined;
    const stroke = id !== undefined && strokes(state.doc).find(({ beside }) => beside === id);
    return stroke ? brushOf(stroke) : null;
  };

  return {
    lineOf(leg) {
      const { mode, ref, variant } = leg.properties;
      if (!state.active) return null;
      const { text, tone } = rooms.resorts.of(ref);
      const isLift = mode === 'lift';
      // Everybody expects a run to be open, and not every resort tells of its runs.
      if (!isLift && tone !== 'closed') return null;
      const line = h('div', `pg-lift ${tone}`, text);
      // The way up beside a lift is a variant, and only the main line has those.
      if (!isLift || state.vid !== 'main' || variant !== 'main') return line;
      // All lifts are closed in the evening, when people plan for the next day.
      if (tone !== 'open') line.append(` ${t('Plan the skin track beside it too.')}`);
      const beside = besideOf(ref);
      if (beside) {
        line.append(' ', h('b', '', t('{letter} skins up beside it.', { letter: beside })));
      } else if (!brushes.isUsed(BRUSH)) {
        const words =
          tone === 'open' ? 'Skin-up alternative ({letter})' : 'Skin up beside it ({letter})';
        const button = h('button', 'link', t(words, { letter: BRUSH }));
        button.dataset.beside = leg.id;
        button.title = t('Paint variant {letter} along this lift: the way up on skins beside it', {
          letter: BRUSH,
        });
        line.append(' ', button);
      }
      return line;
    },

    skinBeside(legId) {
      const leg = legs(state.doc, 'main').find(({ id }) => id === legId);
      if (!leg || brushes.isUsed(BRUSH)) return;
      const { ref } = leg.properties;
      const line = leg.geometry.coordinates;
      const path = lineOf(densifyPoints(line, STEP_M));
      if (path.length < 2) return;
      brushes.reveal();
      void rooms.reading.paintDone(path, RADIUS_M, 0, BRUSH);
      const stroke = strokes(state.doc).at(-1);
      if (stroke?.brush === BRUSH && ref && 'id' in ref) stroke.beside = ref.id;
      const words = ref?.name
        ? t('Variant {letter}: skinning up beside {lift}', { letter: BRUSH, lift: ref.name })
        : t('Variant {letter}: skinning up beside the lift', { letter: BRUSH });
      rooms.panel.announce(`beside:${legId}`, words);
    },
  };
}
