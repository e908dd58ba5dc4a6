// The room of the tour editor that tells the tour, and holds all of its controls.
import { cssColour } from '../../extras/swatch.ts';
import './travel-icons.css';
import './panel.css';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDist, fmtDuration, fmtH } from '../../core/language/measures.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { TEXT_FIELDS } from '../../core/text-fields.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { noteShape, notes } from '../../route/document/notes.ts';
import { hasGaps, path } from '../../route/document/path.ts';
import { isBlank, legs } from '../../route/document/read.ts';
import { setTitle, titleIsAuto } from '../../route/document/title.ts';
import type { TourLeg } from '../../route/document/types.ts';
import type { NoteDrawing } from '../../route/profile/notes-along.ts';
import { type PathStatsRecord, pathStats } from '../../route/stats/path-stats.ts';
import { liveLegs, ownCount } from '../../route/strokes/anchors.ts';
import { gapsNote, groundNote } from '../../tour/view/ground-note.ts';
import { isGroundUnread } from '../checks/unsearched.ts';
import { keptWords } from '../document/kept-words.ts';
import { chooseTour } from '../files/choose-tour.ts';
import { createHazards } from '../hazards/hazards.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { EditorContext, EditorPanel } from '../rooms.ts';
import { type EditorTool, variantOfBrush } from '../state.ts';
import { createBrushes } from './brushes.ts';
import { dayHeading, dayNumbers, liftTickets } from './day-numbers.ts';
import { createLiftLines } from './lift-lines.ts';
import { createMapTools } from './map-tools.ts';
import { createPanelFrame } from './panel-frame.ts';
import { createPhoneSheet } from './phone-sheet.ts';
import { createRouteList } from './route-list.ts';
import { createTourStrip, OWNER } from './tour-strip.ts';
import { uncoverRoute } from './uncover-route.ts';
import { createVariantRow } from './variant-row.ts';

const TOOLS: readonly EditorTool[] = ['paint', 'click', 'split', 'note'];
/** They go with the panel, which alone knows where the focus came from. */
const BESIDE = '#teMapTools, #profileStrip';

export function createPanel(ctx: EditorContext): EditorPanel {
  const { host, rooms, state } = ctx;
  const { classList } = document.body;
  const brushes = createBrushes(state);
  const variantRow = createVariantRow(ctx);
  const hazards = createHazards(host.danger, host.runtime);
  const frame = createPanelFrame(host.panel, variantRow.el, hazards.el);
  const lifts = createLiftLines(ctx, brushes);
  const isEmpty = () => !state.start && isBlank(state.doc);
  const tools = createMapTools(ctx, brushes, {
    undo: () => rooms.history.undo(),
    clear,
    isEmpty,
  });
  const hasRoute = () => legs(state.doc).length > 0;
  const sheet = createPhoneSheet(frame, host.strip.el, {
    clock: host.runtime,
    isOpen: () => state.active,
    hasRoute,
    onRaised() {
      // Whoever paints on has the map in hand.
      if (!rooms.brush.active && !state.handBusy) uncoverRoute(ctx);
    },
  });
  const strip = createTourStrip(ctx, { resized: sheet.layout, variantWords: variantRow.words });
  const colourOf = (leg: TourLeg) => cssColour(rooms.route.colourOf(leg));
  const drawList = createRouteList(ctx, {
    list: frame.legs,
    lifts,
    colourOf,
    setCondition: variantRow.setCondition,
  });
  let busyText = '';
  let publishing: HTMLButtonElement | null = null;
  /** Said and asked once for each tour. */
  const said = new Set<string>();
  const isNews = (what: string) => {
    const key = `${state.doc.velmora.id}:${what}`;
    return !said.has(key) && said.add(key) !== undefined;
  };

  /** Without room for it, another message has said so. */
  async function tellKept(): Promise<void> {
    const isKept = await host.drafts.write(state);
    if (isKept) host.toast(keptWords());
  }

  function clear(): void {
    if (isEmpty()) return;
    if (hasRoute() && !rooms.onShow.isUntouched()) void tellKept();
    rooms.history.replace({ doc: newRoute() });
    rooms.route.drawPaint();
    ctx.changed();
    sheet.setState('line'); // there is no profile to show
  }

  function howToPaint(): string {
    if (state.penSeen) return t('Draw with the pen');
    return t(state.touchSeen ? 'Long-press the map and paint' : 'Hold Space and paint on the map');
  }

  function hintOf(): string {
    if (state.tool === 'split') return t('Click on route A at that point (Esc to give up).');
    if (state.tool === 'note') {
      return t('Draw around or along what the note is about, then type it (Esc to give up).');
    }
    if (state.tool === 'click') {
      return t('Click point after point; Alt + click draws a straight line.');
    }
    if (!hasRoute() && !state.start) return ''; // the list says how to begin
    if (hasRoute() && !liveLegs(state.doc, ownCount(state.doc)).length) {
      const fixed = t(
        'This route can’t be bent. A goes on from its end, B from any other place, such as a hut or a summit.',
      );
      return `${fixed} ${howToPaint()}.`;
    }
    if (state.penSeen) {
      return t(
        'Draw with the pen, move the map with a finger; hold the pen still on the route to bend it.',
      );
    }
    if (state.touchSeen) {
      return t(
        'Long-press and drag to paint (or turn the brush on); long-press the route to bend it; two-finger tap undoes.',
      );
    }
    return t('Hold Space and drag over where you want to go; drag the route itself to bend it.');
  }

  function renderTools(): void {
    const { active, tool } = state;
    for (const each of TOOLS) classList.toggle(`te-${each}`, active && each === tool);
    classList.toggle('touring', active);
    classList.toggle('te-touch', active && state.touchSeen);
    frame.hint.textContent = hintOf();
    frame.hint.hidden = !frame.hint.textContent;
    frame.undo.disabled = !rooms.history.undoSteps;
    tools.render();
    variantRow.render();
  }

  function renderLine(way: PathStatsRecord | null): void {
    const { line } = frame;
    if (busyText) line.replaceChildren(busyText);
    else if (way) {
      const rest = [fmtH(way.humanUp, true), fmtDist(way.length)];
      line.replaceChildren(h('b', '', fmtDuration(way.seconds)), ` · ${rest.join(' · ')}`);
    } else {
      line.replaceChildren(howToPaint());
    }
  }

  let stats: PathStatsRecord | null = null;

  function renderNumbers(way: readonly TourLeg[], sampled: readonly SampledRoute[]): void {
    stats = sampled.length ? pathStats(sampled.map((leg) => leg.stats)) : null;
    const numbers = stats ? dayNumbers(stats, host.since(), isGroundUnread(sampled)) : [];
    const tiles = numbers.map(([label, value], i) =>
      h('div', '', h('small', '', label), h('b', i ? '' : 'hi', value)),
    );
    if (tiles[0]) tiles[0].title = t('estimate, DAV rule: 350 m up or 4 km an hour');
    const lack = [groundNote(stats?.coverage ?? 1), gapsNote(hasGaps(way))];
    frame.lack.replaceChildren(...lack.filter((note) => note !== null));
    frame.totals.replaceChildren(...tiles);
    frame.tickets.textContent = stats ? liftTickets(stats, host.passOn) : '';
    frame.day.hidden = !stats;
    frame.day.textContent = dayHeading(state.doc, state.vid);
    frame.credit.hidden = !stats;
    renderLine(stats);
  }

  /** What is still being read can be written once it is there. */
  function renderFiles(): void {
    const isNothing = !hasRoute() && !rooms.reading.isRunning;
    for (const button of [frame.gpx, frame.save, frame.publish]) {
      button.disabled = isNothing || button === publishing;
    }
  }

  function showTitle(): void {
    const { title } = frame;
    const isAuto = titleIsAuto(state.doc);
    if (title !== document.activeElement) title.value = state.doc.velmora.title;
    frame.fitTitle();
    title.title = isAuto
      ? rooms.title.tip || t('Named from the route as you draw it. Type a name to keep your own.')
      : t('Your own name for this tour. Clear the box and the route names it again.');
  }

  const drawings = (): NoteDrawing[] =>
    notes(state.doc).map((note) => ({
      id: note.id,
      text: note.properties.text,
      ...noteShape(note)!,
    }));

  /** For paper, where no sign on the map can be asked: also of those far from any leg. */
  function renderNotes(all: readonly NoteDrawing[]): void {
    frame.notes.hidden = !all.length;
    const told = all.map(({ text }) => h('p', '', text?.trim() || '…'));
    frame.notes.replaceChildren(h('h3', '', t('Notes')), ...told);
  }

  function render(): void {
    if (!state.active && !state.viewing) {
      strip.release();
      return;
    }
    const { doc, vid } = state;
    const read = new Map(legs(doc).map((leg) => [leg, rooms.legs.sample(leg)]));
    const way = path(doc, vid);
    const sampled = way.map((leg) => read.get(leg)!);
    const marks = drawings();
    if (state.active) {
      showTitle();
      renderTools();
      drawList(way, marks, (leg) => read.get(leg)!);
      renderNotes(marks);
      renderNumbers(way, sampled);
      renderFiles();
      hazards.update(sampled);
      if (classList.contains('te-bare') === hasRoute()) sheet.layout();
    }
    strip.render({ way, sampled, notes: marks, colourOf });
    host.onSummary();
  }

  /** The focus rests where the space key paints, and neither types nor presses. */
  const rest = () => frame.head.focus({ preventScroll: true });

  host.danger.onLanded(render);
  onUnits(render);
  frame.close.addEventListener('click', (event) => {
    event.stopPropagation(); // any other close button closes all sheets
    host.onClose();
  });
  // Out of a text first, and only then out of the editor.
  host.panel.addEventListener('keydown', (event) => {
    const { key, target } = event;
    const isTyping = target instanceof HTMLElement && target.matches(TEXT_FIELDS);
    if (key !== 'Escape' || !isTyping) return;
    event.preventDefault();
    rest();
  });
  frame.undo.addEventListener('click', () => rooms.history.undo());
  frame.title.addEventListener('input', () => {
    const { title } = frame;
    setTitle(state.doc, title.value.replace(/[\r\n]+/g, ' '));
    showTitle();
    rooms.history.saveDraft();
  });
  frame.title.addEventListener('change', () => void rooms.title.renew({ isForced: true }));
  frame.title.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    rest();
  });
  frame.open.addEventListener('click', () => void chooseTour(ctx, () => frame.file.click()));
  frame.file.addEventListener('change', () => {
    const [file] = frame.file.files ?? [];
    frame.file.value = '';
    if (file) void rooms.files.open(file);
  });
  frame.save.addEventListener('click', () => void rooms.files.save());
  frame.gpx.addEventListener('click', () => void rooms.files.exportGpx());
  frame.publish.addEventListener('click', async () => {
    const { publish } = frame;
    publishing = publish;
    publish.textContent = t('Publishing…');
    renderFiles();
    await rooms.files.publish();
    publishing = null;
    publish.textContent = t('Publish tour');
    renderFiles();
  });

  function setTool(tool: EditorTool): void {
    state.tool = tool;
    if (tool !== 'paint') rooms.hand.hoverClear();
    if (tool !== 'note') rooms.notes.leave();
    renderTools();
  }

  /** Below a variant's own row the list may begin far down. A phone's sheet stays as it is. */
  function showFork(): void {
    if (classList.contains('te-phone')) return;
    frame.legs.querySelector('.pg-fork')?.scrollIntoView({ block: 'nearest' });
  }

  return {
    render,
    showTitle,
    setTool,

    busy(text) {
      busyText = text;
      frame.busy.hidden = !text;
      frame.legs.classList.toggle('te-waits', text !== '');
      frame.busyText.textContent = text;
      renderLine(stats);
      renderFiles();
      // A stroke can be taken back while its way is still looked for.
      frame.undo.disabled = !rooms.history.undoSteps;
      tools.render();
    },

    announce(key, text) {
      if (isNews(key)) host.toast(text);
    },

    selectBrush(brush) {
      state.brush = brush;
      if (brush === 'B') brushes.reveal();
      const vid = variantOfBrush(state);
      const isOther = vid !== state.vid;
      if (isOther) Object.assign(state, { vid, sel: null });
      setTool('paint');
      if (isOther) {
        ctx.changed();
        showFork();
      }
      const { isBehind, isRunning } = rooms.reading;
      if (vid !== 'main' && isBehind && !isRunning) void rooms.reading.rebuild(vid);
    },

    splitAt: variantRow.splitAt,
    showPlace: (metres) => host.strip.cursor(OWNER, metres),

    showFork,

    opened() {
      sheet.setState(hasRoute() ? 'peek' : 'line');
      sheet.layout();
      setTool(state.tool);
      // Opened by the keyboard, or by an address. Its turn comes once the panel has been laid out anyway.
      host.runtime.nextFrame(() => {
        if ([frame.close, host.panel].some((each) => each === document.activeElement)) rest();
      });
    },

    closed() {
      if (document.activeElement?.closest(BESIDE)) rest();
      state.tool = 'paint';
      rooms.notes.leave();
      renderTools();
      sheet.layout();
      render();
    },
  };
}
