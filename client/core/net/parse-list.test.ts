import { expect, test } from 'vitest';
import { parseList } from './parse-list.ts';

test.each([
  ['[{"a":[1,2],"b":"}]"}, {"c":"\\"{"} ,[3]]', 3],
  [' [ ] ', 0],
  ['{"a":[{"b":1},{"c":2}]}', 0],
  ['[1,{"a":2}]', 0],
  ['[{"a":2},1,{"a":3}]', 1],
  ['[{"a":2},"x"]', 1],
])('%s is read as ever, with %d pauses', async (text, pauses) => {
  let paused = 0;
  const pause = async () => void paused++;
  expect(await parseList(text, pause)).toEqual(JSON.parse(text));
  expect(paused).toBe(pauses);
});

test.each(['', '[{"a":1}', '[{"a":1},]', '[{"a":}]', '[{"a":1}] x', '<html>'])(
  '%j is refused',
  async (text) => {
    await expect(parseList(text, async () => {})).rejects.toThrow(SyntaxError);
  },
);
