// npm run bench: prints what the code costs on this machine.
import { install } from './install.mjs';

await install();
const { ensureChromium } = await import('./chromium.mjs');
process.env.CHROMIUM = ensureChromium();
const { build } = await import('./build.mjs');
await build();
await import(new URL('../.cache/node/bench.js', import.meta.url).href);
