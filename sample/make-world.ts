// Writes the sample world from the command line: make-world.js <folder> [instant] [--real-size]
import { parseArgs } from 'node:util';
import { REAL_SIZE } from './made-up/size.ts';
import { dropOlderWorld, type Report, writeWorld } from './write-world.ts';

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: { 'real-size': { type: 'boolean' } },
});
const [folder = '.sample', instant] = positionals;
const startMs = Date.now();
const nowMs = instant ? Date.parse(instant) : startMs;
const script = new URL('./world-worker.js', import.meta.url);
dropOlderWorld(folder, script);
const report: Report = (stage, done, total) => {
  if (done === total) console.log(`${stage}: ${total} (${Date.now() - startMs} ms)`);
};
const size = values['real-size'] && REAL_SIZE;
const world = await writeWorld(folder, script, nowMs, report, size || undefined);
console.log(`The sample world of ${world.today} lies in ${world.folder}`);
