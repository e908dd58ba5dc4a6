// The tour that a person is drawing, kept on the device, and the last ones that another took the place of.
import { isRecord, listOf } from '../../core/foreign-json.ts';
import type { Runtime } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { isPosition } from '../../route/document/position.ts';
import { legs, strokes } from '../../route/document/read.ts';
import { isSameWork, versionId } from '../../route/document/same-tour.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { validate } from '../../route/document/validate.ts';
import { soundTour } from './sound-tour.ts';

const DRAFT_KEY = 'velmora.route.draft';
const KEPT_KEY = 'velmora.route.drafts';
const MOST_KEPT = 5;

export interface TourDraft {
  readonly doc: TourDocument;
  /** Where a tour without legs begins. */
  readonly start: LonLat | null;
}

type Device = Pick<Runtime, 'local'>;

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/** Null for anything that is no tour: what others left in the storage opens nothing. */
function draftOf(value: unknown): TourDraft | null {
  if (!isRecord(value) || !isRecord(value.doc) || validate(value.doc).length) return null;
  const { doc, start } = value;
  return {
    doc: soundTour(doc as unknown as TourDocument),
    start: isPosition(start) ? start : null,
  };
}

export const readDraft = ({ local }: Device): TourDraft | null =>
  draftOf(parse(local.read(DRAFT_KEY)));

/** The newest first. */
export const keptDrafts = ({ local }: Device): readonly TourDraft[] =>
  listOf(parse(local.read(KEPT_KEY)))
    .map(draftOf)
    .filter((draft) => draft !== null);

/**
 * Puts the stored draft beside those that were kept, unless this tour has all of it. What another tab has made of the
 * same tour is a tour of its own.
 */
function keepDraft(device: Device, takenBy: TourDocument): void {
  const draft = readDraft(device);
  if (!draft || (!legs(draft.doc).length && !strokes(draft.doc).length)) return;
  if (isSameWork(draft.doc, takenBy)) return;
  const { velmora } = draft.doc;
  if (velmora.id === takenBy.velmora.id) velmora.id = versionId(velmora.id);
  const others = keptDrafts(device).filter(
    ({ doc }) => doc.velmora.id !== velmora.id && !isSameWork(doc, draft.doc),
  );
  let kept = [draft, ...others].slice(0, MOST_KEPT);
  // A full storage keeps fewer of them rather than none.
  while (kept.length && !device.local.write(KEPT_KEY, JSON.stringify(kept))) {
    kept = kept.slice(0, -1);
  }
}

/** What this page wrote last, or goes on from. While it stands there no draft is lost, and none needs to be read. */
let known = { id: '', text: '' };

/**
 * Another tour is drawn from now on. Later drafts of it may go over the stored one if that is this very tour, and not
 * if it is only where both began: a shared tour that is edited a second time.
 */
export function continueDraft(device: Device, doc: TourDocument): void {
  const draft = readDraft(device);
  const { id } = doc.velmora;
  const isStored = draft?.doc.velmora.id === id && isSameWork(draft.doc, doc);
  known = { id, text: (isStored && device.local.read(DRAFT_KEY)) || '' };
}

/** A draft that another tab has written meanwhile joins the kept ones first. */
export function writeDraft(device: Device, { doc, start }: TourDraft): boolean {
  const { id } = doc.velmora;
  if (id !== known.id || device.local.read(DRAFT_KEY) !== known.text) keepDraft(device, doc);
  const text = JSON.stringify({ doc, start });
  const isWritten = device.local.write(DRAFT_KEY, text);
  if (isWritten) known = { id, text };
  return isWritten;
}
