/*
 * Shows the unit card in the client's real markup and styles, and hands on `cm` so that tests can
 * read what is printed.
 */
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import '../../client/styles/unit-card.css';
import { openModal, wire } from '../../client/core/language/unit-card.ts';
import { cm } from '../../client/core/language/units.ts';
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import html from '../../client/index.html?raw';

export function showCard(): void {
  // Scripts in markup parsed this way do not run.
  const page = new DOMParser().parseFromString(html, 'text/html');
  document.body.replaceChildren(...page.body.children);
  document.getElementById('splash')?.remove();
  wire(createPanelFocus(), { opened: () => {}, closed: () => {} });
  openModal();
}

export { cm };
