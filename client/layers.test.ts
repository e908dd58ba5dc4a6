// A folder imports only itself and those before it. Files at the root start the page and may import
// all, and so may tests.
import { readdirSync, readFileSync } from 'node:fs';
import { sep } from 'node:path';
import { dirname, join } from 'node:path/posix';
import { expect, test } from 'vitest';
import { LAYERS } from './layers.ts';

const TARGET = /(?:\bfrom|\bimport|\bimport\(|\bnew URL\()\s*['"](\.[^'"]+)['"]/g;

test('imports point down the layers', () => {
  const wrong: string[] = [];
  for (const found of readdirSync('client', { recursive: true, encoding: 'utf8' })) {
    const file = found.replaceAll(sep, '/');
    if (!file.endsWith('.ts') || file.endsWith('.test.ts') || !file.includes('/')) continue;
    const layer = LAYERS.indexOf(file.split('/')[0] ?? '');
    if (layer < 0) wrong.push(`${file} lies in no layer`);
    for (const [, target = ''] of readFileSync(join('client', file), 'utf8').matchAll(TARGET)) {
      const to = LAYERS.indexOf(join(dirname(file), target).split('/')[0] ?? '');
      if (to < 0 || to > layer) wrong.push(`${file} imports ${target}`);
    }
  }
  expect(wrong).toEqual([]);
});
