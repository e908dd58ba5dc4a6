// Runs in the page: the offer of a temperature chart along a track, and the card of a piste.
import { browserRuntime } from '../../client/core/runtime.ts';
import { yieldTick } from '../../client/core/yield-tick.ts';
import { createComputeClient } from '../../client/snowtemp/compute/compute-client.ts';
import { createRouteAction } from '../../client/snowtemp/route-action.ts';
import {
  createPisteTemp,
  type PisteTempController,
} from '../../client/snowtemp/view/piste-temp.ts';
import { createResults } from '../../client/snowtemp/view/results.ts';

const LINE = { lon: [11, 11.01], lat: [47, 47.01] };

let controller: PisteTempController;
const card = document.createElement('section');

export function open(): void {
  const noHeight = () => Number.NaN;
  controller = createPisteTemp(
    {
      when: () => ({ date: '2027-01-20', minutes: 720 }),
      source: () => ({ heightAt: noHeight, slopeAt: noHeight, aspectAt: noHeight }),
    },
    {
      clock: browserRuntime,
      yieldTick,
      whenOnline: () => () => {},
      results: createResults(),
      forcing: { get: () => new Promise(() => {}), clear: () => {} },
      compute: createComputeClient({ spawn: null, yieldTick, after: browserRuntime.after }),
    },
  );
  const track = document.createElement('section');
  document.body.replaceChildren(track, card);
  createRouteAction(track, {
    getGeometry: () => ({ kind: 'route', segments: [LINE] }),
    getPt: async () => controller,
  });
}

export const showPiste = (): void =>
  controller.show(card, { kind: 'piste', name: 'Eisgrat', pieces: [LINE] });
