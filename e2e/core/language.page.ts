// Runs in the page: the static page translated once, and the language pills.
import {
  installLanguage,
  language,
  languagePills,
  speak,
} from '../../client/core/language/i18n.ts';
import { textsIn } from '../../client/core/language/messages.ts';
import { cm, describe, setRef } from '../../client/core/language/units.ts';

export function install(markup: string) {
  // The texts must be in place before installLanguage translates the markup with them.
  speak(textsIn(language));
  document.body.innerHTML = markup;
  const host = document.createElement('div');
  host.append(...languagePills(() => host.append('no texts')));
  installLanguage();
  // Read before the pills join the body, so that the returned markup holds only what was passed
  // in.
  const text = document.body.innerHTML;
  document.body.append(host);
  return { text, lang: document.documentElement.lang, pills: host.textContent };
}

export function depths() {
  // With 2.54 as the reference, 23 cm gives 23 / 2.54 = 9.06, shown as 9.1.
  setRef(2.54);
  return [cm(23), describe()];
}
