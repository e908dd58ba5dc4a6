// npm run build: the page as it goes online, in dist/. SERVICES names the file with its outside services.
import { install } from './install.mjs';

install();
const { build } = await import('./build.mjs');
await build();
if (!process.env.SERVICES)
  console.log('The page will ask no outside service: SERVICES names none.');
