import { expect, test } from 'vitest';
import { startChoices } from './start-choices.ts';

const choicesOf = (address: string, stored: Record<string, string> = {}) =>
  startChoices(new URLSearchParams(address), {
    read: (key) => stored[key.replace('brelkan.', '')] ?? null,
  });

const SLOPES = { terrain: 'slope', layer: 'off', mode: 'terrain' };

test.each([
  ['', {}, 'snow', 'off', 'snow'],
  ['', SLOPES, 'off', 'slope', 'terrain'],
  ['', { layer: 'powder', terrain: 'off' }, 'powder', 'off', 'snow'],
  ['', { layer: 'off', terrain: 'off', mode: 'terrain' }, 'off', 'off', 'terrain'],
  ['layer=slope', {}, 'off', 'slope', 'terrain'],
  ['layer=topo', SLOPES, 'off', 'off', 'snow'],
  ['layer=snow&terr=avalanche', {}, 'off', 'avalanche', 'terrain'],
  ['mode=snow', SLOPES, 'snow', 'off', 'snow'],
  ['terr=lava', {}, 'snow', 'off', 'snow'],
])('"%s" over %o', (address, stored, layer, terrain, primary) => {
  expect(choicesOf(address, stored)).toMatchObject({ layer, terrain, primary });
});

test.each([
  ['', {}, 78, 3],
  ['opacity=0&since=7', { terrainOpacity: '50', since: '2' }, 0, 3],
  ['opacity=101&since=1', {}, 78, 1],
  ['opacity=&since=', {}, 78, 3],
  ['', { terrainOpacity: '30', layerOpacity: '60', since: '5' }, 30, 5],
  ['', { terrainOpacity: '5' }, 78, 3], // colours that nobody sees would pass for bare ground
  ['', { layerOpacity: '60', since: '2.5' }, 60, 3],
  ['layer=powder', { since: '1' }, 78, 3],
])('"%s" over %o: opacity %d, %d days', (address, stored, terrainOpacity, since) => {
  expect(choicesOf(address, stored)).toMatchObject({ terrainOpacity, since });
});
