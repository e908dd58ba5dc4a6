// Writes the sample world from the command line: make-world.js <folder> [instant]
import { dropOlderWorld, writeWorld } from './write-world.ts';

const [folder = '.sample', instant] = process.argv.slice(2);
const startMs = Date.now();
const nowMs = instant ? Date.parse(instant) : startMs;
const script = new URL('./world-worker.js', import.meta.url);
dropOlderWorld(folder, script);
const world = await writeWorld(folder, script, nowMs, (stage, done, total) => {
  if (done === total) console.log(`${stage}: ${total} (${Date.now() - startMs} ms)`);
});
console.log(`The sample world of ${world.today} lies in ${world.folder}`);
