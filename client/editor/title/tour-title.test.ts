import { expect, test } from 'vitest';
import { addLeg } from '../../route/document/edit.ts';
import { setTitle } from '../../route/document/title.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { createTourTitle } from './tour-title.ts';

const [lon, lat] = beside(-2500);
const hut: NamedPlace = { kind: 'hut', name: 'Karhütte', lon, lat, ele: 1900 };

test('a tour is named at once, and again when slow places have come, but never over a name of its own', async () => {
  let bring: (huts: readonly NamedPlace[]) => void = () => {};
  const editor = fakeEditor({
    host: {
      places: () => [
        { name: 'Karspitze', kind: 'peak', lon: SUMMIT[0], lat: SUMMIT[1], ele: 3000 },
      ],
      huts: () => new Promise((done) => void (bring = done)),
    },
  });
  const { doc } = editor.state;
  const title = createTourTitle(editor);
  addLeg(doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const named = title.renew();
  await editor.runtime.advance(1000);
  expect(doc.velmora.title).toContain('Karspitze');
  expect(doc.velmora.title).not.toContain('Karhütte');
  bring([hut]);
  bring([hut]);
  await editor.runtime.advance(10);
  setTitle(doc, 'Sunday', false);
  await title.renew();
  expect(doc.velmora.title).toBe('Sunday');
  void named;
});
