import { expect, test } from 'vitest';
import { readTourLink, writeTourLink } from './tour-link.ts';

test.each([
  ['tirol/t-70005', { region: 'tirol', tour: 't-70005' }],
  ['tirol/t-70005/objective:0', { region: 'tirol', tour: 't-70005', downKey: 'objective:0' }],
  // Ids are whatever the network has.
  ['tirol/c2c:1/2', { region: 'tirol', tour: 'c2c:1/2' }],
  ['alps/E0110_N0465/70045', { region: 'alps', tile: 'E0110_N0465', run: '70045' }],
  ['pyrenees/W0005_N0425-2-0-1/7', { region: 'pyrenees', tile: 'W0005_N0425-2-0-1', run: '7' }],
])('%s names the tour %o, and the other way round', (text, link) => {
  expect(readTourLink(text)).toEqual(link);
  expect(writeTourLink(link)).toBe(text);
});

test.each(['', '1', 'tirol/', '../t-1'])('"%s" names no tour', (text) => {
  expect(readTourLink(text)).toBeNull();
});
