// Tells people how the saves get on that they have asked for: that they are coming, why they stop, and when all is
// there. Each is said once.
import { t } from '../../core/language/i18n.ts';
import { fmtBytes } from '../index/budget.ts';
import type { OfflineManifest } from '../records.ts';
import { type Downloads, type SaveState, stateOf } from './save-state.ts';
import type { SavesEnv } from './saves-env.ts';

const TOLD_MS = 5000;
/** A link that comes back sooner is no news. */
const LASTING_MS = 5000;

export interface SaveNews {
  /** The person has just asked for it. One that is whole is told of once that is written down. */
  asked(id: string): void;
  /** Its map is coming for the first time. */
  awaited(id: string): void;
  /** Something of the saves or their downloads is another now. */
  look(): void;
}

interface Story {
  /** States that need no word any more. */
  readonly told: Set<SaveState>;
  state: SaveState | null;
  sinceMs: number;
}

const newStory = (): Story => ({
  told: new Set<SaveState>(['coming', 'queued']),
  state: null,
  sinceMs: 0,
});

function wordsOf({ kind, name, bytes }: OfflineManifest, state: SaveState): string {
  if (state === 'whole') {
    return t('Saved for offline: {name} ({size})', { name, size: fmtBytes(bytes) });
  }
  if (state === 'offline') {
    return t('No network — "{name}" will download when you\'re back online', { name });
  }
  if (state === 'link') return t('Poor connection: "{name}" downloads once it is better', { name });
  if (state === 'room' && kind === 'tour') {
    return t('Only the route of {name} is kept on this phone: no room for its map', { name });
  }
  if (state === 'room') return t('No room on this phone to save {name}', { name });
  if (state === 'full') {
    return t("Could not save for offline: {name}. The phone's storage may be full.", { name });
  }
  if (state === 'later') {
    return t('Not complete yet: {name}. Some files could not be read, and are tried again later.', {
      name,
    });
  }
  if (state === 'wifi') return t('"{name}" will download on your next Wi-Fi', { name });
  return t('Saving "{name}" for offline', { name });
}

export function createSaveNews(
  { store, clock, toast }: SavesEnv,
  downloads: () => Downloads,
): SaveNews {
  const stories = new Map<string, Story>();

  function say(save: OfflineManifest, state: SaveState): void {
    // Whoever has just asked for it is asked about mobile data, which says it all.
    const isQuestion =
      state === 'wifi' && downloads().queue.some(({ id, manual }) => id === save.id && manual);
    if (!isQuestion) toast(wordsOf(save, state), TOLD_MS);
  }

  function follow(id: string, story: Story, now: Downloads): void {
    const save = store.index.tours.get(id);
    if (!save) {
      stories.delete(id);
      return;
    }
    const state = stateOf(save, now);
    if (state === 'whole') {
      // Until its last list is written, a killed app would have less.
      if ([now.job, ...now.queue].some((job) => job?.id === id)) return;
      stories.delete(id);
      say(save, state);
      return;
    }
    const isNew = story.state !== state;
    if (isNew) Object.assign(story, { state, sinceMs: clock.nowMs() });
    // Of a tour that was only opened, nobody waits for the map.
    if (story.told.has(state) || !save.pin) return;
    if (state === 'offline' || state === 'link') {
      if (isNew) clock.after(LASTING_MS, look);
      if (clock.nowMs() - story.sinceMs < LASTING_MS) return;
    }
    story.told.add(state);
    say(save, state);
  }

  function look(): void {
    if (!stories.size) return;
    const now = downloads();
    for (const [id, story] of stories) follow(id, story, now);
  }

  return {
    look,

    asked(id) {
      const save = store.index.tours.get(id);
      if (!save) return;
      const state = stateOf(save, downloads());
      if (state === 'whole') {
        stories.delete(id);
        toast(t('{name}: saved on this phone', { name: save.name }), TOLD_MS);
        return;
      }
      // How good the link is shows only once it is used.
      const first = state === 'link' ? 'coming' : state;
      say(save, first);
      const story = newStory();
      story.told.add(first);
      stories.set(id, story);
    },

    awaited(id) {
      if (!stories.has(id) && !store.index.tours.get(id)?.refreshedAt) stories.set(id, newStory());
    },
  };
}
