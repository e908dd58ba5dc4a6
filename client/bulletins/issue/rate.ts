// What a state allows, and what the day's table makes of it.
import {
  type BulletinKind,
  KIND,
  type OlderView,
  type SelectedBulletinState,
} from '../selected-state.ts';
import { sameSeason } from './season.ts';

export interface TableRating {
  /** Regions with a level of any kind. */
  readonly rated: number;
  /** A service rated some of them. */
  readonly official: boolean;
  /** Regions with our own estimate only. */
  readonly estimated?: number;
}

/** Amends the state: only the day's table knows whether a valid file rates anything. */
export function rate<State extends SelectedBulletinState | null | undefined>(
  state: State,
  { rated, official, estimated = 0 }: TableRating,
): State {
  if (!state?.valid) return state;
  if (rated > 0) {
    state.rating = official ? 'official' : 'estimate';
    state.estimated = official ? estimated : rated;
  } else {
    state.rating = 'none';
    state.kind = KIND.NOBULLETIN;
    state.paint = false;
  }
  return state;
}

export const paints = (kind: BulletinKind) =>
  kind === KIND.OFFICIAL || kind === KIND.CACHED || kind === KIND.PREVIOUS;

export const mayPaint = (
  state: Pick<SelectedBulletinState, 'valid' | 'paint' | 'kind'> | null | undefined,
) => Boolean(state?.valid && state.paint && state.kind !== KIND.NOBULLETIN);

export function olderView(state: SelectedBulletinState | null | undefined): OlderView | null {
  const older = state?.older;
  return older && sameSeason(older.day, state.want) ? older : null;
}
