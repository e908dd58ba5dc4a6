import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { path } from '../../route/document/path.ts';
import { brushVariant, legs, pointsAlong } from '../../route/document/read.ts';
import { parse, serialize } from '../../route/document/text.ts';
import { distM } from '../../route/line/distance.ts';
import { SUMMIT } from '../fake-editor.ts';
import { replaceTour } from '../state.ts';
import { drawingEditor } from './fake-drawing.ts';

// Saved when variants knew only where they meet the main line, and not on which of its ways: up and down one line,
// B turned back half way up. C, another way in, was right.
const STORED = readFileSync(new URL('wrong-way-down.tour', import.meta.url), 'utf8');

async function opened(text: string) {
  const editor = drawingEditor();
  const { reading, state, terrain } = editor;
  replaceTour(state, { doc: parse(text) });
  await terrain.ensure(pointsAlong(legs(state.doc)));
  return { reading, state };
}

test('a way that was stored without the summit is read once more, and nothing else is', async () => {
  const { reading, state } = await opened(STORED);
  const ways = (brush: 'B' | 'C') => path(state.doc, brushVariant(state.doc, brush)!.id);
  const missedM = () => {
    const line = pointsAlong(ways('B'));
    return Math.min(...line.map((at) => distM(...at, ...SUMMIT)));
  };
  const own = () => legs(state.doc, brushVariant(state.doc, 'C')!.id);
  const [right, paint] = [
    structuredClone(own()),
    state.doc.velmora.strokes!.map((each) => each.path),
  ];
  expect(missedM()).toBeGreaterThan(800);

  expect(reading.isBehind).toBe(true);
  await reading.rebuildStale();
  expect(missedM()).toBeLessThan(100);
  expect(own()).toEqual(right);
  expect(state.doc.velmora.strokes!.map((each) => each.path)).toEqual(paint);
  expect(reading.isBehind).toBe(false);
  expect((await opened(serialize(state.doc))).reading.isBehind).toBe(false);
});
