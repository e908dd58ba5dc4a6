import { expect, test } from 'vitest';
import { pageLook, type SheetFacts, secsMax } from './sheet-rules.ts';

const sheet = (id: string, more: Partial<SheetFacts> = {}): SheetFacts => ({
  id,
  lpanel: false,
  mpanel: false,
  peek: false,
  ...more,
});
const drawer = { lpanel: true, mpanel: true };

test.each([
  ['days', [sheet('sheetDates')], 'on sheet-open', 'on sheet-open'],
  ['the menu', [sheet('sheetMenu', drawer)], 'lpanel-open menu-open', 'on clear sheet-open'],
  ['the spot', [sheet('sheetSpot', drawer)], 'lpanel-open menu-open', 'on clear sheet-open'],
  [
    'the spot, low',
    [sheet('sheetSpot', { ...drawer, peek: true })],
    'lpanel-open menu-open',
    'spot-peek',
  ],
  ['measuring', [sheet('sheetMeasure', { lpanel: true })], 'dock-b', 'measure-sheet'],
  ['the editor', [sheet('sheetTour', drawer)], 'lpanel-open menu-open dock-l dock-b', ''],
  [
    'days over the editor',
    [sheet('sheetTour', drawer), sheet('sheetDates')],
    'on sheet-open lpanel-open menu-open dock-l dock-b',
    'on sheet-open',
  ],
  ['layers', [sheet('sheetLayers')], 'on sheet-open', 'on clear'],
  ['a report', [sheet('sheetReport')], '', ''],
])('what the page does for %s', (_, open, onDesktop, onPhone) => {
  const look = (isPhone: boolean) => {
    const { scrim, body } = pageLook(open, isPhone);
    const isSet = Object.entries({ ...scrim, ...body }).filter(([, value]) => value);
    return isSet.map(([name]) => name).join(' ');
  };
  expect([look(false), look(true)]).toEqual([onDesktop, onPhone]);
});

test.each([
  ['0.32s, 220ms', '0s', 0.32],
  ['0.1s, 0.2s, 300ms', '1s, 0s', 1.3],
  ['0s', '0s', 0],
  ['', '', 0],
])('transitions of %s after %s take %d s', (durations, delays, longest) => {
  expect(secsMax(durations, delays)).toBeCloseTo(longest);
});
