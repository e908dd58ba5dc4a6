// What the panel of a tour on show is handed.
import type { Period } from '../../bulletins/selected-state.ts';
import type { DangerKnown } from '../danger/danger-known.ts';
import type { TourDanger } from '../danger/tour-danger.ts';
import type { TourNameResult } from '../name/name-tour.ts';
import type { PageSummary } from '../pages/tour-page.ts';
import type { WayDown } from '../pages/ways-down.ts';
import type { PartKey } from '../parts/part.ts';
import type { PhotoSet } from '../photos/photo-set.ts';
import type { VariantChoice } from '../strip/strip-options.ts';
import type { TourSummaryRecord } from '../summary.ts';

/** Of a published tour. */
export interface TourSource {
  readonly traverse: boolean;
  readonly difficulty: string;
  /** With links to where the tour is described. Shown as a copy. */
  readonly credit: Node | null;
}

/** Something on the way that a source warns of; no rating. */
export interface TourHazard {
  readonly kind: string;
  readonly label?: string;
  readonly quote?: string;
  readonly credit?: string;
}

export interface TourLevels {
  readonly danger: TourDanger;
  /** Which bulletin it is, in a sentence; empty where the whole route has none. */
  readonly about: string;
}

export interface TourViewRecord {
  readonly title: string;
  readonly author?: string | null;
  /** When it was first drawn, and when it was shared on the site. ISO 8601. */
  readonly created?: string | null;
  readonly published?: string | null;
  /** That the avalanche danger is of, whichever day's snow is shown. YYYY-MM-DD. */
  readonly day?: string | null;
  /** Has no legs. */
  readonly empty: boolean;
  /** Still being read: only its name and credit are known. */
  readonly waiting: boolean;
  /** Why it could not be read yet. */
  readonly unread?: string;
  readonly source?: TourSource | null;
  /** What the route would be called by its own shape, where it has another name. */
  readonly generated?: Pick<TourNameResult, 'title' | 'tip' | 'level'> | null;
  /** Its main route and the others. */
  readonly variants?: readonly VariantChoice[];
  readonly sum?: TourSummaryRecord | null;
  readonly timeText: string;
  /** How much of the route lies on known ground, 0 to 1: slopes and dangers are counted there alone. */
  readonly groundShare?: number;
  /** Heights are missing along it, or too far apart: it may be steeper, and lead into a higher danger level. */
  readonly isGroundUnread?: boolean;
  /** Finer ground than its slopes are told of is still to come, or could not be read. */
  readonly isRough?: boolean;
  /** Metres of the route whose snow the forecast does not know, once it has been read. */
  readonly noSnowDataM?: number;
  readonly parts?: readonly Pick<PartKey, 'label' | 'color'>[] | null;
  /** Some of the route has no bulletin, or all of it. */
  readonly avyEstimated: boolean;
  /** Some of it has neither a bulletin nor an estimate, or all of it. */
  readonly isPartUnrated?: boolean;
  readonly danger?: DangerKnown | undefined;
  /** The half of the day that the route was searched for; null where the danger around is the same in both. */
  readonly half?: Period | null;
  /** What the day's bulletin has along the route, or our own estimate. */
  readonly levels?: TourLevels | null;
  /** Which parts of the route are not searched for danger, or not well, and why, in sentences. */
  readonly unsearched?: readonly string[];
  readonly notes: readonly { readonly id: string; readonly text: string }[];
  /** Id of the picked note. */
  readonly selected?: string | null;
  readonly photos?: PhotoSet | null;
  readonly hazards?: readonly TourHazard[] | null;
  /** Some could not be read: none that are told does not mean that there are none. */
  readonly areHazardsUnread?: boolean;
  /** Stretches are missing, and nothing that is told of the tour counts them. */
  readonly hasGaps?: boolean;
  /** Which of its lifts and runs are known to be closed, in sentences. */
  readonly closed?: string;
  /** That a slide from the route would go over one, in a sentence. */
  readonly cliff?: string;
  readonly ways?: { readonly list: readonly WayDown[]; readonly selected: string | null } | null;
  readonly summary?: PageSummary | null;
}

export interface TourActs {
  edit(): void;
  download(kind: 'tour' | 'gpx'): void;
  note(id: string): void;
  way(key: string): void;
  variant(id: string): void;
}
