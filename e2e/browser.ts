// How the tests' Chromium starts: with software WebGL 2, and without calls home.
import { ensureChromium } from '../scripts/chromium.mjs';

/**
 * The first two would open with each page behind its address bar, and the third is a process in stock: together more
 * work than an empty page. The others are of Playwright's own list, which this one replaces.
 */
const UNWANTED = [
  'WebUIOmniboxPopup',
  'WebUIOmniboxAimPopup',
  'SpareRendererForSitePerProcess',
  'AvoidUnnecessaryBeforeUnloadCheckSync',
  'AvoidCorsURLLoaderRestartOnRedirect',
  'DestroyProfileOnBrowserClose',
  'HttpsUpgrades',
  'PaintHolding',
  'ThirdPartyStoragePartitioning',
];

const FLAGS = [
  '--enable-unsafe-swiftshader',
  '--disable-quic',
  '--no-first-run',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  `--disable-features=${UNWANTED.join()}`,
  // No foreign host is reached. A route that refuses them would switch off the browser's cache.
  '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1, EXCLUDE localhost',
];

/**
 * `isFrosted`: panels look as on a graphics card. In software that takes all cores for each frame; else WebGL alone is
 * drawn that way.
 */
export const chromiumOptions = ({ isFrosted = false } = {}) => ({
  executablePath: ensureChromium(),
  args: [`--use-angle=${isFrosted ? 'swiftshader' : 'swiftshader-webgl'}`, ...FLAGS],
});
