import { expect, test } from 'vitest';
import { parseRows } from './parse-rows.ts';

const many = <Row>(row: (i: number) => Row) => Array.from({ length: 9000 }, (_, i) => row(i));

test.each([
  [
    'rows with lists',
    true,
    { fields: ['id', 'via'], items: many((i) => [`t${i}`, [[], [i]], null]), n: 1 },
  ],
  ['records', true, { date: null, areas: many((i) => ({ id: i, parts: [i, [i]] })) }],
  ['a list of its own', true, many((i) => ({ id: i, hours: { t: [i, -i] } }))],
  ['names like the end of a row', false, { items: many((i) => [`Alm ${i}],["`, '],[']) }],
  ['numbers only', true, { items: many((i) => [i, 10_000_000 + i]) }],
  ['rows further down', false, { day: { items: many((i) => [`${i}`, 'Ötztal']) }, items: [[1]] }],
  ['no rows', false, many((i) => i)],
])('a long table is what it would be if parsed at once: %s', async (_, isCut, table) => {
  const text = JSON.stringify(table);
  let rests = 0;
  const value = await parseRows(text, async () => void rests++);
  expect(JSON.stringify(value)).toBe(text);
  expect(rests > 0).toBe(isCut);
});

test('a table that ends early is refused', async () => {
  const text = JSON.stringify({ items: many((i) => [`t${i}`, i, 'Ötztal']) });
  await expect(parseRows(text.slice(0, -1), async () => {})).rejects.toThrow(SyntaxError);
});
