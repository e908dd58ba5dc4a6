// npm start: installs, builds, writes the sample world and serves. With --watch (npm run dev) the
// page is built anew on each change, and with --real-size the world is as large as a publisher's.
import { install } from './install.mjs';

const parent = process.ppid;
await install();
// Who ends npm from outside ends the shell between, but not this process, which would keep the port.
setInterval(() => process.ppid === parent || process.exit(), 1000).unref();
const { build, watchPage } = await import('./build.mjs');
await build();
const { serve } = await import(new URL('../.cache/node/start.js', import.meta.url).href);
await serve(process.argv.includes('--real-size'));
if (process.argv.includes('--watch')) await watchPage();
