/*
 * Feeds fileText blobs in several encodings, some with a wrong or missing declaration, and expects
 * the same letters back. Plain strings become UTF-8 in a Blob; bytes and wide build the other
 * encodings by hand.
 */
import { expect, test } from 'vitest';
import { fileText } from './file-text.ts';

/**
 * One byte a letter, so codes must stay below 256.
 */
const bytes = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));
const wide = (text: string, isLittle: boolean) => {
  const units = Uint16Array.from(text, (letter) => letter.charCodeAt(0));
  // A DataView sets the byte order explicitly, where a Uint16Array would use the machine's own.
  const view = new DataView(new ArrayBuffer(2 * units.length));
  units.forEach((unit, i) => {
    view.setUint16(2 * i, unit, isLittle);
  });
  return view;
};
const named = (encoding: string) => `<?xml version='1.0' encoding='${encoding}'?><gpx>`;

test.each<[string, BlobPart]>([
  ['nothing told', '<gpx>Žďár, Ötztal'],
  ['UTF-8 with its mark', `\ufeff${named('UTF-8')}Žďár, Ötztal`],
  ['the encoding of a Czech desktop', bytes(`${named('windows-1250')}\x8e\xef\xe1r, \xd6tztal`)],
  ['two bytes a letter', wide(`\ufeff${named('UTF-16')}Žďár, Ötztal`, true)],
  ['two bytes a letter, the higher first and no mark', wide('<gpx>Žďár, Ötztal', false)],
  ['two bytes a letter told, one written', `${named('utf-16')}Žďár, Ötztal`],
  ['an unknown encoding', `${named('latin-unicorn')}Žďár, Ötztal`],
])('reads the letters of a file with %s', async (_, part) => {
  // The greedy pattern strips everything up to the last ">", declaration included.
  expect((await fileText(new Blob([part]))).replace(/<.*>/, '')).toBe('Žďár, Ötztal');
});

test.each(['<gpx>', named('UTF-8')])(
  'reads western letters that are no UTF-8, after %s',
  async (head) => {
    // \xd6 opens a two-byte sequence in UTF-8, but "t" can't continue it, so strict decoding
    // throws and windows-1252 gives "Ö".
    expect(await fileText(new Blob([bytes(`${head}\xd6tztal`)]))).toBe(`${head}Ötztal`);
  },
);
