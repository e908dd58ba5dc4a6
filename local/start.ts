// Starts the local site: writes the sample world where it is missing, then serves page, data and the
// stand-ins for outside services.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { viennaDay } from '../client/core/days/vienna-clock.ts';
import { keepPainted, pictureServices } from '../sample/services/pictures.ts';
import { position } from '../sample/services/position.ts';
import { createServices } from '../sample/services/stand-ins.ts';
import { startThreads, type Threads } from '../sample/threads.ts';
import { writeWorld } from '../sample/write-world.ts';
import { type Handler, type LocalServer, listen } from './http.ts';
import { servicesAt } from './services-record.ts';
import { createSite } from './site.ts';

const THREAD = new URL('./world-worker.js', import.meta.url);
const HOUR_MS = 3_600_000;
/** Forecasts count as old after 14 hours. */
const REFRESH_MS = 6 * HOUR_MS;

/** Brings a world to the day of an instant. */
export const updateWorld = (sample: string, nowMs: number) => writeWorld(sample, THREAD, nowMs);

export interface LocalSite {
  /** The address to open. */
  readonly address: string;
  close(): Promise<void>;
}

export interface SiteOptions {
  /** The built page. */
  page: string;
  /** Everything that is written: the world, painted pictures, published tours. */
  sample: string;
  /** The page's port; the stand-ins take the next one. 0 takes any two. */
  port: number;
  /** Freezes the world's day. */
  nowMs?: () => number;
  report?: Parameters<typeof writeWorld>[3];
}

export async function startSite(options: SiteOptions): Promise<LocalSite> {
  const { page, sample, port, nowMs = Date.now, report } = options;
  let site: Handler = async () => new Response('starting', { status: 503 });
  // The ports first: a taken one is told before the long work.
  const pageServer = await listen((request) => site(request), port);
  let services: LocalServer;
  let threads: Threads | undefined;
  const world = await writeWorld(sample, THREAD, nowMs(), report);
  const paint = keepPainted(
    (tile, look) => {
      threads ??= startThreads(THREAD, 4);
      return threads.ask({ kind: 'picture', tile, look, world }) as Promise<Uint8Array>;
    },
    join(sample, 'pictures'),
  );
  try {
    services = await listen(
      createServices([position, ...pictureServices(paint)]),
      port && port + 1,
    );
  } catch (error) {
    await pageServer.close();
    throw error;
  }
  site = createSite({ page, world: world.folder, published: join(sample, 'published') }, () =>
    servicesAt(services.origin),
  );

  let writtenMs = nowMs();
  const timer = setInterval(() => {
    const isNewDay = viennaDay(nowMs()) !== viennaDay(writtenMs);
    if (!isNewDay && nowMs() - writtenMs < REFRESH_MS) return;
    writtenMs = nowMs();
    updateWorld(sample, writtenMs).catch(console.error);
  }, 60_000);

  return {
    address: `${pageServer.origin}/`,
    async close() {
      clearInterval(timer);
      await Promise.all([pageServer.close(), services.close(), threads?.close()]);
    },
  };
}

/** One line that is written over until the work is done. */
function showProgress(stage: string, done: number, total: number): void {
  const line = `  ${stage}: ${done} of ${total}`;
  if (process.stdout.isTTY)
    process.stdout.write(`\r${line.padEnd(60)}${done === total ? '\n' : ''}`);
  else if (done === total) console.log(line);
}

async function main(): Promise<void> {
  const port = Number(process.env.PORT || 5173);
  if (!Number.isInteger(port) || port < 1 || port > 65534) {
    throw new Error(`PORT must be a number from 1 to 65534, not "${process.env.PORT}"`);
  }
  if (!existsSync('.sample/world'))
    console.log('Writing the sample world (about half a minute, once) …');
  const site = await startSite({ page: 'dist', sample: '.sample', port, report: showProgress });
  console.log(`\nOpen ${site.address}\n`);
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      void site.close().finally(() => process.exit(0));
    });
  }
}

if (process.argv.includes('--serve')) {
  main().catch((error: NodeJS.ErrnoException) => {
    const isTaken = error.code === 'EADDRINUSE';
    console.error(
      isTaken
        ? `Port ${(error as { port?: number }).port} is in use. Choose another: PORT=5200 npm start`
        : error.message,
    );
    process.exit(1);
  });
}
