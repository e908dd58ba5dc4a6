// Stands at the head of the page itself, for when its code does not come: a link may die at any moment, and an upload
// may have removed the files of a page that was kept.
import { installLanguage, loadTexts, t } from '../../core/language/i18n.ts';
import type { StuckMessage } from '../../sw/messages.ts';

declare global {
  var codeHasCome: () => void;
  var tellMissingCode: (error: unknown) => Promise<void>;
}

const STUCK_MS = 6000;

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

globalThis.codeHasCome = () => {
  clearTimeout(waiting);
  if (navigator.serviceWorker) navigator.serviceWorker.onmessage = null;
};

globalThis.tellMissingCode = async (error) => {
  console.error(error);
  clearTimeout(waiting);
  openSaved();
  addEventListener('online', reload);
  await loadTexts();
  installLanguage();
  const line = document.getElementById('splashErr')!;
  const again = document.getElementById('splashAgain')!;
  line.textContent = t('A part of this page could not be loaded');
  again.addEventListener('click', reload);
  line.hidden = again.hidden = false;
};
