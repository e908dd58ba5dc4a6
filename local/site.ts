// The site as it is deployed: the request handler in front of folders that stand for its storage.
import type { Services } from '../client/core/services.ts';
import { handle } from '../edge/worker.ts';
import { readOrigin } from './files.ts';
import { folderBucket } from './folder-bucket.ts';
import type { Handler } from './http.ts';
import { withServices } from './services-record.ts';

export interface SiteFolders {
  /** The built page. */
  readonly page: string;
  /** The sample world's published files. */
  readonly world: string;
  /** Tours that were published here; they come before the sample's own. */
  readonly published: string;
}

export function createSite({ page, world, published }: SiteFolders, services: Services): Handler {
  const folders = [published, page, world] as const;
  const bucket = folderBucket(folders);
  return async (request) => {
    // The hosting answers this path itself.
    if (new URL(request.url).pathname === '/cdn-cgi/trace') {
      return new Response('fl=sample\nloc=AT\n');
    }
    return handle(request, { TOUR_BUCKET: bucket }, (asked) =>
      readOrigin(folders, asked, (text) => withServices(text, services)),
    );
  };
}
