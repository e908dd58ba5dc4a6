// Marks the reports of a visit as trials: they are kept like any other, and left out of the analysis.
import { chip } from './pieces.ts';
import type { Desk } from './view.ts';

export function testChip(desk: Pick<Desk, 'isTest' | 'repaint'>): HTMLElement {
  const box = chip('This is just a test submission', desk.isTest, () => {
    desk.isTest = !desk.isTest;
    desk.repaint();
  });
  box.classList.add('rp-check');
  box.role = 'checkbox';
  box.ariaPressed = null;
  box.ariaChecked = String(desk.isTest);
  return box;
}
