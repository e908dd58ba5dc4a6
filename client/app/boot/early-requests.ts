// Asks for the first data files while the code is still loading.

import { requestEarly } from '../../core/net/early.ts';
import { dataRoots } from '../data-roots.ts';

function storedChannel(): string | null {
  try {
    return localStorage.getItem('velmora.channel');
  } catch {
    return null;
  }
}

globalThis.__early = requestEarly(
  dataRoots({
    location,
    base: document.baseURI,
    query: new URLSearchParams(location.search),
    isNative: globalThis.phoneShell?.isNative === true,
    channel: storedChannel(),
  }),
);
