// Writes the sample world from the command line: make-world.js <folder> [instant]
import { writeWorld } from './write-world.ts';

const [folder = '.sample', instant] = process.argv.slice(2);
const startMs = Date.now();
const nowMs = instant ? Date.parse(instant) : startMs;
const world = await writeWorld(
  folder,
  new URL('./world-worker.js', import.meta.url),
  nowMs,
  (stage, done, total) => {
    if (done === total) console.log(`${stage}: ${total} (${Date.now() - startMs} ms)`);
  },
);
console.log(`The sample world of ${world.today} lies in ${world.folder}`);
