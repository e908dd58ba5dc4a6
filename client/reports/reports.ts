// Field reports: what somebody saw on the snow, filed for the square of the forecast under the map's cross.
import './reports.css';
import { declared } from '../core/language/units.ts';
import type { Runtime } from '../core/runtime.ts';
import type { Reports } from '../neighbours/reports.ts';
import type { GroundPoint } from '../spot/spot-reading.ts';
import type { ModelSquare } from '../spot/square-marker.ts';
import { collectDevice } from './device-details.ts';
import type { ReportsHost } from './host.ts';
import type { ReportOutbox } from './outbox/outbox.ts';
import { pointToReport } from './point.ts';
import type { FieldReport } from './record/field-report.ts';
import { makeReport } from './record/make-report.ts';
import { validate } from './record/validate-report.ts';
import { NAME_MAX } from './record/words.ts';
import { type Observation, recordBase } from './record-base.ts';
import { hold } from './sheet/hold-button.ts';
import { createPaper } from './sheet/paper.ts';
import { createPick } from './sheet/pick.ts';
import { createReceipt } from './sheet/receipt.ts';
import type { Desk, Form, Ground, Receipt, View } from './sheet/view.ts';

const NAME_KEY = 'brelkan.reports.name';
/** The ground under the cross is read so long after the map has drawn it. */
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
  readonly keeper: Desk['keeper'];
  readonly runtime: Runtime;
}

export interface FilingReports extends Reports {
  /** Waiting reports have been sent: the receipt may still show one of them. */
  noteSent(): Promise<void>;
}

/** From the opening of the sheet until it closes. A report that is still being stored then belongs to it. */
interface Visit extends Observation {
  readonly at: GroundPoint;
  /** The square in which the visit began. */
  readonly home: ModelSquare;
  /** The ground under the cross, and its square. */
  cross: GroundPoint;
  square: ModelSquare;
  ground: Ground;
  isTest: boolean;
  isFiling: boolean;
  receipt: Receipt | null;
}

const isSame = (a: ModelSquare, b: ModelSquare) =>
  a.cell === b.cell && a.col === b.col && a.row === b.row;

export function createReports(host: ReportsHost, parts: ReportsParts): FilingReports {
  const { outbox, runtime, isSendingOn, keeper } = parts;
  const paper = createPaper(parts.sheet, parts.body);
  let visit: Visit | null = null;
  let view: View | null = null;
  let cancelRead: (() => void) | null = null;
  /** The screens from the first to the one on show. */
  let way: readonly string[] = [];
  /** As its arrow does. */
  let goBack: (() => void) | undefined;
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

  function markSquare({ square, at, fix }: Visit): void {
    host.setHighlight(square.rect, { ...at, r: fix.acc ?? 0 });
  }

  /** Follows the cross. False where it has left the forecast: the last square stays. */
  function lookUnderCross(now: Visit): boolean {
    const cross = host.target();
    const square = host.squareAt(cross.x, cross.z);
    if (!square) return false;
    now.cross = cross;
    if (!isSame(square, now.square)) {
      now.square = square;
      markSquare(now);
    }
    return true;
  }

  function readSoon(): void {
    cancelRead ??= runtime.after(REST_MS, () => {
      cancelRead = null;
      if (!visit) return;
      if (paper.isInUse()) {
        readSoon();
        return;
      }
      const ground = readGround(visit, visit.square);
      if (JSON.stringify(ground) === JSON.stringify(visit.ground)) return;
      visit.ground = ground;
      if (view?.groundRead?.()) repaint();
    });
  }

  function repaint(): void {
    if (!view || !visit) return;
    const screen = view.build();
    paper.paint(screen, visit.isFiling);
    const { title, half, back } = screen;
    const name = `${title} ${half}`;
    const before = way.includes(name) ? way.slice(0, way.indexOf(name)) : way;
    way = back ? [...before, name] : [name];
    goBack = back?.go;
    host.keepSteps(way.length - 1);
  }

  function show(next: View): void {
    view?.leave?.();
    view = next;
    paper.turn();
    repaint();
    next.enter?.();
  }

  const pointOf = ({ fix, square, home, cross }: Visit) =>
    pointToReport(fix, isSame(square, home), host.geo(cross.x, cross.z));

  /** The square, its ground and its number are those of one moment. Null while something is missing. */
  function reportOf(now: Visit, form: Form): FieldReport | null {
    if (!lookUnderCross(now)) {
      form.error = OFF_THE_GRID;
      return null;
    }
    now.ground = readGround(now, now.square);
    view?.groundRead?.();
    const payload = form.answer();
    if (!payload) return null;
    const nowMs = runtime.nowMs();
    const base = recordBase(now, {
      point: pointOf(now),
      observerName,
      isDeclared: declared(),
      nowMs,
      region: host.region(),
      device: collectDevice(),
    });
    const report = makeReport({ test: now.isTest, base, payload, nowMs });
    const errors = validate(report);
    if (errors.length > 0) throw new Error(errors.join('; '));
    return report;
  }

  async function noteSent(): Promise<void> {
    const now = visit;
    const filed = now?.receipt;
    if (!filed || filed.isSent) return;
    const isWaiting = (await outbox.list()).some(({ id }) => id === filed.report.id);
    if (isWaiting || now.receipt !== filed) return;
    now.receipt = { ...filed, isSent: true };
    if (visit === now && view === receipt) repaint();
  }

  /** The person need not wait for the link. */
  async function send(): Promise<void> {
    try {
      await outbox.flush();
      await noteSent();
    } catch (error) {
      console.warn('reports could not be sent', error);
    }
    host.announce();
  }

  async function file(form: Form): Promise<void> {
    const now = visit;
    if (!now || now.isFiling) return;
    now.isFiling = true;
    form.error = '';
    paper.rest(true);
    try {
      const report = reportOf(now, form);
      if (!report) return;
      await outbox.enqueue(report);
      host.announce();
      const isKept = (await outbox.backendKind()) !== 'memory';
      now.receipt = { report, isSent: false, isKept };
      if (isSendingOn) void send();
      if (visit === now) show(receipt);
    } catch (error) {
      // The line stays where the notice goes, for those who looked elsewhere.
      form.error = `could not save the report: ${(error as Error).message}`;
      host.toast(form.error);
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
    get ground() {
      return current().ground;
    },
    isSendingOn,
    keeper,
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
    async holdBack() {
      const now = current();
      paper.rest(true);
      const letGo = await outbox.hold();
      // Storage that fails here tells so when the detail is saved.
      await noteSent().catch((error) => console.warn('field reports', error));
      if (visit === now && view === receipt && !now.receipt?.isSent) return letGo;
      letGo();
      return null;
    },
    async amend(detail) {
      const now = current();
      if (!now.receipt) throw new Error('report not found');
      const report = await outbox.amend(now.receipt.report.id, detail);
      now.receipt = { ...now.receipt, report };
      return visit === now;
    },
    hold: (button, step) => hold(button, step, runtime),
  };
  const receipt = createReceipt(desk);

  return {
    open(fix, at) {
      const home = host.squareAt(at.x, at.z);
      if (!home) return false;
      const begun = { fix, at, home, cross: at, square: home, openedMs: runtime.nowMs() };
      visit = {
        ...begun,
        ground: readGround(begun, home),
        isTest: false,
        isFiling: false,
        receipt: null,
      };
      paper.setBig(false);
      host.enter();
      show(createPick(desk));
      host.openSheet();
      markSquare(visit);
      host.frame(fix.lon, fix.lat);
      return true;
    },
    close() {
      if (!visit) return;
      view?.leave?.();
      cancelRead?.();
      cancelRead = null;
      visit = null;
      view = null;
      paper.clear();
      host.leave();
    },
    isOpen: () => visit !== null,
    stepBack() {
      const step = goBack;
      step?.();
      return step !== undefined;
    },
    noteSent,
    setBig: paper.setBig,
    onFrame() {
      if (!visit) return;
      host.hold();
      if (!lookUnderCross(visit)) return;
      readSoon();
      view?.onFrame?.();
    },
  };
}
