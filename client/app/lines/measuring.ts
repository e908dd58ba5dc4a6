// Measuring on the map. Its code comes with the first measurement.
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { ScreenPoint } from '../../look/place-in-view.ts';
import type { OverlayManager } from '../../map/ports/extras.ts';
import type { MeasureTool } from '../../neighbours/measure.ts';
import type { LineCursor } from '../../spot/line-cursor.ts';
import type { TileReader } from '../../spot/line-source.ts';
import { fmtSnow } from '../../spot/snow-text.ts';
import type { Measure } from '../../tour/measure/measure-tool.ts';
import type { ShellContext } from '../shell-context.ts';

/**
 * How long bringOut waits before it opens the room a second time, when the bar has come to rest.
 */
const BAR_RESTS_MS = 500;

export function createMeasuring(
  ctx: ShellContext,
  lines: TileReader & LineCursor,
): { measure: MeasureTool; frameMeasure: OverlayManager['frame'] } {
  const { $, S, env, map, mqPhone, neighbours, news, runtime } = ctx;
  // Null until the first load succeeds, so code that may run earlier goes through `tool?.`.
  let tool: Measure | null = null;
  /** Where to measure from once the code is there. */
  let wanted: GroundHit | null = null;
  // Does nothing until bringOut has set a timer, so leavePanel can call it at any time.
  let cancelRoom = () => {};
  // The window's centre is the first guess; bringOut replaces it with the free point that the
  // panel's room reports. The tool gets a function and not the value, so it reads the latest one.
  let middle: ScreenPoint = { x: innerWidth / 2, y: innerHeight / 2 };
  // The device gives the first guess, then the latest pointerdown decides: on a laptop with a
  // touch screen the answer changes between finger and mouse.
  let isTouched = matchMedia('(pointer: coarse)').matches;
  const noteTouch = ({ pointerType }: PointerEvent) => {
    isTouched = pointerType === 'touch';
  };
  // Capturing on the window runs ahead of handlers on the elements, so the tool already knows the
  // kind of pointer when they handle the same press.
  addEventListener('pointerdown', noteTouch, { capture: true, passive: true });

  // A tour that can be edited takes precedence. Otherwise a new one starts at the first end, and
  // goes to the second if that has been set.
  function drawTour(): void {
    if (neighbours.tourView.editTour()) return;
    const { a, b } = tool!.ends();
    if (a) void neighbours.tourEd.startTourAt(a.lon, a.lat, b ? [b.lon, b.lat] : undefined);
  }

  /** From under the panel, and the bar that rides up on it. Until that rests, the picture stays near where it is. */
  function bringOut({ x, z, h }: GroundHit): void {
    const at = S.frame?.toGeo(x, z);
    if (!at) return;
    const open = () =>
      ctx.panelRoom.open($('sheetMeasure'), [...at, h], (free) => {
        middle = free;
        map.poke();
      });
    // Opened at once, then again after 500 ms with the same place. The timer of an earlier call is
    // dropped first, or its older place would pull the picture back.
    open();
    cancelRoom();
    cancelRoom = runtime.after(BAR_RESTS_MS, open);
  }

  /** A tour that is on show has the panel again. */
  function leavePanel(): void {
    // Must come along with the closing: a timer still running would open the room again for a
    // panel that is gone.
    cancelRoom();
    ctx.panelRoom.close($('sheetMeasure'));
    const { isOnShow, renderTourView } = neighbours.tourView;
    if (isOnShow && isOpen($('sheetMeasure'))) renderTourView();
    else ctx.closeSheet('sheetMeasure');
  }

  const getTool = loadOnce(async (): Promise<Measure> => {
    const [{ createMeasure }, { createMeasurePanel }, { profileStrip }] = await Promise.all([
      loadModule(() => import('../../tour/measure/measure-tool.ts')),
      loadModule(() => import('../../tour/measure/measure-panel.ts')),
      loadModule(() => import('../../tour/strip/profile-strip.ts')),
    ]);
    return createMeasure({
      scene: map.scene,
      camera: map.camera,
      canvas: map.canvas,
      clock: runtime,
      // State that changes later is handed over as functions, since the tool outlives the range
      // and day it was made in.
      ground: () => ({ ts: S.ts, frame: S.frame }),
      phone: () => mqPhone.matches,
      touched: () => isTouched,
      poke: map.poke,
      pick: map.hitAt,
      middle: () => middle,
      source: lines.lineSource,
      strip: profileStrip,
      stripSlot: $('measureProfile'),
      cursor: lines.lineCursor,
      fmtSnow,
      pending: lines.linePending,
      since: () => S.since,
      panel: createMeasurePanel({
        body: $('measureBody'),
        head: $('measureHead').querySelector<HTMLElement>('.ttl')!,
        fmtSnow,
        onAgain: () => tool?.start(),
        onTour: drawTour,
        isTourShown: () => neighbours.tourView.isOnShow,
      }),
      onEnd: leavePanel,
    });
  });

  // `wanted` carries the place across the wait. If a second start comes while the code loads, its
  // place overwrites the first; whichever call resumes first takes it, and the other finds null
  // and starts nothing. An end() during the wait clears it too.
  async function begin(hit: GroundHit): Promise<void> {
    wanted = hit;
    try {
      tool ??= await getTool();
    } catch (error) {
      console.warn('the measure tool', error);
      // `wanted` is still set here unless the measurement was ended meanwhile, so this takes the
      // branch of end() that closes the panel without a tool.
      end();
      env.toast(missingPart(S));
      return;
    }
    const from = wanted;
    wanted = null;
    if (from) tool.start(from);
  }

  // While a place waits for its tool, this closes the panel itself; afterwards the tool ends, and
  // has leavePanel as its onEnd. The answer says whether there was anything to end.
  function end(): boolean {
    if (!wanted) return tool?.end() ?? false;
    wanted = null;
    leavePanel();
    return true;
  }

  // Beside a tour, the button of their common panel ends the measurement alone.
  $('measureHead').addEventListener('click', (event) => {
    const isClose = (event.target as Element).closest('.x');
    // end() stands last because it acts: it must run just for the close button, and just beside a
    // tour. Stopping the event keeps the click from listeners further up.
    if (isClose && neighbours.tourView.isOnShow && end()) event.stopPropagation();
  });
  news.range.on('measure', end); // its places are metres in the range's frame
  news.ground.on('measure', ({ hasMoved }) => tool?.redrape(hasMoved));
  lines.onLineLanded(() => tool?.redrape(false));

  return {
    measure: {
      get state() {
        return wanted ? 'picking' : (tool?.state ?? 'idle');
      },
      start(hit) {
        // False tells the caller that no measurement began, and nothing has been opened or closed
        // by then.
        if (!hit || env.reportingMap() || !S.ts) return false;
        bringOut(hit); // before the spot gives its room back, or the picture would slide there and back
        neighbours.spot.closeReadout();
        ctx.openSheet('sheetMeasure');
        void begin(hit);
        return true;
      },
      // While the code loads, a hit counts as taken though nothing is done with it.
      consume: (hit) => wanted !== null || (tool?.consume(hit) ?? false),
      end,
      escape: end,
    },
    frameMeasure: (...view) => tool?.frame(...view),
  };
}
