// Writes what is missing of a sample world, for the site that starts this process.
import type { Size } from './made-up/size.ts';
import { writeWorld } from './write-world.ts';

export type Order = readonly [root: string, nowMs: number, size?: Size];

const [root, nowMs, size] = JSON.parse(process.argv[2]) as Order;
// All is written, or the site has ended.
process.once('disconnect', () => process.exit());
const script = new URL('./world-worker.js', import.meta.url);
await writeWorld(root, script, nowMs, (...progress) => process.send?.(progress), size);
process.disconnect();
