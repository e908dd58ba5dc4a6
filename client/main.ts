// Starts the page: reads the newest forecast and the terrain's index, and says what came of it.
import { takeEarly } from './app/boot/early.ts';
import { dataRoots } from './app/data-roots.ts';
import { elementFinder } from './app/page-elements.ts';
import { createSplash } from './app/progress/splash.ts';
import { fmtDate, innsbruckToday } from './core/days/calendar.ts';
import type { ForecastManifest } from './core/forecast-data.ts';
import { installLanguage, t } from './core/language/i18n.ts';
import { net } from './core/net/net.ts';
import { browserRuntime } from './core/runtime.ts';

const $ = elementFinder(document);
installLanguage($('language'), $('unitsLang'));
const splash = createSplash($, net, browserRuntime);
net.on(splash.update);

// A closed sheet costs no drawing.
for (const sheet of document.querySelectorAll('.sheet:not(.open)')) sheet.classList.add('shut');

const roots = dataRoots({
  location,
  base: document.baseURI,
  query: new URLSearchParams(location.search),
  isNative: globalThis.phoneShell?.isNative === true,
  channel: browserRuntime.local.read('velmora.channel'),
});

async function readFirst<T>(name: 'current' | 'terrain', url: string): Promise<T> {
  const answer = await (takeEarly(name, url) ?? fetch(url));
  if (!answer.ok) throw new Error('the forecast tree did not answer');
  return answer.json() as Promise<T>;
}

async function start(): Promise<void> {
  if (!document.createElement('canvas').getContext('webgl2')) {
    splash.fail(
      'This app needs WebGL 2, which this browser or graphics driver does not provide. A current Chrome, Safari, Edge or Firefox usually does.',
    );
    return;
  }
  splash.step('boot', t("Finding today's forecast"));
  splash.step('terrain', t('Terrain index'));
  const [manifest] = await Promise.all([
    readFirst<ForecastManifest>('current', `${roots.DATA_LIVE}/current.json`),
    readFirst('terrain', `${roots.TERRAIN}/index.json`),
  ]);
  splash.step('terrain', undefined, 'ok');
  const day = manifest.today ?? innsbruckToday();
  splash.step('boot', `${t('Forecast')}: ${fmtDate(day)}`, 'ok');
  splash.fail('The forecast is here, but this version cannot draw the map yet.');
}

start().catch((error: Error) => {
  const isUnreachable = error instanceof TypeError || !navigator.onLine;
  splash.fail(
    isUnreachable
      ? t('Check your connection. The snow comes back as soon as the forecast can load.')
      : `Could not load the forecast: ${error.message}`,
  );
});
