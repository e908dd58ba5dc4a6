// The date pill, and the list of days that it opens.
import { isOpen } from '../../core/panel-focus.ts';
import type { ShellContext } from '../shell-context.ts';

export function createDayControls(ctx: ShellContext): void {
  const { $ } = ctx;
  const pill = $('datePill');

  function openDates(isByKeys: boolean): void {
    // The pill gets the focus back from the sheet.
    if (isByKeys) pill.focus();
    ctx.openSheet('sheetDates');
    const sheet = $('sheetDates');
    const row = sheet.querySelector<HTMLButtonElement>('.drow.on');
    row?.scrollIntoView({ block: 'center' });
    if (!isByKeys) return;
    // A disabled row cannot take the focus, so the sheet's .x gets it then, and also when no day
    // is marked.
    const target = row && !row.disabled ? row : sheet.querySelector<HTMLElement>('.x');
    // Without preventScroll the focus could move the list away from the centred row.
    target?.focus({ preventScroll: true });
  }

  function stepDay(days: number): void {
    const index = ctx.S.dateIdx + days;
    // Steps beyond the first or last day do nothing.
    if (index >= 0 && index < ctx.S.rows.length) void ctx.setDate(index);
  }

  pill.addEventListener('click', ({ detail }) => {
    // A click made by the keyboard has detail 0, while those of a pointer count from 1.
    if (isOpen($('sheetDates'))) ctx.closeSheet('sheetDates');
    else openDates(detail === 0);
  });
  $('prevDay').addEventListener('click', () => stepDay(-1));
  $('nextDay').addEventListener('click', () => stepDay(1));
}
