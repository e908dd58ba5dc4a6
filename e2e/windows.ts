// The windows that the page is laid out for, with a mouse and with a finger, in short and in long words.
import type { BrowserContextOptions } from 'playwright-core';

const phone = { isMobile: true, hasTouch: true };

export const WINDOWS: readonly (BrowserContextOptions & { size: string; locale: string })[] = [
  { size: '1280x800', locale: 'en' },
  { size: '1000x700', locale: 'fr' },
  { size: '768x1024', locale: 'de', hasTouch: true },
  { size: '390x844', locale: 'de', ...phone },
  { size: '375x667', locale: 'fr', ...phone },
  { size: '844x390', locale: 'en', ...phone },
  { size: '667x375', locale: 'fr', ...phone },
  ...[
    '1366x650', // a laptop
    '1280x593', // whose screen is scaled to 150 %
    '1024x474',
    '960x540',
    '640x593', // half of its screen
    '640x400', // a page at twice its size
    '640x297',
    '390x350', // a phone in split screen
    '360x640',
    '320x568',
    '280x653', // one that is folded
  ].flatMap((size) => [
    { size, locale: 'en' },
    { size, locale: 'de', hasTouch: true },
  ]),
];

export const sizeOf = ({ size }: { size: string }) => {
  const [width = 0, height = 0] = size.split('x').map(Number);
  return { width, height };
};
