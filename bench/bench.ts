// Runs every measurement of this folder: each module exports functions that tell their figures.

type Measure = () => Promise<{ name: string; value: string }[]>;

const modules = import.meta.glob<Record<string, Measure>>(
  ['./*.ts', '!./bench.ts', '!./*.page.ts'],
  {
    eager: true,
  },
);

const figures = [];
for (const measure of Object.values(modules).flatMap((module) => Object.values(module))) {
  figures.push(...(await measure()));
}
const width = Math.max(...figures.map(({ name }) => name.length));
for (const { name, value } of figures) console.log(`${name.padEnd(width)}  ${value}`);
