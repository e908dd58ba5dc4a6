import { expect, test } from 'vitest';
import { elementFinder } from './page-elements.ts';

const page = (elements: Record<string, string>) => ({
  getElementById: (id: string) =>
    (elements[id] ? { id, localName: elements[id] } : null) as HTMLElement | null,
});

test('finds an element, or says which one the page lacks', () => {
  const $ = elementFinder(page({ datePill: 'button', layerOpacity: 'div' }));
  expect($('datePill').id).toBe('datePill');
  expect(() => $('ctlLocate')).toThrow('The page has no element "ctlLocate".');
  // The page has it as a div, while the table asks for an input.
  expect(() => $('layerOpacity')).toThrow('The page\'s "layerOpacity" is <div>, not <input>.');
});
