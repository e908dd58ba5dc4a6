/*
 * Runs the webcams against a fake line API whose connection and files the test sets itself, first
 * failing and then answering, and watches the requests, the toasts and the record that comes out.
 */
import { expect, test, vi } from 'vitest';
import { noLabels } from '../../map/map-alone.ts';
import { fakeLineApi } from '../lines/fake-line-api.ts';

// In place before the dynamic import below; a static import would run the module ahead of these
// lines.
vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {} }));
vi.stubGlobal('document', { addEventListener() {} });
const { createWebcams } = await import('./webcams.ts');

test('webcams that a ski area asked for in vain are asked for again, and missed aloud, once switched on', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const api = fakeLineApi([11, 47]);
  const told: string[] = [];
  const webcams = createWebcams(
    {
      ...api,
      reporting: () => false,
      labels: noLabels(),
      toast: (text) => told.push(text),
      matchView: () => {},
      card: { close: () => false },
      isOffline: () => false,
    },
    { painters: [], paint: () => {} },
  );
  api.view.isOnline = false;
  expect([await webcams.list(), told]).toEqual([[], []]);
  webcams.layer.setOn(true);
  await api.clock.advance(0);
  // One request from list() and one from setOn(), but a single toast, as the first failed with the
  // layer off.
  expect([api.asked.length, told]).toEqual([2, ['webcams are unavailable right now']]);

  api.view.isOnline = true;
  api.files.set('./places/webcams_alps.json', { webcams: [{ slug: 'a', lon: 11, lat: 47 }] });
  webcams.layer.setOn(false);
  webcams.layer.setOn(true);
  await api.clock.advance(0);
  expect(webcams.find('a')?.title).toBe('a');
});
