// Tours that nobody has sorted into the network yet are drawn as whole lines. Beyond the network's extent, the
// files of all mapped tours serve.
import { addressOf } from '../../core/published.ts';
import type { TileAddresses } from '../files/tile-files.ts';
import { graphCovers, graphFile, graphIndex } from './graph-files.ts';

/** Where the layer of day tours finds its lines. */
export const UNSORTED_TOURS: TileAddresses = {
  indexUrl: (region) => graphFile(region, 'index'),
  tileUrl: (region, key) => graphFile(region, `unsorted/${key}`),
  adaptIndex: (file) => graphIndex(file, 'unsorted_tiles'),
  fallbackIndexUrl: (region) => addressOf('overlay', 'tours', region, 'index'),
  fallbackTileUrl: (region, key) => addressOf('overlay', 'tours', region, key),
  includeFallback: ({ bbox }, ...place) => !graphCovers(bbox, ...place),
};
