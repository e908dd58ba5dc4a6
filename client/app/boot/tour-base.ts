// Runs before anything in the head resolves an address. A shared tour's page lies one folder deeper
// than the application, so that everything it names would be looked for under tour/.
import { tourBase } from './tour-folder.ts';

const base = tourBase(location.pathname);
if (base) {
  const element = document.createElement('base');
  element.href = base;
  document.head.append(element);
}
