/*
 * Feeds the start rules with made-up facts and checks which one wins: the address, then this tab's
 * pick, then a slow network, then what the device keeps, else satellite.
 */
import { expect, test } from 'vitest';
import { type BackgroundFacts, legacyWinterPick, startBackground } from './background-rules.ts';

/**
 * The query comes last, so that the given address counts whatever `rest` holds.
 */
const facts = (address: string, rest: Partial<BackgroundFacts> = {}): BackgroundFacts => ({
  stored: null,
  storedOld: null,
  pick: null,
  isSlow: false,
  ...rest,
  query: new URLSearchParams(address),
});

test.each([
  ['a first visit', facts(''), 'satellite'],
  ['what the device keeps', facts('', { stored: 'topo' }), 'topo'],
  ['the address before the device', facts('bg=topo', { stored: 'satellite' }), 'topo'],
  ['the tab before the device', facts('', { stored: 'topo', pick: 'satellite' }), 'satellite'],
  ['an old summer', facts('bg=summer', { stored: 'topo' }), 'satellite'],
  ['an old topographic layer', facts('layer=topo'), 'topo'],
  ['a slow network', facts('', { isSlow: true, stored: 'satellite' }), 'topo'],
  [
    'a pick in spite of the slow network',
    facts('', { isSlow: true, pick: 'satellite' }),
    'satellite',
  ],
  ['nonsense', facts('bg=moon', { stored: 'cheese', pick: 'x' }), 'satellite'],
])('%s decides the background', (_, given, mode) => {
  expect(startBackground(given).mode).toBe(mode);
});

// Topo says nothing about a season, so a stored winter still counts; the false of summer is an
// answer and ends the search.
test.each([
  [facts('bg=winter'), true],
  [facts('imagery=summer', { stored: 'winter' }), false],
  [facts('bg=topo', { stored: 'winter' }), true],
  [facts('', { storedOld: 'winter' }), true],
  [facts(''), undefined],
])('an old choice of season lives on in the winter pictures', (given, winter) => {
  expect(legacyWinterPick(given)).toBe(winter);
});
