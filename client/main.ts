import './styles/look.css';
import './styles/page.css';
import './later-styles.css';
import { startApp } from './app/app.ts';
import { loadLaterTexts, loadTexts } from './core/language/i18n.ts';
import { loadFirst } from './core/load-module.ts';
import { nq } from './core/raster/nq.ts';
import { nativeOn } from './phone/bridge/phone-shell.ts';

loadFirst(loadLaterTexts);

/** What belongs to the phone app is loaded there, and where a developer asks for its panel. */
async function loadPhone() {
  const isDebugged = /[?&]native_debug=1(&|$)/.test(location.search);
  if (!nativeOn() && !isDebugged) return undefined;
  await loadLaterTexts();
  const { startPhone } = await import('./phone/start.ts');
  return startPhone({ isDebugged, early: Object.values(globalThis.__early ?? {}) });
}

/** In the phone app, workers that start before its part is there would read past the phone's copies. */
const phoneReady = loadPhone().finally(() => nq.start());

void Promise.all([phoneReady, loadTexts()]).then(([phone]) => startApp(phone));
