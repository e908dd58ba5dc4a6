// The card of a drawn circle: what it is called, about how much it weighs, and whether to download it.
import { h } from '../../../core/dom.ts';
import { button } from '../../button.ts';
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
    ? `about ${fmtBytes(estimate.bytes)}, ${estimate.files.toLocaleString('en-US')} files`
    : `about ${fmtBytes(0)} (the indexes are not saved yet)`;

export function createAreaCard(actions: AreaCardActions): AreaCard {
  const place = floatingPlace('areaCard');

  return {
    close: place.close,
    show(circle) {
      const name = actions.nameOf(circle);
      const radius = `Radius ${areaKm(circle.radius)}`;
      const size = h('p', '', `${radius} · estimating size…`);
      size.id = 'areaSize';
      let bytes: number | undefined;
      const go = button('Download', 'btn main', () => actions.download(circle, name, bytes));
      go.id = 'areaGo';
      const again = button('Draw again', 'btn', place.close);
      again.id = 'areaAgain';
      const cancel = button('Cancel', 'btn', actions.cancel);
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
