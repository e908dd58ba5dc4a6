/*
 * Checks that the key of an element leaves out the classes that the glass writes, but differs once
 * another class, a hidden flag around it or the pointer changes, and that the memo answers only
 * for the key last set.
 */
import { expect, test } from 'vitest';
import { StateMemo, stateOf } from './state-memo.ts';

const element = (names: string, parentElement: object | null = null, hidden = false) =>
  ({ getAttribute: () => names, parentElement, hidden }) as Parameters<typeof stateOf>[0];

test('an element is read anew when its classes, those around it or the pointer on it change', () => {
  const plain = stateOf(element('sheet', element('body')));
  const same = stateOf(element('sheet mg-p mg-bg', element('body mg')));
  const others = [
    stateOf(element('sheet open', element('body'))),
    stateOf(element('sheet', element('body menu-open'))),
    stateOf(element('sheet', element('body', null, true))),
    stateOf(element('sheet', element('body')), true),
  ];
  expect(same).toBe(plain);
  expect(new Set([plain, ...others]).size).toBe(5);
});

test('what is no glass stays known as that, until its state is another', () => {
  const memo = new StateMemo<string | null>();
  const el = {};
  memo.set(el, 'shut', null);
  // A remembered null comes back inside an entry, while undefined means not read yet.
  expect([memo.lookup(el, 'shut')?.value, memo.lookup(el, 'open')]).toEqual([null, undefined]);
});
