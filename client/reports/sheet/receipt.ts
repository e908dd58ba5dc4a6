// The last screen: what was saved, where it is now, and what could follow.
import { button, h } from '../../core/dom.ts';
import { createSnowDetail } from '../snow/snow-detail.ts';
import { createSnowForm } from '../snow/snow-form.ts';
import { hint, line } from './pieces.ts';
import { receiptLines, savedText } from './receipt-words.ts';
import type { Desk, View } from './view.ts';

const PRIVATE = 'A private window forgets it when it closes.';
/** No browser tells a page that its window is private. */
const FORGETS: Readonly<Record<Desk['keeper'], string>> = {
  app: '',
  browser: PRIVATE,
  'forgetful browser': `This browser deletes it after seven days without a visit. ${PRIVATE}`,
};

/**
 * The receipt is read from the desk at each build and not held here, so a repaint after sending
 * shows the new state.
 */
export function createReceipt(desk: Desk): View {
  // An empty text counts as false below, so for the app no hint about forgetting appears.
  const forgets = FORGETS[desk.keeper];
  // Refers to the view declared further down, which works because it is called only after that
  // view exists. The screens opened from here get it as their way back.
  const here = () => desk.show(receipt);

  // The report has to be held before the detail screen opens, or it could go without the detail. A
  // null answer opens nothing. Otherwise the release is handed on as the leave hook of the detail
  // view, so that the hold ends with that screen.
  async function addDetail(pressed: HTMLElement): Promise<void> {
    pressed.textContent = 'Sending…'; // what is on its way may take a while
    const letGo = await desk.holdBack();
    if (letGo) desk.show(createSnowDetail(desk, here, letGo));
  }

  /** A report that has gone can have nothing added. */
  function next(): HTMLElement[] {
    const filed = desk.receipt();
    if (!filed) return [];
    const { report, isSent } = filed;
    // This offer stands even when the report has been sent, since it opens a new snow form and
    // changes nothing in the filed report.
    if (report.kind !== 'snow') {
      return [button('Add snow depth', 'btn', () => desk.show(createSnowForm(desk, here)))];
    }
    if (isSent) return [];
    const text = report.detail ? 'Edit detail' : 'Add detail';
    // The handler names the button it belongs to; it runs only at a press, when the constant is
    // already set.
    const add = button(text, 'btn rp-send', () => void addDetail(add));
    return [add];
  }

  const receipt: View = {
    build() {
      // This view may be built only while the desk has a receipt; here a null would throw, whereas
      // the button helper answers it with an empty list.
      const filed = desk.receipt()!;
      const { report, isSent, isKept } = filed;
      const saved = h('p', 'rp-saved', `✓ ${savedText(filed, desk.isSendingOn)}`);
      saved.role = 'status';
      saved.classList.toggle('rp-fleeting', !isKept && !isSent);
      return {
        title: isSent ? 'Sent' : 'Saved',
        page: [
          saved,
          ...(isKept && !isSent && forgets ? [hint(forgets)] : []),
          ...(report.app.test
            ? [hint('Marked as a test submission: it is kept but flagged, and analysis drops it.')]
            : []),
          h('div', '', ...receiptLines(report).map(([label, value]) => line(label, value))),
          hint(
            `Includes ${report.gps.source === 'gps' ? 'your GPS' : 'the'} position, the square, the time, your numbers, your name if given, and your device details.`,
          ),
        ],
        foot: [...next(), button('Done', 'btn main', desk.close)],
      };
    },
  };
  return receipt;
}
