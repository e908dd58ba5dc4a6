// Field reports: what somebody saw on the snow, filed for the square of the forecast under the map's cross.
import './reports.css';
import { declared, refCm } from '../core/language/units.ts';
import type { Runtime } from '../core/runtime.ts';
import type { ReportFix, Reports } from '../map/ports/reports.ts';
import type { GroundPoint } from '../spot/spot-reading.ts';
import type { ModelSquare } from '../spot/square-marker.ts';
import { collectDevice } from './device-details.ts';
import type { ReportsHost } from './host.ts';
import type { ReportOutbox } from './outbox/outbox.ts';
import { pointToReport } from './point.ts';
import type { FieldReport, ReportBase } from './record/field-report.ts';
import { makeReport, utcSeconds } from './record/make-report.ts';
import { validate } from './record/validate-report.ts';
import { CM_MAX, NAME_MAX } from './record/words.ts';
import { hold } from './sheet/hold-button.ts';
import { createPaper } from './sheet/paper.ts';
import { createPick } from './sheet/pick.ts';
import { createReceipt } from './sheet/receipt.ts';
import type { Desk, Form, Ground, Receipt, View } from './sheet/view.ts';

const NAME_KEY = 'brelkan.reports.name';
/** The ground is read when the map has held still for so long. */
const REST_MS = 150;
/** How far off a point of the map may be. */
const MAP_ACCURACY_M = 30;
const OFF_THE_GRID = 'Move the cross back onto the map: a report is filed for the square under it';

export interface ReportsParts {
  readonly sheet: HTMLElement;
  readonly body: HTMLElement;
  readonly outbox: ReportOutbox;
  /** There is a server for reports. */
  readonly isSendingOn: boolean;
  readonly runtime: Runtime;
}

/** From the opening of the sheet until it closes. A report that is still being stored then belongs to it. */
interface Visit {
  readonly fix: ReportFix;
  readonly at: GroundPoint;
  /** The square in which the visit began. */
  readonly home: ModelSquare;
  readonly openedMs: number;
  square: ModelSquare;
  ground: Ground;
  isTest: boolean;
  isFiling: boolean;
  receipt: Receipt | null;
}

const isSame = (a: ModelSquare, b: ModelSquare) =>
  a.cell === b.cell && a.col === b.col && a.row === b.row;
const centimetres = (metres: number) => Math.round(metres * 100) / 100;

export function createReports(host: ReportsHost, parts: ReportsParts): Reports {
  const { outbox, runtime, isSendingOn } = parts;
  const paper = createPaper(parts.sheet, parts.body);
  let visit: Visit | null = null;
  let view: View | null = null;
  let cancelRead = () => {};
  let observerName = (runtime.local.read(NAME_KEY) ?? '').slice(0, NAME_MAX);

  function readGround({ fix }: Pick<Visit, 'fix'>, { rect }: ModelSquare): Ground {
    const [x0, z0, x1, z1] = rect;
    const [x, z] = [(x0 + x1) / 2, (z0 + z1) / 2];
    return {
      model: host.modelAt(x, z),
      dem: host.terrainAt(x, z, fix.acc ?? MAP_ACCURACY_M),
      day: host.day(),
    };
  }

  const squareUnderCross = () => {
    const { x, z } = host.target();
    return host.squareAt(x, z);
  };

  function markSquare({ square, at, fix }: Visit): void {
    host.setHighlight(square.rect, { ...at, r: fix.acc ?? 0 });
  }

  function moveTo(now: Visit, square: ModelSquare): void {
    if (isSame(square, now.square)) return;
    now.square = square;
    markSquare(now);
  }

  function readSoon(): void {
    cancelRead();
    cancelRead = runtime.after(REST_MS, () => {
      if (!visit) return;
      const ground = readGround(visit, visit.square);
      // A name that is being typed stays under its keys.
      if (JSON.stringify(ground) === JSON.stringify(visit.ground)) return;
      visit.ground = ground;
      if (view?.groundRead?.()) repaint();
    });
  }

  function repaint(): void {
    if (view && visit) paper.paint(view.build(), visit.isFiling);
  }

  function show(next: View): void {
    view?.leave?.();
    view = next;
    paper.turn();
    repaint();
    next.enter?.();
  }

  function pointOf(now: Visit) {
    const { x, z } = host.target();
    return pointToReport(now.fix, isSame(now.square, now.home), host.geo(x, z));
  }

  function baseOf(now: Visit, nowMs: number): ReportBase {
    const { square, openedMs, ground } = now;
    const { cell, col, row, rect } = square;
    const { product, date, run, depthCm } = ground.model;
    const depth = depthCm === null ? null : Math.round(depthCm);
    return {
      region: host.region(),
      square: {
        cell,
        col,
        row,
        w_m: centimetres(rect[2] - rect[0]),
        h_m: centimetres(rect[3] - rect[1]),
      },
      observer: {
        name: observerName.trim() || null,
        ref_length_cm: refCm(),
        ref_declared: declared(),
      },
      device: collectDevice(),
      session: { opened_utc: utcSeconds(openedMs), open_ms: nowMs - openedMs },
      gps: pointOf(now),
      dem: ground.dem,
      model: {
        product,
        date,
        run,
        // On glaciers the forecast goes deeper than a record may.
        depth_cm: depth !== null && depth <= CM_MAX ? depth : null,
        for_today: ground.day.shownIsToday,
      },
    };
  }

  /** The square, its ground and its number are those of one moment. Null while something is missing. */
  function reportOf(now: Visit, form: Form): FieldReport | null {
    const square = squareUnderCross();
    if (!square) {
      form.error = OFF_THE_GRID;
      return null;
    }
    moveTo(now, square);
    now.ground = readGround(now, square);
    view?.groundRead?.();
    const payload = form.answer();
    if (!payload) return null;
    const nowMs = runtime.nowMs();
    const report = makeReport({ test: now.isTest, base: baseOf(now, nowMs), payload, nowMs });
    const errors = validate(report);
    if (errors.length > 0) throw new Error(errors.join('; '));
    return report;
  }

  async function lasts(): Promise<Receipt['lasts']> {
    const kind = await outbox.backendKind();
    return kind === 'indexeddb' ? 'on' : kind === 'localstorage' ? 'window' : 'page';
  }

  /** The person need not wait for the link. */
  async function send(now: Visit, { id }: FieldReport): Promise<void> {
    try {
      await outbox.flush();
      const isSent = !(await outbox.list()).some((report) => report.id === id);
      if (isSent && now.receipt?.report.id === id) {
        now.receipt = { ...now.receipt, isSent };
        if (visit === now && view === receipt) repaint();
      }
    } catch (error) {
      console.warn('reports could not be sent', error);
    }
    host.announce();
  }

  async function file(form: Form): Promise<void> {
    const now = visit;
    if (!now || now.isFiling) return;
    now.isFiling = true;
    paper.rest(true);
    try {
      const report = reportOf(now, form);
      if (!report) return;
      await outbox.enqueue(report);
      host.announce();
      now.receipt = { report, isSent: false, lasts: await lasts() };
      if (isSendingOn) void send(now, report);
      if (visit === now) show(receipt);
    } catch (error) {
      host.toast(`could not save the report: ${(error as Error).message}`);
    } finally {
      now.isFiling = false;
      if (visit === now) repaint();
    }
  }

  /** Screens are asked for it only during a visit. */
  const current = (): Visit => {
    if (!visit) throw new Error('no report is open');
    return visit;
  };

  const desk: Desk = {
    get fix() {
      return current().fix;
    },
    get ground() {
      return current().ground;
    },
    isSendingOn,
    get isTest() {
      return current().isTest;
    },
    set isTest(is) {
      current().isTest = is;
    },
    get observerName() {
      return observerName;
    },
    set observerName(name) {
      observerName = name.slice(0, NAME_MAX);
      runtime.local.write(NAME_KEY, observerName);
    },
    point: () => pointOf(current()),
    receipt: () => visit?.receipt ?? null,
    show,
    repaint,
    setBig: paper.setBig,
    close: host.closeSheet,
    showToday() {
      host.showToday();
      readSoon();
    },
    toast: host.toast,
    file,
    async amend(detail) {
      const now = current();
      if (!now.receipt) return;
      const report = await outbox.amend(now.receipt.report.id, detail);
      now.receipt = { ...now.receipt, report };
    },
    hold: (button, step) => hold(button, step, runtime),
  };
  const receipt = createReceipt(desk);

  return {
    open(fix, at) {
      const home = host.squareAt(at.x, at.z);
      if (!home) return false;
      const begun = { fix, at, home, square: home, openedMs: runtime.nowMs() };
      visit = {
        ...begun,
        ground: readGround(begun, home),
        isTest: false,
        isFiling: false,
        receipt: null,
      };
      paper.setBig(false);
      host.enter();
      host.openSheet();
      markSquare(visit);
      host.frame(fix.lon, fix.lat);
      show(createPick(desk));
      return true;
    },
    close() {
      if (!visit) return;
      view?.leave?.();
      cancelRead();
      visit = null;
      view = null;
      paper.clear();
      host.leave();
    },
    isOpen: () => visit !== null,
    setBig: paper.setBig,
    onFrame() {
      if (!visit) return;
      host.hold();
      const square = squareUnderCross();
      if (!square) return;
      const { model, day } = visit.ground;
      if (!isSame(square, visit.square)) {
        moveTo(visit, square);
        readSoon();
      } else if (!visit.ground.dem || (!model.res && day.todayPublished)) readSoon();
      view?.onFrame?.();
    },
  };
}
