// Where the skins go on and come off along the tour. Pure.
import { t } from '../../core/language/i18n.ts';
import { transitions } from '../../route/document/modes.ts';
import type { TourLeg } from '../../route/document/types.ts';

/** In words, by the place of the leg that it leads into. */
export const skinChanges = (way: readonly TourLeg[]): ReadonlyMap<number, string> =>
  new Map(
    transitions(way.map(({ properties }) => properties.mode)).at.map(({ before, on }) => [
      before,
      t(on ? 'skins on' : 'skins off'),
    ]),
  );
