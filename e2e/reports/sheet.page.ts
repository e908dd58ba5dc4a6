// Runs in the page: the sheet of field reports over an empty map, with the browser's own outbox. Squares are
// 20 by 30 metres.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import { browserRuntime } from '../../client/core/runtime.ts';
import html from '../../client/index.html?raw';
import { openOutbox } from '../../client/reports/outbox/open-outbox.ts';
import { validate } from '../../client/reports/record/validate-report.ts';
import { createReports } from '../../client/reports/reports.ts';

const SPOT = { x: 1010, z: 2015 };
const FIX = { alt: null, altAcc: null, heading: null, speed: null, fixAt: null };
const TODAY = '2027-01-20';

/**
 * A copy, since drags move it in place while SPOT stays. At the start it lies in column 50 (1010 /
 * 20 = 50.5) and row 67 (2015 / 30 = 67.2).
 */
const cross = { ...SPOT };
let reports: ReturnType<typeof createReports>;
let outbox: ReturnType<typeof openOutbox>;
const told: string[] = [];

/** `endpoint`: null for no server. `depthCm`: the forecast's, null for none. */
export function open(endpoint: string | null, depthCm: number | null = 187.6): void {
  // Takes the sheet out of the app's real markup. The parsed document runs no scripts, and
  // replacing the body drops the sheet of an earlier call.
  const page = new DOMParser().parseFromString(html, 'text/html');
  const sheet = page.getElementById('sheetReport')!;
  // Without the viewport tag an emulated phone would lay the page out wider than its screen.
  document.head.append(page.querySelector('meta[name=viewport]')!);
  document.body.replaceChildren(sheet);
  outbox = openOutbox(browserRuntime.local, endpoint);
  reports = createReports(
    {
      // A fresh copy each time, so a later drag can't change a position already handed out.
      target: () => ({ ...cross }),
      squareAt(x, z) {
        // A drag of 20 m from the start gives x = 1030, so column 51 with x from 1020 to 1040.
        // West of x = 0 there is no square, whatever z is.
        const [col, row] = [Math.floor(x / 20), Math.floor(z / 30)];
        const rect = [20 * col, 30 * row, 20 * (col + 1), 30 * (row + 1)] as const;
        return x < 0 ? null : { cell: 'E0111_N0472', col, row, rect };
      },
      setHighlight: () => {},
      // Latitude falls as z grows, so z points south.
      geo: (x, z) => [11 + x / 76_000, 47.3 - z / 111_000],
      modelAt: () => ({
        depthCm,
        changeCm: 12,
        res: '30 m',
        product: 'dezorozer_30m',
        date: TODAY,
        run: '2027011912',
      }),
      terrainAt: () => ({
        elev_m: 2345,
        slope_deg: 32,
        aspect_deg: 45,
        slope_min_deg: 28,
        slope_max_deg: 37,
        step_m: 10,
        res_m: 5,
      }),
      day: () => ({ today: TODAY, shown: TODAY, shownIsToday: true, todayPublished: true }),
      region: () => 'alps',
      enter: () => {},
      leave: () => {},
      openSheet: () => sheet.classList.add('open'),
      closeSheet() {
        sheet.classList.remove('open');
        reports.close();
      },
      keepSteps: () => {},
      frame: () => {},
      hold: () => {},
      showToday: () => {},
      toast: (text) => told.push(text),
      announce: () => {},
    },
    {
      sheet,
      body: document.getElementById('rpBody')!,
      outbox,
      isSendingOn: endpoint !== null,
      keeper: 'browser',
      runtime: browserRuntime,
    },
  );
  reports.open({ lon: 11.1, lat: 47.2, acc: null, source: 'map', ...FIX }, SPOT);
}

/** Metres that the map is dragged under the cross. */
export function drag(eastM: number): void {
  cross.x += eastM;
  // Comes after the cross has moved, so that a look at the target during this call finds the new
  // place.
  reports.onFrame();
}

/** What waits, with all that is wrong with it. */
export const waiting = async () =>
  (await outbox.list()).map((report) => ({
    kind: report.kind,
    depthCm: report.kind === 'snow' ? report.snow.you_cm : null,
    col: report.square.col,
    errors: validate(report),
  }));

export const flush = () => outbox.flush();
/**
 * Empties the list as it reads it, so each notice is handed out once.
 */
export const notices = () => told.splice(0);

/** Buttons that a cold finger misses, and those that the window cuts off. */
export function faults(): string[] {
  const page = document.querySelector('.rp-page')!;
  // Half a pixel is allowed at the right and bottom, where fractional layout may overshoot.
  const isCut = ({ top, bottom, left, right }: DOMRect) =>
    top < 0 || left < 0 || bottom > innerHeight + 0.5 || right > innerWidth + 0.5;
  const found = [...document.querySelectorAll<HTMLElement>('#rpBody button')].flatMap((each) => {
    const box = each.getBoundingClientRect();
    const name = each.ariaLabel ?? each.textContent;
    // Each check gives its message or false, and the filter keeps the messages. A button 120 wide
    // and 40 high counts as small, since its shorter side is below 42.
    return [
      Math.min(box.width, box.height) < 42 && `${name} is small`,
      // What lies in the page scrolls into view.
      !page.contains(each) && isCut(box) && `${name} is cut off`,
      each.scrollWidth > each.clientWidth && `the text of ${name} is cut`,
    ].filter((fault) => fault !== false);
  });
  return page.scrollWidth > page.clientWidth ? [...found, 'the page is too wide'] : found;
}
