// The tours that a person draws, kept on the device until that person takes one out, or the browser clears its storage.
// The last one also lies in `localStorage`: that can be read and written at once, but browsers bring it to the disk many
// seconds later.
import { hash64 } from '../../core/fnv.ts';
import { asText, isNumber, isRecord, listOf, parsed } from '../../core/foreign-json.ts';
import type { Runtime } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { drawUuid } from '../../route/document/new-route.ts';
import { isPosition } from '../../route/document/position.ts';
import { isBlank } from '../../route/document/read.ts';
import { isSameWork, versionId, workKey } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import type { DraftMark, DraftShelf, StoredDraft } from './draft-shelf.ts';
import { soundTour } from './sound-tour.ts';

export interface TourDraft {
  readonly doc: TourDocument;
  /** Where a tour without legs begins. */
  readonly start: LonLat | null;
}

export interface KeptDraft {
  readonly draft: TourDraft;
  /** When it was drawn; 0 for unknown. */
  readonly atMs: number;
  /** Of all that goes with it: the same work, stored more than once, and what these took the place of. */
  readonly marks: readonly DraftMark[];
}

export interface TourDrafts {
  /** Before all others: brings back what was lost with the browser's end. Rejects without a database. */
  recall(): Promise<void>;
  /** What was drawn last, here or in another tab. */
  last(): TourDraft | null;
  /** The last drawn first, each with an id of its own. */
  list(options?: { readonly without?: TourDocument }): Promise<readonly KeptDraft[]>;
  /**
   * A tour is drawn on from now on. It takes the place of the stored one that it was read from, and not of one that
   * merely has its id: a shared tour that is edited a second time, or an older file of one's own.
   */
  begin(doc: TourDocument, options?: { readonly isFile?: boolean }): void;
  /** False when the device has no room for it. */
  write(draft: TourDraft): Promise<boolean>;
  remove(kept: KeptDraft): Promise<void>;
}

/** The last one, and those that the database doesn't have yet. */
const DRAFT_KEY = 'velmora.route.draft';
const KEPT_KEY = 'velmora.route.drafts';
const MOST_SPARE = 5;

interface Drawing extends Pick<StoredDraft, 'key' | 'after'> {
  /** As a file brought it; null once it is another. */
  file: TourDocument | null;
}

const isUpTo = (old: DraftMark, mark: DraftMark | undefined): boolean =>
  old.key === mark?.key && old.at <= mark.at;

/** The newest first, and of each drawing that one alone. */
function standing(drafts: readonly StoredDraft[]): readonly StoredDraft[] {
  const byKey = new Map([...drafts].sort((a, b) => a.at - b.at).map((each) => [each.key, each]));
  const all = [...byKey.values()].sort((a, b) => b.at - a.at);
  return all.filter((old) => !all.some(({ after }) => isUpTo(old, after)));
}

const drawnOf = (drafts: readonly StoredDraft[]) => drafts.filter(({ isSpare }) => !isSpare);
const spareOf = (drafts: readonly StoredDraft[]) => drafts.filter(({ isSpare }) => isSpare);

/** Null for anything that is no tour: what others left in the storage opens nothing. */
function draftIn(text: string): TourDraft | null {
  const value = parsed(text);
  if (!isRecord(value) || !isRecord(value.doc) || validate(value.doc).length) return null;
  const { doc, start } = value;
  return {
    doc: soundTour(doc as unknown as TourDocument),
    start: isPosition(start) ? start : null,
  };
}

function markIn(value: unknown): DraftMark | undefined {
  const { key, at } = isRecord(value) ? value : {};
  return asText(key) && isNumber(at) ? { key: asText(key), at } : undefined;
}

function storedIn(value: unknown): StoredDraft | [] {
  if (!isRecord(value) || !isRecord(value.doc)) return [];
  const text = JSON.stringify(value);
  // Earlier versions of the page noted the tour alone, and could have two with one id.
  const mark = markIn(value) ?? { key: hash64(text), at: 0 };
  return { ...mark, after: markIn(value.after), isSpare: value.isSpare === true, text };
}

export function createDrafts(
  { local, nowMs, random }: Pick<Runtime, 'local' | 'nowMs' | 'random'>,
  shelf: DraftShelf,
): TourDrafts {
  /** Of all drafts that were seen: a clock may be set back. */
  let latestMs = 0;
  /** The last one in the database when this page began. */
  let recalled: StoredDraft | undefined;
  /** Some browsers open none: then the texts have to do. */
  let hasDatabase = false;
  /** Up to when the database has each drawing, or what took its place. */
  const shelved = new Map<string, number>();
  /** What this page wrote last: while it stands there, it hides nobody else's. */
  let own = { key: '', text: '' };
  /** The last state of each drawing, until its turn comes. */
  const waiting = new Map<string, StoredDraft>();
  let turn = Promise.resolve(true);

  const drawings = new WeakMap<TourDocument, Drawing>();
  /** Steps back and forth make new documents of the same tour. */
  const byId = new Map<string, Drawing>();

  const isShelved = ({ key, at }: DraftMark) => at <= (shelved.get(key) ?? -1);
  const lastHere = () => [storedIn(parsed(local.read(DRAFT_KEY) ?? ''))].flat();
  const keptHere = () => listOf(parsed(local.read(KEPT_KEY) ?? '')).flatMap(storedIn);

  function keepHere(drafts: readonly StoredDraft[]): boolean {
    const write = (some: readonly StoredDraft[]) =>
      local.write(KEPT_KEY, `[${some.map(({ text }) => text).join()}]`);
    if (!drafts.length) local.remove(KEPT_KEY);
    const drawn = drawnOf(drafts);
    const spare = spareOf(drafts).slice(0, MOST_SPARE);
    return !drafts.length || write([...drawn, ...spare]) || write(drawn);
  }

  function noteShelved(drafts: readonly StoredDraft[]): void {
    hasDatabase = true;
    for (const { key, at } of drafts.flatMap((draft) => [draft, draft.after ?? []].flat())) {
      shelved.set(key, Math.max(at, shelved.get(key) ?? 0));
      latestMs = Math.max(latestMs, at);
    }
    const kept = keptHere();
    if (kept.some(isShelved)) keepHere(kept.filter((draft) => !isShelved(draft)));
  }

  /** False also where there is no room to put the last one aside: then that one stays. */
  function writeHere({ key, after, text }: StoredDraft): boolean {
    if (own.key !== key || local.read(DRAFT_KEY) !== own.text) {
      const isLeft = (old: StoredDraft) =>
        old.key !== key && !isUpTo(old, after) && !isShelved(old);
      if (!keepHere(standing([...lastHere(), ...keptHere()]).filter(isLeft))) return false;
    }
    const isWritten = local.write(DRAFT_KEY, text);
    if (isWritten) own = { key, text };
    return isWritten;
  }

  async function putOnShelf(drafts: readonly StoredDraft[]): Promise<boolean> {
    const replaced = drafts.flatMap(({ after }) => after ?? []);
    async function put(some: readonly StoredDraft[], spare: readonly DraftMark[]): Promise<true> {
      await shelf.change(some, [...replaced, ...spare]);
      noteShelved(some);
      return true;
    }
    try {
      // In a full one, what can be spared makes room.
      return await put(drafts, []).catch(async () =>
        put(drawnOf(drafts), spareOf(await shelf.list())),
      );
    } catch {
      return false;
    }
  }

  function shelve(draft: StoredDraft): Promise<boolean> {
    waiting.set(draft.key, draft);
    turn = turn.then((wasKept) => {
      if (!waiting.size) return wasKept;
      const drafts = standing([...keptHere(), ...waiting.values()]);
      waiting.clear();
      return putOnShelf(drafts);
    });
    return turn;
  }

  function drawingOf(doc: TourDocument, isFile = false, after?: DraftMark): Drawing {
    const file = isFile ? structuredClone(doc) : null;
    const drawing: Drawing = { key: drawUuid(random), after, file };
    drawings.set(doc, drawing);
    return drawing;
  }

  function handOut({ key, at, isSpare, text }: StoredDraft): TourDraft | null {
    const draft = draftIn(text);
    if (draft) drawingOf(draft.doc, isSpare, { key, at });
    return draft;
  }

  return {
    async recall() {
      const all = standing(await shelf.list());
      recalled = all.find(({ text }) => draftIn(text));
      noteShelved(all);
      const left = standing([...lastHere(), ...keptHere()]).filter((draft) => !isShelved(draft));
      if (left.length) await putOnShelf(left);
      const surplus = spareOf(all).slice(MOST_SPARE);
      if (surplus.length) await shelf.change([], surplus);
    },

    last() {
      for (const stored of standing([lastHere(), recalled ?? []].flat())) {
        const draft = handOut(stored);
        if (!draft) continue;
        const { id } = draft.doc.velmora;
        if (!byId.has(id)) byId.set(id, drawings.get(draft.doc)!);
        return draft;
      }
      return null;
    },

    async list({ without } = {}) {
      const shelvedNow = await shelf.list().catch(() => []);
      const all = standing([...shelvedNow, ...lastHere(), ...keptHere()]);
      const current = without && drawings.get(without);
      const ids = new Set([without?.velmora.id]);
      const kept = new Map<string, KeptDraft>();
      const spare = spareOf(all);
      // A file may be the same as a drawing, but never stands for it.
      for (const stored of [...drawnOf(all), ...spare]) {
        const { key, at, after } = stored;
        const draft = handOut(stored);
        if (!draft || isBlank(draft.doc)) continue;
        if (key === current?.key || isUpTo(stored, current?.after)) continue;
        const work = workKey(draft.doc);
        const same = kept.get(work);
        if (!same && spare.indexOf(stored) >= MOST_SPARE) continue;
        kept.set(work, {
          // Earlier versions of the page noted no time.
          draft,
          atMs: at || Date.parse(draft.doc.velmora.updated) || 0,
          ...same,
          marks: [...(same?.marks ?? []), { key, at }, ...(after ? [after] : [])],
        });
      }
      const newestFirst = [...kept.values()].sort((a, b) => b.atMs - a.atMs);
      for (const { draft } of newestFirst) {
        const { velmora } = draft.doc;
        if (ids.has(velmora.id)) velmora.id = versionId(velmora.id, draft.doc);
        ids.add(velmora.id);
      }
      return newestFirst;
    },

    begin(doc, { isFile } = {}) {
      byId.set(doc.velmora.id, drawings.get(doc) ?? drawingOf(doc, isFile));
    },

    async write({ doc, start }) {
      const { id } = doc.velmora;
      const drawing = drawings.get(doc) ?? byId.get(id) ?? drawingOf(doc);
      drawings.set(doc, drawing);
      byId.set(id, drawing);
      if (drawing.file && !isSameWork(drawing.file, doc)) drawing.file = null;
      latestMs = Math.max(nowMs(), latestMs + 1);
      const isSpare = isBlank(doc) || drawing.file !== null;
      const noted = { key: drawing.key, at: latestMs, after: drawing.after, isSpare };
      const draft = { ...noted, text: JSON.stringify({ ...noted, doc, start }) };
      const isHere = writeHere(draft);
      return (await shelve(draft)) || (isHere && !hasDatabase);
    },

    async remove({ marks }) {
      const isGone = (stored: StoredDraft) => marks.some((mark) => isUpTo(stored, mark));
      if (lastHere().some(isGone)) local.remove(DRAFT_KEY);
      keepHere(keptHere().filter((stored) => !isGone(stored)));
      if (recalled && isGone(recalled)) recalled = undefined;
      await turn; // or what is still being written would come back
      await shelf.change([], marks).catch(() => {}); // without a database there is nothing in it
    },
  };
}
