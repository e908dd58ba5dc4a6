// The browser's stores that hold the site. A new version empties them all.
export const STORE_PREFIX = 'brelkan-';
const VERSION = 'v2';
export const STATIC_STORE = `${STORE_PREFIX}static-${VERSION}`;
export const FIELD_STORE = `${STORE_PREFIX}fields-${VERSION}`;
export const APP_STORE = `${STORE_PREFIX}app-${VERSION}`;
export const CODE_STORE = `${STORE_PREFIX}code-${VERSION}`;
