// What the sources of the countries have in common: where they answer, and where they have imagery.
import { readServices } from '../core/services.ts';
import type { Ring } from './imagery-provider.ts';
import outlines from './outlines.json' with { type: 'json' };

/** Without an origin there is no address, and the source is not offered. */
export function tilesOf(id: string, path: string): string {
  const origin = readServices().orthophotos?.[id];
  return origin ? origin + path : '';
}

export const outline = (name: keyof typeof outlines): readonly Ring[] => [
  outlines[name].split(' ').map((point) => {
    const [lon, lat] = point.split(',').map(Number);
    return [lon, lat] as const;
  }),
];
