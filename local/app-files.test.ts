import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { planSnapshotUpdate, verifyFileHash } from '../client/phone/code/snapshot-plan.ts';
import { appFiles } from './app-files.ts';

test('the phone app fetches the page and its code, and finds them whole', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'build-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const names = ['sw.js', 'js/app.js', 'index.html', 'build.json', 'places/a.json', 'icons/a.png'];
  for (const name of names) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), `${name} é`);
  }
  const files = appFiles(folder, names);
  const { toDownload } = planSnapshotUpdate(files);
  expect(toDownload).toEqual(['icons/a.png', 'index.html', 'js/app.js']);
  for (const name of toDownload) {
    const bytes = new Uint8Array(readFileSync(join(folder, name)));
    expect(await verifyFileHash(bytes, ...files[name]!)).toMatchObject({ ok: true });
  }
});
