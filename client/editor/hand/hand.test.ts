import { expect, test } from 'vitest';
import { addLeg, addVariant } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { beside } from '../fake-editor.ts';
import { isNewBrush } from '../state.ts';
import { brushOfKey } from './paint-keys.ts';
import { isTwoFingerTap, type Press, pointerRole } from './touch-rules.ts';
import { followVolumeKeys } from './volume-brush.ts';

const finger: Press = {
  type: 'touch',
  buttons: 1,
  button: 0,
  isOnDot: false,
  isOnLine: false,
  isOnFixed: false,
  isOnEnd: false,
  isNewBrush: false,
  isBrushOn: false,
  isPenSeen: false,
};
const pen: Press = { ...finger, type: 'pen', isPenSeen: true };

test.each<[string, Press, ReturnType<typeof pointerRole>]>([
  ['a finger moves the map, and paints once it rests', finger, { now: 'nav', hold: 'paint' }],
  ['on the route it takes hold', { ...finger, isOnLine: true }, { now: 'nav', hold: 'grab' }],
  [
    'and is told where that can’t be bent',
    { ...finger, isOnFixed: true },
    { now: 'nav', hold: 'tell' },
  ],
  [
    'but where the tour ends it paints on',
    { ...finger, isOnDot: true, isOnFixed: true, isOnEnd: true },
    { now: 'nav', hold: 'paint' },
  ],
  [
    'and another way begins on the route',
    { ...finger, isOnLine: true, isNewBrush: true },
    { now: 'nav', hold: 'paint' },
  ],
  ['with the brush on it paints', { ...finger, isBrushOn: true }, { now: 'paint', hold: null }],
  [
    'but never beside a pen',
    { ...finger, isBrushOn: true, isPenSeen: true },
    { now: 'nav', hold: 'paint' },
  ],
  ['a pen draws', pen, { now: 'paint', hold: null }],
  [
    'and bends once it rests on the route',
    { ...pen, isOnLine: true },
    { now: 'paint', hold: 'grab' },
  ],
  ['and takes hold of a circle', { ...pen, isOnDot: true }, { now: 'grab', hold: null }],
  [
    'but goes on from the last one',
    { ...pen, isOnDot: true, isOnEnd: true },
    { now: 'paint', hold: 'grab' },
  ],
  [
    'its other end takes away',
    { ...pen, buttons: 32, isOnDot: true },
    { now: 'erase', hold: null },
  ],
  ['its side button moves', { ...pen, buttons: 2 }, { now: 'nav', hold: null }],
])('%s', (_, press, roles) => {
  expect(pointerRole(press)).toEqual(roles);
});

test('a brush is new until a way was found with it, also if it has painted along A', () => {
  const doc = newRoute();
  addLeg(doc, { coords: [beside(-900), beside(0)] });
  const areNew = () => (['A', 'B'] as const).map((brush) => isNewBrush({ doc, brush }));
  expect(areNew()).toEqual([false, true]);
  const variant = addVariant(doc, { brush: 'B' });
  expect(areNew()).toEqual([false, true]);
  addLeg(doc, { coords: [beside(0), beside(900)], variant });
  expect(areNew()).toEqual([false, false]);
});

test('two fingers that tap together take a step back, but a pinch or a third finger does not', () => {
  const tap = { startMs: 0, endMs: 250, movedPx: 10, fingers: 2 };
  expect(isTwoFingerTap(tap)).toBe(true);
  for (const other of [{ endMs: 301 }, { movedPx: 17 }, { fingers: 3 }]) {
    expect(isTwoFingerTap({ ...tap, ...other })).toBe(false);
  }
});

test.each([
  ['KeyQ', 'a', 'A'], // French
  ['KeyA', 'q', null],
  ['KeyB', 'B', 'B'],
  ['KeyA', 'ф', 'A'],
])('the key %s that bears "%s" takes up brush %s', (code, key, brush) => {
  expect(brushOfKey({ code, key })).toBe(brush);
});

test('one finger paints as long as a volume key is held, and then does what it did before', () => {
  const page = new EventTarget();
  const finger = { isOn: false, brush: '' };
  followVolumeKeys(
    {
      isActive: () => true,
      isOn: () => finger.isOn,
      setOn: (isOn) => Object.assign(finger, { isOn }),
      select: (brush) => Object.assign(finger, { brush }),
    },
    page,
  );
  const press = (brush: string, on: boolean) => {
    page.dispatchEvent(new CustomEvent('velmora:brush', { detail: { brush, on } }));
    return { ...finger };
  };
  expect(press('A', true)).toEqual({ isOn: true, brush: 'A' });
  expect(press('B', true)).toEqual({ isOn: true, brush: 'B' });
  expect(press('A', false).isOn).toBe(true);
  expect(press('B', false).isOn).toBe(false);
  finger.isOn = true;
  press('A', true);
  expect(press('A', false).isOn).toBe(true);
});
