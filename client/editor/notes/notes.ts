// The room of the tour editor for notes: one draws around or along something on the map, and writes what it is.
import './notes.css';
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { Draped, type DrapedOptions } from '../../ground/draped/draped.ts';
import type { DrapedPoly } from '../../ground/draped-line.ts';
import {
  addNote,
  noteAnchor,
  noteShape,
  notes,
  removeNote,
  setNoteText,
} from '../../route/document/notes.ts';
import { byId } from '../../route/document/read.ts';
import type { TourNote } from '../../route/document/types.ts';
import { lonsAndLats } from '../../route/line/polyline.ts';
import { createDrawnGround } from '../map/drawn-ground.ts';
import type { EditorContext, TourNotes } from '../rooms.ts';
import { createNoteBox } from './note-box.ts';
import { createNoteLabels } from './note-labels.ts';
import {
  isLoop,
  lengthPx,
  NOTE,
  nextSelected,
  noteAt,
  ringAround,
  type ScreenPoint,
} from './note-rules.ts';

/** Unlike any way to travel. */
const PLAIN = 0xf87171;
const LIT = 0xfecaca;
const DASHED = 1;
const LIT_WIDTH = 1.6;
const SAID_MS = 2200;
const SHOWN_FROM_M = 1800;
const LOOK: DrapedOptions = { color: PLAIN, width: 3.2 };

interface Stroke {
  readonly pointer: number;
  readonly screen: ScreenPoint[];
  readonly ground: LonLat[];
}

/** Drawn, and waiting for its text. */
interface Drawing {
  readonly pts: readonly LonLat[];
  readonly area: boolean;
}

/** The note that it would become. */
const featureOf = ({ pts, area }: Drawing): TourNote => ({
  type: 'Feature',
  id: '',
  geometry: area
    ? { type: 'Polygon', coordinates: [[...pts, pts[0]]] }
    : { type: 'LineString', coordinates: [...pts] },
  properties: { velmora: 'note', text: '', t: '' },
});

const polyOf = (pts: readonly LonLat[], isLit: boolean): DrapedPoly => ({
  ...lonsAndLats(pts),
  color: isLit ? LIT : PLAIN,
  wmul: isLit ? LIT_WIDTH : 1,
  dash: isLit ? 0 : DASHED,
  halo: true,
});

export function createNotes(ctx: EditorContext): TourNotes {
  const { host, rooms, state } = ctx;
  const { heightAt } = createDrawnGround(host);

  function makeLayer(): Draped {
    const layer = new Draped(host.scene, { ...LOOK, fog: { ts: host.ts, near: 1, far: 1.12 } });
    layer.outline.renderOrder = 7;
    layer.core.renderOrder = 8;
    return layer;
  }
  const layers = { settled: makeLayer(), live: makeLayer() };
  const both = Object.values(layers);

  let stroke: Stroke | null = null;
  let drawing: Drawing | null = null;
  /** The note whose text is being changed. */
  let edited: string | null = null;
  let selected: string | null = null;
  let hovered: string | null = null;
  let pointed: string | null = null;
  let docId = '';
  let written = '';
  let cancelLinger: (() => void) | undefined;

  const shown = () => selected ?? pointed ?? hovered;
  const groundAt = (x: number, y: number): LonLat | null => {
    const hit = host.pick(x, y);
    return (hit && host.frame()?.toGeo(hit.x, hit.z)) ?? null;
  };
  const noteOf = (id: string) => notes(state.doc).find((note) => note.id === id);

  function lay(layer: Draped, polys: readonly DrapedPoly[]): void {
    if (polys.length) layer.setData(polys, []);
    else layer.clear();
    const frame = host.frame();
    if (frame && polys.length) layer.place(frame, heightAt);
    host.poke();
  }

  function drawLive(): void {
    const pts = stroke?.ground ?? (drawing && noteShape(featureOf(drawing))?.pts) ?? [];
    lay(layers.live, pts.length > 1 ? [polyOf(pts, false)] : []);
  }

  function draw(): void {
    const { doc } = state;
    if (doc.velmora.id !== docId) {
      docId = doc.velmora.id;
      drop();
    }
    const all = notes(doc);
    const has = (id: string | null) => all.some((note) => note.id === id);
    if (edited && !has(edited)) closeBox();
    if (selected && !has(selected)) selected = null;
    const lit = shown();
    const now = JSON.stringify([
      all.map(({ id, geometry, properties }) => [id, geometry, properties.text]),
      [lit, selected, state.active],
    ]);
    if (now === written) return;
    written = now;
    lay(
      layers.settled,
      all.map((note) => polyOf(noteShape(note)!.pts, note.id === lit)),
    );
    labels.draw(
      all.flatMap((note, i) => {
        const text = note.properties.text.trim();
        const at = noteAnchor(note);
        if (!text || !at) return [];
        const isOn = note.id === lit;
        return {
          id: note.id,
          number: i + 1,
          text,
          at,
          isOn,
          canEdit: isOn && note.id === selected && state.active,
        };
      }),
    );
    place();
  }

  const place = () =>
    labels.place((at) => (rooms.route.isSeen(at) ? rooms.route.toScreen(...at) : null));

  function closeBox(): void {
    edited = null;
    box.close();
  }

  /** What is half made goes; answers whether there was anything. */
  function drop(): boolean {
    const wasAtWork = Boolean(stroke || drawing || box.isOpen);
    stroke = null;
    drawing = null;
    closeBox();
    if (wasAtWork) drawLive();
    return wasAtWork;
  }

  function edit(id: string): void {
    const note = noteOf(id);
    if (!note || !state.active || stroke) return;
    drop();
    edited = id;
    const at = noteAnchor(note);
    box.open(t('Note'), note.properties.text, true, at ? rooms.route.toScreen(...at) : null);
  }

  function select(id: string | null): void {
    selected = id && byId(state.doc, id) ? id : null;
    draw();
    host.onSummary();
  }

  function done(): void {
    ctx.changed();
    draw();
    if (state.tool === 'note') rooms.panel.setTool('paint');
  }

  const labels = createNoteLabels({
    canvas: host.canvas,
    point(id) {
      pointed = id;
      draw();
    },
    toggle: (id) => select(nextSelected(selected, id)),
    select,
    edit,
  });
  const box = createNoteBox({
    save(text) {
      const { doc } = state;
      if (edited) {
        const id = edited;
        if (noteOf(id)?.properties.text !== text) {
          rooms.history.record({ isNote: true });
          setNoteText(doc, id, text);
        }
      } else if (drawing) {
        rooms.history.record({ isNote: true });
        addNote(doc, { coords: drawing.pts, area: drawing.area, text });
      }
      drop();
      done();
    },
    remove() {
      if (!edited) return;
      rooms.history.record({ isNote: true });
      removeNote(state.doc, edited);
      drop();
      done();
    },
    cancel() {
      drop();
      if (state.tool === 'note') rooms.panel.setTool('paint');
    },
  });

  // A page that is out of sight may never come back: what is written by then is kept, and can be written on.
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState !== 'hidden') return;
    const id = edited;
    if (box.finish()) edit(id ?? notes(state.doc).at(-1)!.id);
  });

  function hitAt(x: number, y: number): string | null {
    const all = notes(state.doc);
    if (!all.length) return null;
    const drawn = all.map((note) => ({ id: note.id, ...noteShape(note)! }));
    const px = NOTE.HIT_PX * (state.touchSeen ? 2 : 1);
    return noteAt(drawn, groundAt(x, y), [x, y], rooms.route.toScreen, px);
  }

  return {
    draw,
    select,

    get selected() {
      return selected;
    },

    begin({ clientX: x, clientY: y, pointerId }) {
      // Whoever presses beside the box has written enough.
      if (box.finish()) return true;
      const at = groundAt(x, y);
      if (!at) return false;
      drop();
      stroke = { pointer: pointerId, screen: [[x, y]], ground: [at] };
      drawLive();
      return true;
    },

    move({ clientX: x, clientY: y, pointerId }) {
      if (stroke?.pointer !== pointerId) return false;
      const { screen, ground } = stroke;
      const [lastX, lastY] = screen[screen.length - 1];
      const isStep = Math.hypot(x - lastX, y - lastY) >= NOTE.STEP_PX;
      const at = isStep && screen.length < NOTE.MAX_PTS ? groundAt(x, y) : null;
      if (!at) return true;
      screen.push([x, y]);
      ground.push(at);
      drawLive();
      return true;
    },

    end(event, isCancelled = false) {
      if (!stroke || (event && event.pointerId !== stroke.pointer)) return false;
      const { screen, ground } = stroke;
      stroke = null;
      // Most people press once where the note is to stand, and begin to write.
      const isPress = screen.length < 2 || lengthPx(screen) < NOTE.MIN_PX;
      const around = isPress ? ringAround(screen[0]).map((at) => groundAt(...at)) : [];
      const ring = around.filter((at) => at !== null);
      if (isCancelled || (isPress && ring.length < 3)) {
        if (!isCancelled) host.toast(t('Draw around or along what the note is about'), SAID_MS);
        drawLive();
        return true;
      }
      drawing = isPress ? { pts: ring, area: true } : { pts: ground, area: isLoop(screen) };
      drawLive();
      const title = drawing.area ? t('Note on this area') : t('Note on this line');
      const at = noteAnchor(featureOf(drawing));
      box.open(title, '', false, at ? rooms.route.toScreen(...at) : null);
      return true;
    },

    hoverAt(at) {
      const hit = at && !stroke ? hitAt(...at) : null;
      cancelLinger?.();
      if (hit === hovered) return hit;
      if (hit || !hovered) {
        hovered = hit;
        draw();
      } else {
        cancelLinger = host.runtime.after(NOTE.LINGER_MS, () => {
          hovered = null;
          draw();
        });
      }
      return hit;
    },

    tap(x, y) {
      const hit = hitAt(x, y);
      const next = nextSelected(selected, hit);
      if (next !== selected) select(next);
      return hit !== null;
    },

    show(id) {
      const note = noteOf(id);
      const at = note && noteAnchor(note);
      if (!at) return false;
      select(id);
      host.show(at, SHOWN_FROM_M);
      return true;
    },

    escape() {
      if (drop()) return true;
      if (!selected) return false;
      select(null);
      return true;
    },

    leave: () => void (box.finish() || drop()),

    frame(...view) {
      for (const layer of both) layer.frame(...view);
      place();
    },

    redrape() {
      if (both.map((layer) => layer.redrape(heightAt)).includes(true)) host.poke();
    },

    relocate() {
      written = '';
      draw();
      drawLive();
    },
  };
}
