// For tests: a database of drafts in memory.
import type { DraftShelf, StoredDraft } from './draft-shelf.ts';

export function fakeShelf(mostLetters = Number.POSITIVE_INFINITY): DraftShelf {
  let drafts: ReadonlyMap<string, StoredDraft> = new Map();
  return {
    list: async () => [...drafts.values()],
    async change(put, take) {
      const next = new Map(drafts);
      // A later drawing stands against an earlier put or take: stored at 5, a mark at 4 leaves it
      // and one at 5 removes it.
      const isNewer = ({ key, at }: Pick<StoredDraft, 'key' | 'at'>) =>
        (drafts.get(key)?.at ?? at) > at;
      for (const mark of take) if (!isNewer(mark)) next.delete(mark.key);
      for (const draft of put) if (!isNewer(draft)) next.set(draft.key, draft);
      const letters = [...next.values()].reduce((sum, { text }) => sum + text.length, 0);
      // Thrown before `drafts` is replaced, so a change that doesn't fit leaves everything as it
      // was.
      if (letters > mostLetters) throw new Error('full');
      drafts = next;
    },
  };
}
