/*
 * Checks the rules of sheet-rules against the real rows of SHEETS, so changing a row there can
 * fail a case here. Three tables cover how the page looks for a set of open panels, whether one
 * panel stays when another opens, and which presses close a panel. The first and last run each
 * case for desktops and for phones.
 */
import { expect, test } from 'vitest';
import type { SheetId } from '../page-elements.ts';
import { isClosedBy, type OpenSheet, pageLook, staysOpen } from './sheet-rules.ts';

const sheet = (id: SheetId, peek = false): OpenSheet => ({ id, peek });

test.each([
  ['days', [sheet('sheetDates')], 'on sheet-open', 'on sheet-open'],
  ['the menu', [sheet('sheetMenu')], 'lpanel-open menu-open', 'on clear sheet-open'],
  ['the spot', [sheet('sheetSpot')], 'lpanel-open menu-open', 'on clear sheet-open'],
  ['the spot, low', [sheet('sheetSpot', true)], 'lpanel-open menu-open', 'spot-peek'],
  ['measuring', [sheet('sheetMeasure')], 'dock-b', 'measure-sheet'],
  ['the editor', [sheet('sheetTour')], 'lpanel-open menu-open dock-l dock-b', ''],
  [
    'days over the editor',
    [sheet('sheetTour'), sheet('sheetDates')],
    'on sheet-open lpanel-open menu-open dock-l dock-b',
    'on sheet-open',
  ],
  ['layers', [sheet('sheetLayers')], 'on sheet-open', 'on clear'],
  ['a report', [sheet('sheetReport')], '', ''],
])('what the page does for %s', (_, open, onDesktop, onPhone) => {
  const look = (isPhone: boolean) => {
    const { scrim, body } = pageLook(open, isPhone);
    // The names that are set come out in the order pageLook lists them, scrim before body, and the
    // expected strings depend on that order. Layers show the two forms: on desktops any modal
    // panel counts as dimmed, which gives on and sheet-open, while on phones its named map gives
    // on and clear without sheet-open.
    const isSet = Object.entries({ ...scrim, ...body }).filter(([, value]) => value);
    return isSet.map(([name]) => name).join(' ');
  };
  expect([look(false), look(true)]).toEqual([onDesktop, onPhone]);
});

test.each<[SheetId, SheetId | undefined, boolean, boolean]>([
  // What is open, what opens, and whether the first one stays: for a measured line, and for a tour on show.
  ['sheetMeasure', 'sheetPlace', false, true],
  ['sheetMeasure', 'sheetMenu', false, true],
  ['sheetMeasure', 'sheetDates', true, true],
  ['sheetMeasure', 'sheetTour', false, false],
  ['sheetMeasure', 'sheetReport', false, true],
  ['sheetMeasure', undefined, false, true], // the search, or another part of the map
  ['sheetTour', 'sheetLayers', true, true],
  ['sheetTour', 'sheetPlace', false, false],
  ['sheetPlace', 'sheetStation', false, false],
  ['sheetSpot', 'sheetDates', true, true],
  ['sheetPlace', 'sheetMeasure', false, false],
])('whether %s stays open when %s opens', (id, next, ...stays) => {
  // The two expected values are without and with a tour on show. The flag only matters for
  // sheetMeasure: it closes for the menu without a tour and stays with one, but gives way to
  // sheetTour in both cases.
  expect([staysOpen(id, next, false), staysOpen(id, next, true)]).toEqual(stays);
});

test.each([
  ['the menu', sheet('sheetMenu'), 'mapTap beside', 'mapPress'],
  ['a station', sheet('sheetStation'), 'mapPress beside', 'mapPress'],
  ['the spot', sheet('sheetSpot'), '', 'mapPress'],
  ['the spot, low', sheet('sheetSpot', true), '', ''],
  ['the editor', sheet('sheetTour'), '', ''],
  ['days', sheet('sheetDates'), 'mapPress', 'mapPress'],
])('which presses close %s', (_, open, onDesktop, onPhone) => {
  // A modal panel yields to mapPress alone, whatever its row says. So a station closes by mapPress
  // and beside on desktops, but only by mapPress on phones, and the low spot, which is not modal
  // there, by nothing.
  const closing = (isPhone: boolean) =>
    (['mapPress', 'mapTap', 'beside'] as const)
      .filter((press) => isClosedBy(press, open, isPhone))
      .join(' ');
  expect([closing(false), closing(true)]).toEqual([onDesktop, onPhone]);
});
