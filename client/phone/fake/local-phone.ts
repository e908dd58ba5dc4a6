// Plays the phone app around a page of the local site. Runs before the page's own scripts.
import { createBrowserDisk } from './browser-disk.ts';
import { createFakeShell } from './fake-shell.ts';

const platform = new URLSearchParams(location.search).get('phone') === 'ios' ? 'ios' : 'android';
const shell = createFakeShell({
  platform,
  disk: createBrowserDisk(),
  fetch: window.fetch.bind(window),
  // The local site has the newest build already.
  restart: () => location.reload(),
});
globalThis.phoneShell = shell;
window.fetch = shell.webFetch;

// The phone is where the browser says, so that its developer tools can move it.
navigator.geolocation.watchPosition(
  (position) => {
    shell.phone.position = position;
    shell.emit('Geolocation', 'watchPosition', position);
  },
  () => {},
  { enableHighAccuracy: true },
);

// Under this name the page takes itself for the app's own copy, and its data comes from elsewhere.
if (location.hostname === 'localhost') {
  localStorage.setItem('velmora.channel', `http://127.0.0.1:${location.port}`);
}
