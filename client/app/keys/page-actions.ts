// What shortcuts do with the page's own controls. A control that is missing makes its shortcut do
// nothing.
import { number, sense, t } from '../../core/language/i18n.ts';

type Toast = (text: string) => void;

const isVisible = (element: Element) => element.checkVisibility({ visibilityProperty: true });

/** The first that can be seen, else the first. */
function control<Kind extends HTMLElement>(selector: string): Kind | undefined {
  const found = [...document.querySelectorAll<Kind>(selector)];
  return found.find(isVisible) ?? found[0];
}

/** Whether one of them is not hidden itself; a closed panel around it is no matter. */
export const hasControl = (selector?: string): boolean =>
  selector === undefined ||
  [...document.querySelectorAll<HTMLElement>(selector)].some(({ hidden }) => !hidden);

export const press = (selector: string): void => control(selector)?.click();

export interface Cycle {
  /** Of the buttons that choose it, such as "data-layer". */
  readonly attribute: string;
  readonly label: string;
  /** Names by value, in the order of the cycle. */
  readonly names: Readonly<Record<string, string>>;
}

const ON = ['.on', '.active']
  .concat(['pressed', 'checked', 'selected', 'current'].map((name) => `[aria-${name}="true"]`))
  .join();

export function cycle({ attribute, label, names }: Cycle, toast: Toast): void {
  const buttonOf = (value: string) =>
    document.querySelector<HTMLElement>(`#layerMenu button[${attribute}="${value}"]:enabled`);
  const marked = [...document.querySelectorAll(`#layerMenu button[${attribute}]`)].find((button) =>
    button.matches(ON),
  );
  const current = marked?.getAttribute(attribute) ?? 'off';
  const values = Object.keys(names);
  const after = values.indexOf(current) + 1;
  const next = [...values.slice(after), ...values.slice(0, after)].find(buttonOf);
  if (next === undefined) return;
  buttonOf(next)?.click();
  // Else the control tells itself why the map stays as it is.
  const isShown = buttonOf(next)?.matches(ON);
  if (isShown) toast(t('{label}: {value}', { label: t(label), value: t(names[next]) }));
}

export function showZuvere(days: number, toast: Toast): void {
  press('#bar [data-layer="powder"]');
  press(`[data-days="${days}"]`);
  toast(
    days === 1
      ? t('Zuvere from the last day')
      : t('Zuvere over the last {n} days', { n: number(days) }),
  );
}

/** 100, 75, 50, 25 and round again; what lies between falls to the next. */
export const nextOpacity = (percent: number): number =>
  [75, 50, 25].find((step) => percent >= step + 13) ?? 100;

export function stepOpacity(toast: Toast): void {
  const slider = control<HTMLInputElement>('#layerOpacity');
  if (!slider || slider.disabled) return;
  const percent = nextOpacity(slider.valueAsNumber);
  slider.value = String(percent);
  for (const type of ['input', 'change']) slider.dispatchEvent(new Event(type, { bubbles: true }));
  const value = number(percent / 100, { style: 'percent' });
  toast(t('{label}: {value}', { label: t('Opacity'), value }));
}

export function pressExtra(id: string, name: string, toast: Toast): void {
  const row = control(`button.ov-row[data-ov="${id}"]`);
  if (!row) return;
  row.click();
  const state = row.ariaChecked === 'true' ? t('On') : sense('Off (a switch)');
  toast(t('{label} · {state}', { label: t(name), state }));
}
