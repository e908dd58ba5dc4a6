// The loading screen: its steps, how much has come, and the only place where a failed start is told.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { Net } from '../../core/net/net.ts';
import type { Clock } from '../../core/runtime.ts';
import type { FindElement } from '../page-elements.ts';

const MB = 1e6;
/** Longer than the cover takes to fade. */
const GONE_MS = 600;
/** Where the bar stands while nobody knows how much will come. */
const UNKNOWN_PERCENT = 3;

const oneDigit = { maximumFractionDigits: 1 };

export const mb = (bytes: number): string =>
  bytes >= MB
    ? `${number(bytes / MB, oneDigit)}\u00a0MB`
    : `${number(Math.max(0, Math.round(bytes / 1000)))}\u00a0kB`;

/** Empty while the speed is not known. */
export function linkSpeed(bitsPerSecond: number | undefined): string {
  if (!bitsPerSecond) return '';
  // In megabits, a slow link would pass for a dead one.
  if (bitsPerSecond < 1e5) return `${number(Math.round(bitsPerSecond / 1000))}\u00a0kbit/s`;
  return `${number(bitsPerSecond / 1e6, oneDigit)}\u00a0Mbit/s`;
}

/** As long as nothing but the loading screen has a place in the window. */
export const isPageCovered = () => document.body.matches('.covered');

export interface Splash {
  readonly active: boolean;
  /** Makes or updates a line; what is not given stays as it is. */
  step(id: string, label?: string | null, state?: 'run' | 'ok', size?: string): void;
  expectBytes(bytes?: number): void;
  update(): void;
  hide(): void;
  /** When the screen has gone. */
  onHidden(run: () => void): void;
  fail(message: string): void;
}

export function createSplash(
  $: FindElement,
  net: Pick<Net, 'bps' | 'expectedEq' | 'loadedEq'>,
  clock: Pick<Clock, 'after'>,
): Splash {
  const cover = $('splash');
  const list = $('splashSteps');
  const steps = new Map<string, HTMLElement>();
  let expected = 0;
  let active = true;
  let hidden = () => {};

  const coverRest = (isCovered: boolean) => document.body.classList.toggle('covered', isCovered);

  function addLine(id: string): HTMLElement {
    if (steps.size === 0) list.replaceChildren();
    const line = h('li', '', h('i'), h('span'), h('em'));
    steps.set(id, line);
    list.append(line);
    return line;
  }

  function update(): void {
    if (!active) return;
    const got = net.loadedEq();
    const all = Math.max(expected, net.expectedEq());
    const percent = expected ? Math.min(100, (100 * got) / all) : UNKNOWN_PERCENT;
    $('splashBar').style.translate = `${percent - 100}%`;
    $('splashBytes').textContent = expected
      ? t('{n} of {total}', { n: mb(got), total: mb(all) })
      : mb(got);
    // What comes without a network comes from the device: that speed is no link's.
    $('splashRate').textContent = linkSpeed(navigator.onLine === false ? undefined : net.bps());
  }

  return {
    get active() {
      return active;
    },
    step(id, label, state = 'run', size) {
      const line = steps.get(id) ?? addLine(id);
      line.className = state;
      const [, text, amount] = line.children;
      if (label != null) text!.textContent = label;
      if (size !== undefined) amount!.textContent = size;
    },
    expectBytes(bytes = 0) {
      expected += bytes;
      update();
    },
    update,
    hide() {
      active = false;
      const later = document.querySelector<HTMLTemplateElement>('#laterStyles');
      if (later) document.head.append(later.content);
      coverRest(false);
      cover.classList.add('gone');
      clock.after(GONE_MS, () => {
        if (!active) cover.hidden = true;
      });
      hidden();
    },
    onHidden(run) {
      hidden = run;
    },
    fail(message) {
      active = true;
      coverRest(true);
      cover.hidden = false;
      cover.classList.remove('gone');
      cover.classList.add('failed');
      $('splashErr').textContent = message;
    },
  };
}
