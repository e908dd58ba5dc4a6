// The site as it is deployed: the request handler in front of folders that stand for its storage.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Services } from '../client/core/services.ts';
import type { FileMark } from '../client/phone/code/snapshot-plan.ts';
import { handle } from '../edge/worker.ts';
import { markOf } from './app-files.ts';
import { readOrigin } from './files.ts';
import { folderBucket } from './folder-bucket.ts';
import type { Handler } from './http.ts';
import { withServices } from './services-record.ts';

const PAGE = 'index.html';

export interface SiteFolders {
  /** The built page. */
  readonly page: string;
  /** The sample world's published files. */
  readonly world: string;
  /** Tours that were published here; they come before the sample's own. */
  readonly published: string;
  /** A script that plays the phone app around pages whose address asks for it. */
  readonly phone?: string;
}

/** The phone app is there before the page's first script. */
async function inPhone(page: string, script: string): Promise<string> {
  const code = await readFile(script, 'utf8');
  return page.replace(
    '<head>',
    () => `<head>\n<script>${code.replaceAll('</script', '<\\/script')}</script>`,
  );
}

/** The phone app takes a page only as its build's list has it, and here it has other services than that build. */
async function listAsServed(text: string, page: string, services: Services): Promise<string> {
  const list = JSON.parse(text) as { files: Record<string, FileMark> };
  const served = withServices(await readFile(join(page, PAGE), 'utf8'), services);
  return JSON.stringify({ ...list, files: { ...list.files, [PAGE]: markOf(Buffer.from(served)) } });
}

export function createSite(
  { page, world, published, phone }: SiteFolders,
  services: Services,
  nowMs: () => number = Date.now,
): Handler {
  const folders = [published, page, world] as const;
  const bucket = folderBucket(folders);
  return async (request) => {
    const { pathname, searchParams } = new URL(request.url);
    // The hosting answers this path itself.
    if (pathname === '/cdn-cgi/trace') return new Response('fl=sample\nloc=AT\n');
    const isInPhone = phone !== undefined && searchParams.has('phone');
    const answer = await handle(request, { TOUR_BUCKET: bucket }, (asked) =>
      readOrigin(folders, asked, async (text) => {
        if (pathname === '/app-files.json') return listAsServed(text, page, services);
        const served = withServices(text, services);
        return isInPhone ? inPhone(served, phone) : served;
      }),
    );
    // The phone app keeps the page at an address of its own, and must hear of missing files too.
    answer.headers.set('access-control-allow-origin', '*');
    answer.headers.set('access-control-expose-headers', 'date, age');
    // Pages compare their clock with it, and the world may live on another day than this machine.
    answer.headers.set('date', new Date(nowMs()).toUTCString());
    return answer;
  };
}
