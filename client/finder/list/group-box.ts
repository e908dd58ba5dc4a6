// A group of the finder's list under its heading.
import { h } from '../../core/dom.ts';

/** Its name is for the eye, or else read out as part of each group. */
export function groupBox(title: string, about: string): HTMLElement {
  const heading = h('h3', '', title, ' ', h('small', '', about));
  heading.ariaHidden = 'true';
  const group = h('div', '', heading);
  group.role = 'group';
  group.ariaLabel = `${title}, ${about}`;
  return group;
}
