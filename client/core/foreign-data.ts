// Data of another host than the site's own, which only the page's address names. Anybody can make such a link,
// so every text that says whose data these are names that host.
import { t } from './language/i18n.ts';

/** Whom a host belongs to stands at its end. */
const LONGEST = 40;

/** "" for the site's own data, whose host is "". */
export function foreignNote(host: string): string {
  const short = host.length > LONGEST ? `…${host.slice(1 - LONGEST)}` : host;
  return host && t('Unofficial data from {host}', { host: short });
}
