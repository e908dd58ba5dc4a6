// npm run bench: prints what the code costs on this machine.
import { ensureChromium } from './chromium.mjs';
import { install } from './install.mjs';

install();
process.env.CHROMIUM = ensureChromium();
const { build } = await import('./build.mjs');
await build();
await import(new URL('../.cache/node/bench.js', import.meta.url).href);
