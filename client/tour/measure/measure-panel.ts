// The numbers of a measured line.
import './measure-panel.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDeg, fmtDist, fmtH, toldRise } from '../../core/language/measures.ts';
import { isGroundKnown } from '../../route/stats/tour-time.ts';
import { row } from '../number-row.ts';
import { steepestText } from '../view/ground-note.ts';
import { type MeasureResult, WIN_M } from './measured-line.ts';

export interface MeasureView {
  readonly state: 'idle' | 'picking' | 'done';
  /** The end is where the crosshair points. */
  readonly live: boolean;
  /** That points at the sky: these are the numbers of the last place on the ground. */
  readonly stale: boolean;
  readonly phone: boolean;
  readonly hasEnd: boolean;
  readonly res: MeasureResult | null;
}

export interface MeasurePanel {
  render(view: MeasureView): void;
}

export interface MeasurePanelOptions {
  readonly body: HTMLElement;
  readonly head: HTMLElement;
  fmtSnow(metres: number): string;
  onAgain(): void;
  /** Draws a tour along the line, or edits the one on show. */
  onTour(): void;
  isTourShown(): boolean;
}

function hintOf({ state, live, hasEnd, phone }: MeasureView): string {
  if (state !== 'picking') return '';
  if (live) {
    return t(
      hasEnd
        ? 'Move the map: the line ends at the crosshair.'
        : 'Aim the crosshair at the terrain.',
    );
  }
  return phone
    ? t('Tap the end point on the map.')
    : t('Click the end point on the map. Esc ends.');
}

function noteOf({ live, stale, state, res }: MeasureView): string {
  if (live && stale)
    return t('The crosshair is over the sky: showing the last point on the terrain.');
  if (!res) return '';
  const { coverage } = res.sum;
  if (!isGroundKnown(coverage)) {
    return t(
      'The terrain is not loaded along {share} % of the line yet; zoom in and the numbers fill in.',
      { share: Math.round(100 * (1 - coverage)) },
    );
  }
  if (state !== 'done') return '';
  return t('Straight line over the terrain as loaded, a sample about every {metres} m.', {
    metres: res.step,
  });
}

function rowsOf(
  { line, sum, ha, hb, mean, step }: MeasureResult,
  fmtSnow: (metres: number) => string,
): HTMLElement {
  const steepest = (deg: number) => steepestText(deg, sum.coverage < 1);
  const snow = Number.isFinite(sum.depthMax)
    ? [fmtSnow(sum.depthMax), fmtSnow(sum.depthMean)]
    : ['–'];
  const distance = row(t('distance'), t('(crow flies)'), fmtDist(line.L));
  distance.classList.add('hl');
  return h(
    'div',
    'mp-rows',
    distance,
    row(t('height difference'), '', fmtH(toldRise(ha, hb), true)),
    row(t('from → to'), '', `${fmtH(ha)} → ${fmtH(hb)}`),
    row(t('up · down'), t('along the line'), fmtH(sum.up, true), fmtH(-sum.down, true)),
    row(t('mean slope'), t('end to end'), fmtDeg(mean)),
    row(
      t('steepest slope'),
      t('over {metres} m', { metres: Math.max(WIN_M, step) }),
      steepest(sum.lineMax),
    ),
    row(t('terrain'), t('average · steepest'), fmtDeg(sum.terrainMean), steepest(sum.terrainMax)),
    row(t('snow'), t('deepest · average'), ...snow),
  );
}

function button(text: string, run: () => void): HTMLButtonElement {
  const el = h('button', 'btn', text);
  el.addEventListener('click', (event) => {
    event.stopPropagation();
    run();
  });
  return el;
}

export function createMeasurePanel(options: MeasurePanelOptions): MeasurePanel {
  const { body, head, fmtSnow, onAgain, onTour, isTourShown } = options;
  const tourWords = () => t(isTourShown() ? 'Edit this tour' : 'Start drawing a tour from here');

  const actions = (phone: boolean) =>
    h(
      'div',
      'mp-acts actions',
      button(t('Measure again from here'), onAgain),
      (isTourShown() || !phone) && button(tourWords(), onTour),
    );

  return {
    render(view) {
      head.textContent = t('Measure distance');
      if (view.state === 'idle') {
        body.replaceChildren();
        return;
      }
      const [hint, note] = [hintOf(view), noteOf(view)];
      const told = h(
        'div',
        view.stale ? 'mp scrolls stale' : 'mp scrolls',
        hint && h('p', 'tl-hint', hint),
        view.res && rowsOf(view.res, fmtSnow),
        note && h('p', 'tl-note', note),
      );
      body.replaceChildren(
        h('div', 'mp-panel', told, view.state === 'done' && actions(view.phone)),
      );
    },
  };
}
