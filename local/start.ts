// Starts the local site: writes what the sample world lacks, then serves the page, its data and the
// stand-ins for outside services.
import { fork } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { readRelief } from '../sample/ground/open-ground.ts';
import { REAL_SIZE, type Size } from '../sample/made-up/size.ts';
import type { Order } from '../sample/make-world.ts';
import { dropOlderWorld, groundIn, openWorld } from '../sample/open-world.ts';
import {
  encyclopediaArticles,
  encyclopediaIds,
  encyclopediaPictures,
} from '../sample/services/encyclopedia.ts';
import { liftStatus } from '../sample/services/lift-status.ts';
import { keepPainted, pictureServices } from '../sample/services/pictures.ts';
import { position } from '../sample/services/position.ts';
import { createServices } from '../sample/services/stand-ins.ts';
import { southTyrolTimetable, swissTimetable } from '../sample/services/timetables.ts';
import { tourPictures } from '../sample/services/tour-pictures.ts';
import { drivingTimes, transitReach } from '../sample/services/travel.ts';
import { ensemble, forecast } from '../sample/services/weather.ts';
import { type WebcamPainter, webcamPictures } from '../sample/services/webcams.ts';
import { type Job, startThreads, type Threads } from '../sample/threads.ts';
import type { Report } from '../sample/write-world.ts';
import { alone } from '../scripts/alone.mjs';
import { type Handler, type LocalServer, listen } from './http.ts';
import { findRasters } from './missing-rasters.ts';
import { servicesAt } from './services-record.ts';
import { createSite } from './site.ts';
import { keepOnToday } from './world-upkeep.ts';

/** What is built for another thread or process lies beside this file's own bundle. */
const THREAD = new URL('./world-worker.js', import.meta.url);
const WRITER = new URL('./make-world.js', import.meta.url);
const PAINTERS = 4;
/** Few other tools take it: the height of Mont Blanc in metres. */
const USUAL_PORT = 4807;
/** Behind the usual site's two, so that browsers keep the files of both worlds apart. */
const REAL_SIZE_PORT = USUAL_PORT + 2;
/** Sites on several ports share one world, which one at a time writes. */
const lockOf = (sample: string) => join(sample, 'writing');

/** In a process of its own: threads that have ended leave much of their memory to theirs. */
const write = (order: Order, report: Report = () => {}) =>
  new Promise<void>((resolve, reject) => {
    fork(WRITER, [JSON.stringify(order)])
      .on('message', (progress) => report(...(progress as Parameters<Report>)))
      .on('error', reject)
      .on('exit', (code) =>
        code === 0 ? resolve() : reject(new Error('The sample world could not be written.')),
      );
  });

/** Brings a world to the day of an instant. */
export const updateWorld = (...order: Order) => alone(lockOf(order[0]), () => write(order));

export interface LocalSite {
  /** The address to open, with a final slash. */
  readonly address: string;
  close(): Promise<void>;
}

export interface SiteOptions {
  /** The built page. */
  page: string;
  /** Everything that is written: the world and painted pictures. */
  sample: string;
  /** Tours that are published here. */
  published: string;
  /** The built script of the phone app that is played. */
  phone?: string;
  /** The page's port; the stand-ins take the next one. 0 takes any two. */
  port: number;
  /** The clock that the world's days follow. */
  nowMs?: () => number;
  report?: Report;
  /** Of a world beside the usual one, which is served instead. */
  size?: Size;
}

const notYet: Handler = async () => new Response('still starting', { status: 503 });

export async function startSite(options: SiteOptions): Promise<LocalSite> {
  const { page, sample, published, phone, port, nowMs = Date.now, report, size } = options;
  let [answerPage, answerServices] = [notYet, notYet];
  const servers: LocalServer[] = [];
  let threads: Threads | undefined;
  let stopUpkeep = () => {};
  const close = async () => {
    stopUpkeep();
    await Promise.all([...servers.map((server) => server.close()), threads?.close()]);
  };

  try {
    // Before the long work, so that a taken port is told at once.
    servers.push(await listen((request) => answerPage(request), port));
    servers.push(await listen((request) => answerServices(request), port && port + 1));
    const order = [sample, nowMs(), size] as const;
    await alone(lockOf(sample), () => {
      dropOlderWorld(sample, THREAD);
      return write(order, report);
    });
    const world = openWorld(...order);
    stopUpkeep = keepOnToday((atMs) => updateWorld(sample, atMs, size), nowMs);
    const ask = (job: Job) => {
      threads ??= startThreads(THREAD, readRelief(groundIn(sample)), PAINTERS);
      return threads.ask(job) as Promise<Uint8Array>;
    };
    const paint = keepPainted(
      (tile, look) => ask({ kind: 'picture', tile, look, world }),
      join(sample, 'pictures'),
    );
    const paintView: WebcamPainter = (picture) => ask({ kind: 'webcam', picture, world });
    answerServices = createServices([
      position,
      forecast,
      ensemble(nowMs),
      encyclopediaIds,
      encyclopediaArticles,
      encyclopediaPictures,
      swissTimetable(nowMs),
      southTyrolTimetable(nowMs),
      webcamPictures(paintView, nowMs),
      liftStatus(nowMs),
      ...tourPictures(paintView),
      drivingTimes,
      transitReach,
      ...pictureServices(paint),
    ]);
    const site = createSite(
      { page, world: world.folder, published, phone },
      servicesAt(servers[1].origin),
      nowMs,
    );
    const findRaster = findRasters(world, (tile) => ask({ kind: 'ground', tile, world }));
    answerPage = size ? async (request) => site(await findRaster(request)) : site;
  } catch (error) {
    await close();
    throw error;
  }
  return { address: `${servers[0].origin}/`, close };
}

/** One line that is written over until its work is done. */
export function showProgress(stage: string, done: number, total: number): void {
  const line = `  ${stage}: ${done} of ${total}`;
  if (process.stdout.isTTY) {
    process.stdout.write(`\r${line.padEnd(60)}${done === total ? '\n' : ''}`);
  } else if (done === total) console.log(line);
}

/** What `npm start` and `npm run real-size` run, once everything is built. */
export async function serve(isRealSize = false): Promise<void> {
  const port = Number(process.env.PORT || (isRealSize ? REAL_SIZE_PORT : USUAL_PORT));
  if (!Number.isInteger(port) || port < 1 || port > 65534) {
    fail(`PORT must be a number from 1 to 65534, not "${process.env.PORT}".`);
  }
  if (!existsSync('.sample/world')) {
    console.log('Writing the sample world, once; this takes a minute or two …');
  }
  const site = await startSite({
    page: 'dist',
    sample: '.sample',
    published: isRealSize ? '.sample/larger-published' : '.sample/published',
    ...(isRealSize && { size: REAL_SIZE }),
    phone: '.cache/phone/phone.js',
    port,
    report: showProgress,
  }).catch((error: NodeJS.ErrnoException & { port?: number }) => {
    if (!error.port) throw error;
    const why = error.code === 'EACCES' ? 'kept for the system' : 'in use';
    fail(`Port ${error.port} is ${why}. Choose another one, such as: PORT=4900 npm start`);
  });
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => void site.close().finally(() => process.exit(0)));
  }
  console.log(`\nOpen ${site.address}\n`);
}

function fail(message: string): never {
  console.error(message);
  process.exit(1);
}
