// The tours that a person draws, kept on the device until that person takes one out, or the browser clears its storage.
// The last one also lies in `localStorage`: that can be read and written at once, but browsers bring it to the disk many
// seconds later.
import { hash64 } from '../../core/fnv.ts';
import { asText, isNumber, isRecord, listOf, parsed } from '../../core/foreign-json.ts';
import { keepStored } from '../../core/lasting-storage.ts';
import type { Runtime } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { drawUuid } from '../../route/document/new-route.ts';
import { isPosition } from '../../route/document/position.ts';
import { isBlank } from '../../route/document/read.ts';
import { versionId } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import { handKey } from './by-hand.ts';
import type { DraftMark, DraftShelf, StoredDraft } from './draft-shelf.ts';
import { soundTour } from './sound-tour.ts';

export interface TourDraft {
  readonly doc: TourDocument;
  /** Where a tour without legs begins. */
  readonly start: LonLat | null;
}

/** Steps back and forth make new documents of the same tour: the editor tells it by its key. */
export interface EditedTour extends TourDraft {
  readonly key: symbol;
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
  /** This tab drew another one last, before it was loaded anew: that one stands beside it. */
  isOwnBeside(draft: TourDraft): boolean;
  /** What another tab has made of this very tour since; null for what was drawn beside it. */
  newer(tour: EditedTour): TourDraft | null;
  /** The last drawn first, each with an id of its own. */
  list(options?: { readonly without?: EditedTour }): Promise<readonly KeptDraft[]>;
  /** Nothing is lost with a tour for as long as it is just as a file brought it. */
  noteFile(doc: TourDocument): void;
  /** Still just so, or again. */
  isFile(doc: TourDocument): boolean;
  /** Before a step makes another document of it. */
  follow(tour: EditedTour): void;
  /** A step back or forth has led to it from another one. That counts as drawing: a newer version may stand for it. */
  choose(tour: EditedTour): void;
  /**
   * It takes the place of the stored one that it was read from, and not of one that merely has its id: a shared tour
   * that is edited a second time, or an older file of one's own. False when the device has no room for it.
   */
  write(tour: EditedTour): Promise<boolean>;
  remove(kept: KeptDraft): Promise<void>;
}

/** The last one, and those that the database doesn't have yet. */
const DRAFT_KEY = 'velmora.route.draft';
const KEPT_KEY = 'velmora.route.drafts';
/** Of what this tab drew last. */
const OWN_KEY = 'velmora.route.own';
const MOST_SPARE = 5;
/** A window that was left open while a tour was drawn on in more visits than these goes on with its own. */
const MOST_BEFORE = 12;

interface Drawing {
  key: string;
  /** When a hand last changed it: whoever only looks at it makes it no newer. 0 for unknown. */
  at: number;
  after: readonly DraftMark[];
  /** Its `handKey` when it was last written. */
  made: string;
  /** Others have it under this key: the next change makes it a drawing of its own. */
  isShared: boolean;
  /** Just as a file brought it. */
  isFile: boolean;
}

const isUpTo = (old: DraftMark, mark: DraftMark): boolean =>
  old.key === mark.key && old.at <= mark.at;

const before = ({ after }: Pick<StoredDraft, 'after'>): readonly DraftMark[] =>
  [after ?? []].flat();

/** The drawing itself, at that moment or earlier, or what it went on from. */
const isPartOf = (old: DraftMark, drawing: DraftMark & Pick<StoredDraft, 'after'>): boolean =>
  [drawing, ...before(drawing)].some((mark) => isUpTo(old, mark));

/** The newest first, and of each drawing that one alone. */
function standing(drafts: readonly StoredDraft[]): readonly StoredDraft[] {
  const byKey = new Map([...drafts].sort((a, b) => a.at - b.at).map((each) => [each.key, each]));
  const all = [...byKey.values()].sort((a, b) => b.at - a.at);
  const replaced = all.flatMap(before);
  return all.filter((old) => !replaced.some((mark) => isUpTo(old, mark)));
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
  const after = [value.after].flat().flatMap((each) => markIn(each) ?? []);
  return { ...mark, after, isSpare: value.isSpare === true, text };
}

export function createDrafts(
  { local, tab, nowMs, random }: Pick<Runtime, 'local' | 'tab' | 'nowMs' | 'random'>,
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
  let own = { key: '', at: 0, text: '' };
  /** The last state of each drawing, until its turn comes. */
  const waiting = new Map<string, StoredDraft>();
  let turn = Promise.resolve(true);

  /** As the storage or a file has brought them: a document may come into the editor more than once. */
  const origins = new WeakMap<TourDocument, Partial<Drawing>>();
  const drawings = new Map<symbol, Drawing>();

  const isShelved = ({ key, at }: DraftMark) => at <= (shelved.get(key) ?? -1);
  const keptHere = () => listOf(parsed(local.read(KEPT_KEY) ?? '')).flatMap(storedIn);

  function lastHere(): readonly StoredDraft[] {
    const drafts = [storedIn(parsed(local.read(DRAFT_KEY) ?? ''))].flat();
    for (const { at } of drafts) latestMs = Math.max(latestMs, at);
    return drafts;
  }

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
    for (const { key, at } of drafts.flatMap((draft) => [draft, ...before(draft)])) {
      shelved.set(key, Math.max(at, shelved.get(key) ?? 0));
      latestMs = Math.max(latestMs, at);
    }
    const kept = keptHere();
    if (kept.some(isShelved)) keepHere(kept.filter((draft) => !isShelved(draft)));
  }

  /** What was drawn last has its own place. False also where there is no room for what has to leave it. */
  function writeHere(draft: StoredDraft): boolean {
    let latest = draft;
    if (!isUpTo(own, draft) || local.read(DRAFT_KEY) !== own.text) {
      const [first, ...others] = standing([...keptHere(), ...lastHere(), draft]);
      if (!keepHere(others.filter((each) => !isShelved(each)))) return false;
      latest = first;
    }
    const isWritten = local.write(DRAFT_KEY, latest.text);
    if (isWritten) own = latest;
    return isWritten;
  }

  async function putOnShelf(drafts: readonly StoredDraft[]): Promise<boolean> {
    const replaced = drafts.flatMap(before);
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
    if (isUpTo(waiting.get(draft.key) ?? draft, draft)) waiting.set(draft.key, draft);
    turn = turn.then((wasKept) => {
      if (!waiting.size) return wasKept;
      const drafts = standing([...keptHere(), ...waiting.values()]);
      waiting.clear();
      return putOnShelf(drafts);
    });
    return turn;
  }

  function drawingOf({ doc, key }: EditedTour): Drawing {
    const drawing = drawings.get(key) ?? {
      key: drawUuid(random),
      at: 0,
      after: [],
      made: '',
      isShared: false,
      isFile: false,
      ...origins.get(doc),
    };
    drawings.set(key, drawing);
    return drawing;
  }

  function renew(drawing: Drawing): void {
    const { key, at, after, isShared } = drawing;
    if (isShared) {
      drawing.key = drawUuid(random);
      drawing.after = [...after, { key, at }].slice(-MOST_BEFORE);
    }
    if (local.read(DRAFT_KEY) !== own.text) lastHere(); // others may have a clock that is ahead
    latestMs = Math.max(nowMs(), latestMs + 1);
    Object.assign(drawing, { at: latestMs, isShared: false });
  }

  function handOut(stored: StoredDraft): TourDraft | null {
    const draft = draftIn(stored.text);
    if (!draft) return null;
    const { key, at, isSpare: isFile } = stored;
    const made = handKey(draft.doc);
    origins.set(draft.doc, { key, at, after: before(stored), made, isShared: true, isFile });
    return draft;
  }

  function isFile(doc: TourDocument): boolean {
    const { made, isFile = false } = origins.get(doc) ?? {};
    return isFile && made === handKey(doc);
  }

  return {
    isFile,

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
        if (draft) return draft;
      }
      return null;
    },

    isOwnBeside({ doc }) {
      const mine = markIn(parsed(tab.read(OWN_KEY) ?? ''));
      const { key = '', at = 0, after = [] } = origins.get(doc) ?? {};
      return mine !== undefined && !isPartOf(mine, { key, at, after });
    },

    newer(tour) {
      const mine = drawingOf(tour);
      const later = standing([...lastHere(), ...keptHere()]).find(
        (each) => isPartOf(mine, each) && !isUpTo(each, mine),
      );
      const draft = later ? handOut(later) : null;
      const isSame = draft?.doc.velmora.id === tour.doc.velmora.id;
      return isSame && !isBlank(draft.doc) ? draft : null;
    },

    async list({ without } = {}) {
      const shelvedNow = await shelf.list().catch(() => []);
      const all = standing([...shelvedNow, ...lastHere(), ...keptHere()]);
      const current = without && drawingOf(without);
      const ids = new Set([without?.doc.velmora.id]);
      const kept = new Map<string, KeptDraft>();
      const spare = spareOf(all);
      // A file may be the same as a drawing, but never stands for it.
      for (const stored of [...drawnOf(all), ...spare]) {
        const draft = handOut(stored);
        if (!draft || isBlank(draft.doc) || (current && isPartOf(stored, current))) continue;
        const { key, at } = stored;
        const { made = '' } = origins.get(draft.doc)!;
        const same = kept.get(made);
        if (!same && spare.indexOf(stored) >= MOST_SPARE) continue;
        kept.set(made, {
          // Earlier versions of the page noted no time.
          draft,
          atMs: at || Date.parse(draft.doc.velmora.updated) || 0,
          ...same,
          marks: [...(same?.marks ?? []), { key, at }, ...before(stored)],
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

    noteFile(doc) {
      origins.set(doc, { ...origins.get(doc), made: handKey(doc), isFile: true });
    },

    follow: drawingOf,

    choose(tour) {
      renew(drawingOf(tour));
    },

    async write(tour) {
      const { doc, start } = tour;
      const drawing = drawingOf(tour);
      const made = handKey(doc);
      const isChanged = made !== drawing.made;
      if (isChanged) Object.assign(drawing, { made, isFile: isFile(doc) });
      if (isChanged && !drawing.isFile && !isBlank(doc)) keepStored();
      if (isChanged || !drawing.at) renew(drawing);
      const { key, at, after } = drawing;
      const isSpare = isBlank(doc) || drawing.isFile;
      const noted = { key, at, after, isSpare };
      const draft = { ...noted, text: JSON.stringify({ ...noted, doc, start }) };
      if (isSpare) tab.remove(OWN_KEY);
      else tab.write(OWN_KEY, JSON.stringify({ key, at }));
      const isHere = writeHere(draft);
      return (await shelve(draft)) || (isHere && !hasDatabase);
    },

    async remove({ marks }) {
      const isGone = (stored: StoredDraft) => marks.some((mark) => isUpTo(stored, mark));
      if (lastHere().some(isGone)) local.remove(DRAFT_KEY);
      keepHere(keptHere().filter((stored) => !isGone(stored)));
      if (recalled && isGone(recalled)) recalled = undefined;
      if (marks.some((mark) => mark.key === markIn(parsed(tab.read(OWN_KEY) ?? ''))?.key)) {
        tab.remove(OWN_KEY);
      }
      await turn; // or what is still being written would come back
      await shelf.change([], marks).catch(() => {}); // without a database there is nothing in it
    },
  };
}
