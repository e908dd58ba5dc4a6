/*
 * Records what reaches a canvas, in order, and compares whole drawings: the first, a repeated one,
 * a changed one, and one after `forget`.
 */
import { expect, test } from 'vitest';
import { createNotes } from './noted-pen.ts';

test('a canvas is drawn anew only when something on it has changed', () => {
  const notes = createNotes();
  const told: unknown[] = [];
  // `drawOn` calls what is a function on the canvas and assigns the rest, so `font` has to read as
  // a string here, or it would be called.
  const canvas = new Proxy({} as CanvasRenderingContext2D, {
    get: (_, name) => (name === 'font' ? '' : (...given: unknown[]) => told.push([name, ...given])),
    set: (_, name, value) => told.push([name, value]) > 0,
  });
  const draw = (x: number) => {
    told.length = 0;
    notes.pen.save();
    notes.pen.font = 'a font';
    notes.pen.fillText('Ortler', x, 2);
    notes.drawOn(canvas, () => told.push('wiped'));
    return [...told];
  };
  const drawing = (x: number) => [
    'wiped',
    ['save'],
    ['font', 'a font'],
    ['fillText', 'Ortler', x, 2],
  ];
  expect([draw(1), draw(1), draw(3), draw(3)]).toEqual([drawing(1), [], drawing(3), []]);
  notes.forget();
  expect(draw(3)).toEqual(drawing(3));
});
