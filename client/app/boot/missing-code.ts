// Stands at the head of the page itself, for when its code comes slowly or not at all: a link may die at any moment,
// and an upload may have removed the files of a page that was kept.
import { installLanguage, loadTexts, t } from '../../core/language/i18n.ts';
import type { StuckMessage } from '../../sw/messages.ts';
import { mb } from '../progress/splash.ts';

declare global {
  /** Of each file that the page starts with, as it is sent. */
  var codeBytes: Readonly<Record<string, number>> | undefined;
  var codeHasCome: () => void;
  var tellMissingCode: (error: unknown) => Promise<void>;
}

const STUCK_MS = 6000;
const LOOK_MS = 500;

const reload = () => location.reload();

/** The device may have an older page with all of its code. */
function openSaved(): void {
  const workers = navigator.serviceWorker;
  if (!workers?.controller) return;
  const build = document.querySelector<HTMLMetaElement>('meta[name=build]')?.content ?? '';
  const stuck: StuckMessage = { cmd: 'stuck', build };
  workers.onmessage = ({ data }) => {
    if (data?.cmd === stuck.cmd) reload();
  };
  workers.controller.postMessage(stuck);
}

const waiting = setTimeout(openSaved, STUCK_MS);

/** On a slow link the code takes a minute, in which the loading screen would seem dead. */
function tellProgress(): void {
  const line = document.getElementById('splashBytes');
  const files = Object.entries(globalThis.codeBytes ?? {});
  if (!line || !files.length) return;
  const come = performance.getEntriesByType('resource').map(({ name }) => name);
  const sum = (of: typeof files) => of.reduce((all, [, bytes]) => all + bytes, 0);
  const got = sum(files.filter(([file]) => come.some((name) => name.endsWith(file))));
  line.textContent = t('{n} of {total}', { n: mb(got), total: mb(sum(files)) });
}

const telling = setInterval(tellProgress, LOOK_MS);

globalThis.codeHasCome = () => {
  clearTimeout(waiting);
  clearInterval(telling);
  if (navigator.serviceWorker) navigator.serviceWorker.onmessage = null;
};

globalThis.tellMissingCode = async (error) => {
  console.error(error);
  clearTimeout(waiting);
  clearInterval(telling);
  openSaved();
  addEventListener('online', reload);
  await loadTexts();
  installLanguage();
  const line = document.getElementById('splashErr')!;
  const again = document.getElementById('splashAgain')!;
  line.textContent = t('A part of this page could not be loaded');
  again.addEventListener('click', reload);
  again.hidden = false;
  document.getElementById('splash')!.classList.add('failed');
};
