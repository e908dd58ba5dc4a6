import { expect, test } from 'vitest';
import { exampleTour } from '../../route/document/example-tour.ts';
import { legs, strokes } from '../../route/document/read.ts';
import { parse, serialize } from '../../route/document/text.ts';
import { pathStats } from '../../route/stats/path-stats.ts';
import { fakeEditor } from '../fake-editor.ts';
import { createTourFiles } from '../files/tour-files.ts';
import { liftTickets } from '../panel/day-numbers.ts';
import { replaceTour } from '../state.ts';
import { soundTour } from './sound-tour.ts';

const whole = serialize(exampleTour());

test.each([
  ['"ref":{', '"ref":"lift7","was":{', 'Crevasses', 2],
  ['"area":["a","Ice"]', '"area":{}', 'Crevasses', 2],
  ['"text":"Crevasses"', '"text":{}', '', 2],
  ['"radius":80', '"radius":1e9', 'Crevasses', 1],
  ['"path":[[11.1,46.9]', '"path":[[11.1,-46.9]', 'Crevasses', 1],
])('a tour with %s made %s is told and drawn all the same', (sound, damaged, note, painted) => {
  const text = whole.replace(sound, damaged);
  expect(text).not.toBe(whole);
  const editor = fakeEditor();
  const doc = soundTour(parse(text));
  replaceTour(editor.state, { doc });
  const { notes } = createTourFiles(editor).summary();
  expect(notes.map(({ text }) => text)).toEqual(['Rockfall "late"', note]);
  const lines = legs(doc).map((leg) => editor.rooms.legs.sample(leg).stats);
  expect(liftTickets(pathStats(lines), () => null)).not.toContain('undefined');
  expect(strokes(doc).map(({ radius }) => radius)).toEqual(Array(painted).fill(80));
});

test('a sound tour stays as it is', () => {
  expect(serialize(soundTour(parse(whole)))).toBe(whole);
});
