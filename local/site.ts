// The site as it is deployed: the request handler in front of folders that stand for its storage.

import type { Services } from '../client/core/services.ts';
import { handle } from '../edge/worker.ts';
import { readOrigin } from './files.ts';
import { folderBucket } from './folder-bucket.ts';
import type { Handler } from './http.ts';
import { withServices } from './services-record.ts';

export interface SiteFolders {
  /** The built page. */
  page: string;
  /** The sample world's published files. */
  world: string;
  /** Tours that were published here. */
  published: string;
}

export function createSite(folders: SiteFolders, services: () => Services): Handler {
  const bucket = folderBucket(folders.published);
  const roots = [folders.page, folders.world, folders.published];
  return async (request) => {
    // The hosting answers this path itself.
    if (new URL(request.url).pathname === '/cdn-cgi/trace')
      return new Response('fl=sample\nloc=AT\n');
    return handle(request, { TOUR_BUCKET: bucket }, (asked) =>
      readOrigin(roots, asked, (page) => withServices(page, services())),
    );
  };
}
