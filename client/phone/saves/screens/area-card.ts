// The card of a drawn circle: what it is called, about how much it weighs, and whether to download it.
import { button, h } from '../../../core/dom.ts';
import { number, t } from '../../../core/language/i18n.ts';
import { fmtBytes } from '../../index/budget.ts';
import { areaKm } from '../area/area-name.ts';
import type { PlanEstimate } from '../plan/estimate.ts';
import type { Circle } from './area-stroke.ts';
import { floatingPlace } from './floating.ts';

export interface AreaCardActions {
  nameOf(circle: Circle): string;
  /** Null while the map has not started; rejects when nothing can be said. */
  estimate(circle: Circle): Promise<PlanEstimate | null>;
  /** Why so much cannot be kept, if it can't. */
  refusal(bytes: number): string | undefined;
  download(circle: Circle, name: string, bytes: number | undefined): void;
  cancel(): void;
}

export interface AreaCard {
  show(circle: Circle): void;
  close(): void;
}

export const sizeWords = (estimate: PlanEstimate | null): string =>
  estimate
    ? t('about {size}, {n} files', { size: fmtBytes(estimate.bytes), n: number(estimate.files) })
    : t('about {size} (the indexes are not saved yet)', { size: fmtBytes(0) });

export function createAreaCard(actions: AreaCardActions): AreaCard {
  const place = floatingPlace('areaCard');

  return {
    close: place.close,
    show(circle) {
      const name = actions.nameOf(circle);
      const radius = t('Radius {distance}', { distance: areaKm(circle.radius) });
      const size = h('p', '', `${radius} · ${t('estimating size…')}`);
      size.id = 'areaSize';
      let bytes: number | undefined;
      const go = button(t('Download'), 'btn main', () => actions.download(circle, name, bytes));
      go.id = 'areaGo';
      const again = button(t('Draw again'), 'btn', place.close);
      again.id = 'areaAgain';
      const cancel = button(t('Cancel'), 'btn', actions.cancel);
      cancel.id = 'areaCardCancel';
      const box = place.show(h('h2', '', name), size, h('div', 'actions', go, again, cancel));
      actions.estimate(circle).then(
        (estimate) => {
          if (!place.isShown(box)) return;
          bytes = estimate?.bytes;
          size.textContent = `${radius} · ${sizeWords(estimate)}`;
          const refusal = actions.refusal(bytes ?? 0);
          if (refusal) size.after(h('p', '', refusal));
        },
        () => {}, // the line goes on saying that the size is not known
      );
    },
  };
}
