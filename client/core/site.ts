// What a deployment may call itself.
export const SITE_NAME = 'Brelkan';
export const SITE_TAGLINE = 'fresh snow, slope by slope';
/** The tagline in German, French, Italian and Spanish. */
export const SITE_TAGLINE_TRANSLATIONS = [
  'Neuschnee, Hang für Hang',
  'neige fraîche, pente par pente',
  'neve fresca, pendio per pendio',
  'nieve fresca, ladera a ladera',
] as const;

/** For the page's markup and its manifest, which can't import them. */
export const withSiteNames = (text: string) =>
  text.replaceAll('{site}', SITE_NAME).replaceAll('{tagline}', SITE_TAGLINE);

/** Where the site lives, as its connection message names it. */
export const SITE_HOST = 'brelkan.example';
/** Serves data and terrain to the beta host too. */
export const LIVE_ORIGIN = `https://${SITE_HOST}`;
export const BETA_HOST_NAME = `beta.${SITE_HOST}`;
/** Under which scheme the phone app serves its own copy of the page. */
export const PHONE_SCHEME = 'brelkan:';

/** Whether the phone app serves the page from its own files, which lie beside no data. */
export const isPhoneCopy = ({ protocol, hostname }: Pick<URL, 'protocol' | 'hostname'>) =>
  protocol === PHONE_SCHEME || hostname === 'localhost';
