// npm start: installs, builds, writes the sample world and serves. With --watch (npm run dev) the
// page is built anew on each change.
import { install } from './install.mjs';

install();
const { build } = await import('./build.mjs');
await build({ watch: process.argv.includes('--watch') });
process.argv.push('--serve');
await import(new URL('../.cache/node/start.js', import.meta.url).href);
