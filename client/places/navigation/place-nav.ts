// The address follows the places that are opened, each with an entry in the browser's history, and steps
// through the history open them again.

import type { AddressState } from '../../core/address/address-state.ts';
import { slugFromPath } from '../../core/address/place-slug.ts';
import type { Clock } from '../../core/runtime.ts';
import type { OpenedPlace, PlaceNav } from '../../map/ports/place-navigation.ts';
import type { PlacePose, PlaceRow, Places, SlugResolution } from '../../map/ports/places.ts';
import { findInIndex, pinnedSlug, resolvePlace, slugOf } from './slugs.ts';

/** A server may fail for a moment without the network being gone: then nobody tells that it is back. */
const AGAIN_MS = [10_000, 30_000];

export interface PlaceNavParts {
  readonly clock: Pick<Clock, 'after'>;
  /** The rows that addresses are read against. */
  items(): readonly PlaceRow[];
  /** None of them is missing. */
  isComplete(): boolean;
  /** Looks the slug up among all places there are, and reads what is missing. */
  readonly find: Places['findPlace'];
  /** An entry of the history that open panels share lies on top of the place's own. */
  readonly overlays: {
    readonly open: ReadonlySet<unknown>;
    entry: boolean;
    readonly backPending: boolean;
    /** What else is open, and named by the address until it closes. */
    readonly name: unknown;
  };
  addOverlayEntry(): void;
  /** Something is open beside a line that one works on, whose entry has to stay. */
  isBesideLine(): boolean;
  readonly show: Places['showPlace'];
  closePlace(): void;
  /** Of the place that was open before: its name glows. */
  endGlow(): void;
  /** Says that the address names nothing, and offers what resembles it. */
  banner(raw: string, suggestions: readonly PlaceRow[]): void;
  /** Says that places could not be read. */
  tellMissing(): void;
  readonly address: Pick<AddressState, 'urlState' | 'pushPath' | 'pathFor' | 'setNoindex'>;
  readonly location: Pick<Location, 'pathname' | 'hash'>;
  /** The app's own path. */
  readonly base: string;
}

export interface PlaceHistory extends PlaceNav {
  /** The network is back: the place that the address names may be found now. */
  retry(): Promise<void>;
  /** More places have been read: with all of them, the address may be a shorter one. */
  shorten(): void;
}

export function createPlaceNav(parts: PlaceNavParts): PlaceHistory {
  const { overlays, address, location, base } = parts;
  const { urlState } = address;
  /** The slug of the place that the last entry named, in lower case. */
  let current = urlState.slug?.toLowerCase() ?? null;
  /** Above 0, what opens belongs to a place that is being shown. */
  let busy = 0;
  let deferred: (() => void) | null = null;
  /** Opened on this page, by their slugs: a step back to one needs no file. */
  const visited = new Map<string, PlaceRow>();
  /** Could not be looked up while places were missing. */
  let unread: { readonly slug: string; readonly pose: PlacePose } | null = null;

  const stateOf = (slug: string) => ({ brelkanPlace: slug });
  const slugNow = () => slugFromPath(location.pathname, base);
  const nameNow = () => slugNow()?.toLowerCase() ?? null;

  function resolve(slug: string): SlugResolution {
    return resolvePlace(parts.items(), slug, { isComplete: parts.isComplete() });
  }

  /** Null where no address would lead back to the place. */
  function slugFor(place: PlaceRow): string | null {
    if (!parts.isComplete()) return pinnedSlug(place);
    const items = parts.items();
    const row = findInIndex(items, place);
    if (row) return slugOf(row, items);
    return place.kind === 'hut' ? pinnedSlug(place) : null;
  }

  function remember(place: PlaceRow, slug: string): void {
    current = slug.toLowerCase();
    visited.set(current, place);
    urlState.anchor = place;
  }

  /** `isFlying`: the map is on its way there, and the address will tell where it has ended. */
  function add(opened: OpenedPlace, isFlying: boolean): void {
    unread = null;
    const place = findInIndex(parts.items(), opened) ?? { kind: '', ...opened };
    const slug = slugFor(place);
    const named = nameNow();
    if (slug && (slug === named || pinnedSlug(place) === named)) {
      urlState.anchor = place;
      deferred = null;
      return;
    }
    if (!isFlying) parts.endGlow();
    if (slug) enter(place, slug, isFlying);
    else passOver();
  }

  function enter(place: PlaceRow, slug: string, isFlying: boolean): void {
    const isBeside = Boolean(overlays.name) || parts.isBesideLine();
    if (overlays.backPending || isBeside) {
      passOver();
      // By the time that a panel closes, the map has arrived.
      const isOnItsWay = isFlying && !overlays.name;
      // Looked up beside a tour, and closed again before it.
      const mayClose = isBeside && overlays.open.size > 0;
      deferred = () => {
        if (!mayClose || overlays.open.size > 0) enter(place, slug, isOnItsWay);
      };
      return;
    }
    if (slug === nameNow()) return;
    // The panels' entry becomes the place's, or their closing would step back from the place.
    const replace = overlays.entry;
    if (replace && slug === current) {
      // Its own entry lies below, and the panels' has passed over it.
      address.pushPath(address.pathFor(slug), undefined, { replace, keepCamera: !isFlying });
      return;
    }
    remember(place, slug);
    address.pushPath(address.pathFor(slug), stateOf(slug), { replace, keepCamera: !isFlying });
    address.setNoindex(false);
    overlays.entry = false;
    if (replace && overlays.open.size > 0) parts.addOverlayEntry();
  }

  /** What is open has no address: the panels' entry names nothing, and the last place's stays below it. */
  function passOver(): void {
    const isEarly = overlays.backPending || overlays.name;
    deferred = isEarly ? passOver : null;
    if (isEarly || !overlays.entry || nameNow() === null) return;
    address.pushPath(address.pathFor(null), undefined, { replace: true, keepCamera: true });
  }

  /** Entry and view stay. */
  function rename(place: PlaceRow, slug: string): void {
    remember(place, slug);
    urlState.slug = slug;
    address.pushPath(address.pathFor(slug), stateOf(slug), { replace: true, keepCamera: true });
  }

  function shorten(): void {
    const place = visited.get(current ?? '');
    if (!place || !parts.isComplete() || overlays.entry || overlays.backPending) return;
    const slug = slugFor(place);
    if (slug && slug.toLowerCase() !== current) rename(place, slug);
  }

  /** The address stays, since it may well name a place. */
  function waitForPlaces(slug: string, hash: string): void {
    const waiting = { slug, pose: urlState.cameraOf(hash) };
    unread = waiting;
    parts.tellMissing();
    for (const waitMs of AGAIN_MS) {
      parts.clock.after(waitMs, () => {
        if (unread === waiting) void retry();
      });
    }
  }

  function resolveAfterReading(slug: string): Promise<SlugResolution> {
    return parts.find(slug).catch(() => resolve(slug)); // offline: what is there has to do
  }

  function leave(): void {
    current = null;
    urlState.anchor = null;
    urlState.slug = null;
    address.pushPath(address.pathFor(null), null, { replace: true, keepCamera: true });
  }

  function giveUp(raw: string, { suggestions }: SlugResolution): void {
    leave();
    address.setNoindex(true);
    parts.banner(raw, suggestions);
  }

  function bootResolved(place: PlaceRow, raw: string): void {
    rename(place, (parts.isComplete() && slugFor(place)) || raw);
  }

  async function retry(): Promise<void> {
    const waiting = unread;
    if (!waiting) return;
    const found = await resolveAfterReading(waiting.slug);
    if (unread !== waiting || slugNow() !== waiting.slug) return;
    const { place } = found;
    if (!place && !parts.isComplete()) return;
    unread = null;
    if (place) {
      bootResolved(place, waiting.slug);
      await parts.show(place, { fly: true, pose: waiting.pose });
    } else giveUp(waiting.slug, found);
  }

  return {
    push: (place) => add(place, true),
    opened(place) {
      if (busy > 0) return;
      if (place) add(place, false);
      // What opens beside the panel of a ski area leaves it open.
      else if (!overlays.open.has('sheetSkiArea')) passOver();
    },
    shorten,

    async quiet(show) {
      busy++;
      try {
        return await show();
      } finally {
        busy--;
      }
    },

    flushDeferred() {
      if (!overlays.entry) {
        // Whoever went forward to panels that have closed is back at a place.
        current = nameNow();
        urlState.anchor = visited.get(current ?? '') ?? urlState.anchor;
      }
      const waiting = deferred ?? shorten;
      deferred = null;
      waiting();
    },

    async onPop(hash) {
      deferred = null; // it has closed
      const slug = slugNow();
      const name = nameNow();
      if (name === current) return;
      current = name;
      unread = null;
      parts.closePlace();
      // Known at once if at all possible: the address is about to be written anew, relative to it.
      const known = slug === null ? null : (visited.get(slug.toLowerCase()) ?? resolve(slug).place);
      urlState.anchor = known;
      if (slug === null) {
        address.setNoindex(false);
        return;
      }
      const place = known ?? (await resolveAfterReading(slug)).place;
      if (current !== name) return;
      if (!place) {
        if (!parts.isComplete()) waitForPlaces(slug, hash);
        return;
      }
      remember(place, slug);
      const pose = urlState.cameraOf(hash);
      await parts.show(place, { fly: true, pose, fromHistory: true });
    },

    bootResolved,
    leave,

    passed() {
      if (current === null || nameNow() !== current) return;
      parts.endGlow();
      leave();
    },

    garbage(raw, resolution) {
      if (parts.isComplete()) giveUp(raw, resolution);
      else {
        urlState.slug = raw;
        waitForPlaces(raw, location.hash);
      }
    },

    retry,
  };
}
