// Stands in the page itself and tells when the code did not come, as after an upload that removed the
// files of a page that was kept.
import { installLanguage, loadTexts, t } from '../../core/language/i18n.ts';

declare global {
  var tellMissingCode: (error: unknown) => Promise<void>;
}

globalThis.tellMissingCode = async (error) => {
  console.error(error);
  const reload = () => location.reload();
  addEventListener('online', reload);
  await loadTexts();
  installLanguage();
  const line = document.getElementById('splashErr')!;
  const again = document.getElementById('splashAgain')!;
  line.textContent = t('A part of this page could not be loaded');
  again.addEventListener('click', reload);
  line.hidden = again.hidden = false;
};
