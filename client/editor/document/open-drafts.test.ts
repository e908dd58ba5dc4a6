import { expect, test, vi } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { addStroke } from '../../route/document/paint.ts';
import { beside, SUMMIT } from '../fake-editor.ts';
import { openDrafts } from './open-drafts.ts';

test('the browser is asked to keep tours once a hand has drawn, not when an earlier one opens', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const persist = vi.fn(async () => true);
  vi.stubGlobal('navigator', { storage: { persist } });
  const doc = newRoute({ title: 'Last winter' });
  const paint = (path = [SUMMIT, beside(100)]) => ({ path, radius: 80 });
  addStroke(doc, paint());
  const runtime = fakeRuntime();
  runtime.local.write('velmora.route.draft', JSON.stringify({ doc, start: null }));
  const opening = openDrafts(runtime, { open: () => ({}) as IDBOpenDBRequest });
  await runtime.advance(5000);
  const drafts = await opening;

  const tour = { key: Symbol(), ...drafts.last()! };
  void drafts.write(tour); // as soon as its ground is read
  void drafts.write({ key: Symbol(), doc: newRoute(), start: null });
  expect(persist).not.toHaveBeenCalled();
  addStroke(tour.doc, paint([SUMMIT, beside(-100)]));
  void drafts.write(tour);
  expect(persist).toHaveBeenCalledTimes(1);
});
