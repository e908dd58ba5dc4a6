// Which outside addresses give aerial pictures, and which tells where the phone is.
import { readServices } from '../../core/services.ts';
import { PROVIDERS } from '../../ground/pictures/imagery.ts';

export interface OutsideAddresses {
  /** How the addresses of picture tiles begin. */
  readonly pictures: readonly string[];
  /** How that of the position by IP address begins; null where the page names no such service. */
  readonly position: string | null;
}

const { ipPosition } = readServices();

/** The registry of pictures grows while the map starts. */
export const outsideAddresses = (): OutsideAddresses => ({
  pictures: Object.values(PROVIDERS)
    .filter(({ url, overlay }) => url && !overlay)
    .map(({ url }) => url.slice(0, url.indexOf('{'))),
  position: ipPosition ? `${ipPosition}/v1/ip/` : null,
});
