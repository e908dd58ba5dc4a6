// Runs in the page: the track recorder in a phone app, with its rows in the menu.
import { browserRuntime as runtime } from '../../client/core/runtime.ts';
import { createPhoneFiles } from '../../client/phone/bridge/offline-files.ts';
import { createPlugins } from '../../client/phone/bridge/plugins.ts';
import { createFakeShell } from '../../client/phone/fake/fake-shell.ts';
import { createFakeFiles } from '../../client/phone/index/fake-files.ts';
import { createPhonePosition } from '../../client/phone/sensors/geolocation.ts';
import { initTrack } from '../../client/phone/track/track-recorder.ts';

const note = () => {};
const shell = createFakeShell({ disk: createFakeFiles() });
const flights: (readonly number[])[] = [];

export function inBrowser(): boolean {
  return start() !== null;
}

export function inPhone(): boolean {
  globalThis.phoneShell = shell;
  const position = createPhonePosition(createPlugins(), {
    local: runtime.local,
    note,
    isAndroid: true,
  });
  return position.installGeolocation() && start() !== null;
}

function start() {
  const plugin = createPlugins();
  return initTrack(
    {
      runtime,
      makeDraped: () => {
        throw new Error('there is no map to draw on');
      },
      frame: () => null,
      ts: () => null,
      poke: () => {},
      toast: () => {},
      heightAt: () => Number.NaN,
      flyTo: (...flight) => void flights.push(flight),
    },
    { plugin, note, files: createPhoneFiles(plugin, fetch) },
  );
}

export function showMenu(isOpen: boolean): void {
  const menu = document.getElementById('sheetMenu');
  menu?.classList.toggle('open', isOpen);
  menu?.classList.toggle('shut', !isOpen);
  document.getElementById('scrim')?.classList.toggle('on', isOpen);
}

/** So many metres to the north, a minute later each. */
export function walk(...metres: number[]): void {
  for (const [minute, north] of metres.entries()) {
    shell.emit('Geolocation', 'watchPosition', {
      timestamp: Date.now() + 60_000 * minute,
      coords: { latitude: 47 + north / 111_195, longitude: 11, accuracy: 8, altitude: 1800 },
    });
  }
}

export const flown = () => flights.map(([lon, , distM]) => [lon, distM]);
