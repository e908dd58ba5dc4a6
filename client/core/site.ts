// What a deployment may call itself.
export const SITE_NAME = 'Brelkan';
export const SITE_TAGLINE = 'fresh snow, slope by slope';
/** Where the site lives, as its connection message names it. */
export const SITE_HOST = 'brelkan.example';
