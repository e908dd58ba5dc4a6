import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { faultsOf } from '../scripts/services.mjs';

test.each([
  ['{ "aerial": "https://a", "photos": { "camptocamp": { "pictures": "b", "site": "c" } } }', ''],
  ['{\n  "wether": "https://a"\n}', '(2,3)'],
  ['{ "encyclopedia": { "items": "a" } }', "'{ items: string; }'"],
  ['{ "aerial": "https://a", }', 'JSON'],
])('a file of outside services is looked through: %s', (text, told) => {
  const folder = mkdtempSync(join(tmpdir(), 'services-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'services.json');
  writeFileSync(file, text);
  if (told) expect(faultsOf(file)).toContain(told);
  else expect(faultsOf(file)).toBe('');
});
