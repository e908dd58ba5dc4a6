// The suggested tours. Their code comes when somebody first switches them on.
import { loadModule } from '../../core/load-module.ts';
import { missingPart } from '../../core/missing-part.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { SuggestedToursPanel } from '../../finder/suggestions/suggested-tours.ts';
import type { SuggestedTours } from '../../neighbours/tours.ts';
import type { ShellContext } from '../shell-context.ts';
import type { TourDoor } from './tour-door.ts';

export function createSuggestionsDoor(
  ctx: ShellContext,
  /** Asked once the map shows. */
  tours: () => TourDoor,
): SuggestedTours {
  const { env, runtime } = ctx;
  // The latest wish, held apart from the panel because the reader may switch back while the code
  // is still on its way.
  let isOn = false;
  let isLoading = false;
  let panel: SuggestedToursPanel | undefined;

  async function load(): Promise<void> {
    // Stays true from here on, so switching off and on again neither starts a second load nor
    // makes a second panel.
    isLoading = true;
    const module = await untilAnswered(() => loadModule(() => import('./suggestions-host.ts')), {
      clock: runtime,
      failed: () => env.toast(missingPart(ctx.S)),
    });
    panel = module?.createSuggestionsHost(ctx, tours());
    // Switched on and then off during the load, the new panel is told false and not the wish that
    // started it.
    panel?.setOn(isOn);
  }

  return {
    setOn(on) {
      isOn = on;
      panel?.setOn(on);
      if (on && !isLoading) void load();
    },
  };
}
