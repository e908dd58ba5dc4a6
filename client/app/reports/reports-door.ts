// Opens field reports, and tells how many wait. Their code comes with the first, or when the page has time.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { isForgetful } from '../../core/lasting-storage.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { readServices } from '../../core/services.ts';
import { whileSeen } from '../../core/while-seen.ts';
import type { Outbox, ReportFix, Reports } from '../../neighbours/reports.ts';
import { mayHoldReports } from '../../reports/outbox/where-kept.ts';
import type { FilingReports, ReportsParts } from '../../reports/reports.ts';
import type { GroundPoint } from '../../spot/spot-reading.ts';
import { createSquareMarker } from '../../spot/square-marker.ts';
import type { ShellContext } from '../shell-context.ts';
import type { ReportsHostParts } from './reports-host.ts';

/** How often reports that wait are tried again. */
const RETRY_MS = 300_000;

export interface ReportsDoor {
  readonly reportsCtl: Reports;
  readonly outbox: Outbox;
  /** Reads their code, for where there is no signal. */
  keepReports(): void;
}

/**
 * Nothing of the form is loaded here. Until it is, the controls answer for a closed form, and a
 * request to open is kept in `wanted` until begin() can pass it on.
 */
export function createReportsDoor(ctx: ShellContext, parts: ReportsHostParts): ReportsDoor {
  const { $, env, runtime } = ctx;
  // Null where no service is named: the form can still be opened, but sendWaiting() does nothing.
  const endpoint = readServices().reports ?? null;
  const { squareAt } = createSquareMarker(ctx);
  let reports: FilingReports | null = null;
  /** What is to be opened once the code is there. */
  let wanted: { fix: ReportFix; at: GroundPoint } | null = null;

  function keeper(): ReportsParts['keeper'] {
    if (ctx.neighbours.phone.nativeOn()) return 'app';
    return isForgetful() ? 'forgetful browser' : 'browser';
  }
  const loadOutbox = () => loadModule(() => import('../../reports/outbox/open-outbox.ts'));
  // The form, the sending and the count all take the outbox from here, so that they work on the
  // same one.
  const getOutbox = loadOnce(async () => (await loadOutbox()).openOutbox(runtime.local, endpoint));
  // The outbox's code is read along, though getReports() takes only the first three modules from
  // the answer: keepReports() needs all four at hand before the signal is gone.
  const loadForm = () =>
    Promise.all([
      loadModule(() => import('../../reports/reports.ts')),
      loadModule(() => import('./reports-host.ts')),
      loadModule(() => import('./grab.ts')),
      loadOutbox(),
    ]);
  const getReports = loadOnce(async () => {
    const [{ createReports }, { createReportsHost }, { followGrab }] = await loadForm();
    const outbox = await getOutbox();
    const made = createReports(createReportsHost(ctx, parts), {
      sheet: $('sheetReport'),
      body: $('rpBody'),
      outbox,
      isSendingOn: endpoint !== null,
      keeper: keeper(),
      runtime,
    });
    followGrab($('rpGrab'), $('sheetReport'), {
      ...made,
      // Stands after the spread to replace the form's own close: a sheet pulled low is closed
      // through the shell, like other sheets.
      close: () => ctx.closeSheet('sheetReport'),
    });
    return made;
  });

  // Fills the sheet at once, so that a tap has an answer while the code is still on its way.
  function showWaiting(): void {
    const close = h('button', 'x', h('i', 'i i-close'));
    close.ariaLabel = t('close');
    $('rpBody').replaceChildren(h('div', 'sheet-head', h('h2', '', t('loading…')), close));
    $('sheetReport').classList.add('pick');
    ctx.openSheet('sheetReport');
  }

  async function begin(): Promise<void> {
    try {
      // Stays null if loading fails, so the next request to open takes the waiting path again.
      reports ??= await getReports();
    } catch (error) {
      console.warn('field reports', error);
      ctx.closeSheet('sheetReport');
      env.toast(missingPart(ctx.S));
      return;
    }
    // Read only after the wait. If the sheet was closed meanwhile, it is null and nothing opens.
    // If two places were asked for, the later one wins: the first begin() to go on takes it, and
    // the second finds null.
    const first = wanted;
    wanted = null;
    // The form may still refuse the place, although a square was there when the loading began. The
    // waiting sheet then has to go.
    if (!first || reports.open(first.fix, first.at)) return;
    ctx.closeSheet('sheetReport');
    env.toast(t('the map has no square here yet'));
  }

  /** What an earlier visit has left, and what was filed without a link. */
  async function sendWaiting(): Promise<void> {
    // Asked in this order so that the outbox's code is loaded only when there is somewhere to send
    // to, a link, and possibly something to send.
    if (!endpoint || !navigator.onLine || !(await mayHoldReports(runtime.local))) return;
    try {
      await (await getOutbox()).flush();
      await reports?.noteSent();
      // Comes after the flush, so that whoever counts on hearing it finds what is left.
      window.dispatchEvent(new Event('brelkan:outbox'));
    } catch (error) {
      console.warn('reports could not be sent', error);
    }
  }
  window.addEventListener('online', () => void sendWaiting());
  // A phone with one bar never counts as offline, so no event tells that the link carries again.
  whileSeen(RETRY_MS, () => void sendWaiting(), { clock: runtime });
  void sendWaiting();

  return {
    reportsCtl: {
      open(fix, at) {
        // Once the form is there it decides by itself. Before that, a place without a square is
        // refused at once, and true means only that the loading has begun.
        if (reports) return reports.open(fix, at);
        if (!squareAt(at.x, at.z)) return false;
        showWaiting();
        wanted = { fix, at };
        void begin();
        return true;
      },
      close() {
        // Calls off an opening that still waits for the code.
        wanted = null;
        reports?.close();
      },
      isOpen: () => reports?.isOpen() ?? false,
      stepBack: () => reports?.stepBack() ?? false,
      setBig: (isTall) => reports?.setBig(isTall),
      onFrame: () => reports?.onFrame(),
    },
    outbox: {
      async count() {
        // Reports of this visit may lie in the page's memory alone.
        const isUsed = reports !== null || (await mayHoldReports(runtime.local));
        // With no form made and nothing kept, the answer is 0 without loading the outbox.
        return isUsed ? (await getOutbox()).count() : 0;
      },
    },
    // Reads the modules only: no outbox is opened and no form is made.
    keepReports: () => void untilAnswered(loadForm, { clock: runtime }),
  };
}
