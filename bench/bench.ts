// Runs every measurement of this folder once, or with a name those of one file five times, as in
// "npm run bench -- track": then the middle one counts. Each module exports functions that take their figures.
import type { Bench, Figure, Take } from './lab/take.ts';

const modules = import.meta.glob<Record<string, Bench>>(['./*.ts', '!./bench.ts', '!./*.page.ts'], {
  eager: true,
});
const benches = new Map(
  Object.entries(modules).map(([path, module]) => [path.slice(2, -3), Object.values(module)]),
);

const [, , wanted] = process.argv;
const runs = wanted ? 5 : 1;
/** Each run that takes longer is told of, so that nobody wonders whether it still goes on. */
const LONG_RUN_MS = 2000;

const middle = (figures: readonly Figure[]) =>
  figures.toSorted((a, b) => Number.parseFloat(a.value) - Number.parseFloat(b.value))[runs >> 1]!;

const take: Take = async (measure) => {
  const taken: (readonly Figure[])[] = [];
  while (taken.length < runs) {
    const startMs = performance.now();
    taken.push(await measure());
    const isLong = performance.now() - startMs > LONG_RUN_MS;
    if (isLong && taken.length < runs) console.log(`  ${taken.length} of ${runs} runs …`);
  }
  for (const at of taken[0]!.keys()) {
    const { name, value } = middle(taken.map((figures) => figures[at]!));
    console.log(`  ${name}: ${value}`);
  }
};

if (wanted && !benches.has(wanted)) {
  throw new Error(`There is no ${wanted}, only ${[...benches.keys()].join(', ')}.`);
}
for (const [name, each] of benches) {
  if (wanted && name !== wanted) continue;
  console.log(runs > 1 ? `${name}, the middle of ${runs} runs` : name);
  const startMs = performance.now();
  for (const bench of each) await bench(take);
  console.log(`  (${((performance.now() - startMs) / 1000).toFixed(0)} s)`);
}
