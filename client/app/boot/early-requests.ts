// Asks for the first data files while the code is still loading.
import { dataRoots } from '../data-roots.ts';
import { requestEarly } from './early.ts';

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
