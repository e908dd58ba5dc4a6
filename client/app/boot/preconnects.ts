// Opens connections to the outside hosts that the first view asks.
import { readServices } from '../../core/services.ts';

const { ipPosition, aerial, satellite } = readServices();
for (const href of new Set([ipPosition, aerial, satellite])) {
  // Only a connection of the requests' own mode, without credentials, is used by them.
  if (href) {
    const link = { rel: 'preconnect', href, crossOrigin: 'anonymous' };
    document.head.append(Object.assign(document.createElement('link'), link));
  }
}
