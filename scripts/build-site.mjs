// npm run build: the page as it goes online, in dist/. SERVICES names the file with its outside services.
import { install } from './install.mjs';
import { faultsOf } from './services.mjs';

const { SERVICES } = process.env;

await install();
const faults = SERVICES ? faultsOf(SERVICES) : '';
if (faults) {
  console.error(faults);
  process.exit(1);
}
const { build } = await import('./build.mjs');
await build();
if (!SERVICES) console.log('The page will ask no outside service: SERVICES names none.');
