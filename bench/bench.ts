// Runs every measurement of this folder, or with a name those of one file, as in "npm run bench -- track". Each
// module exports functions that tell their figures.

type Measure = () => Promise<{ name: string; value: string }[]>;

const modules = import.meta.glob<Record<string, Measure>>(
  ['./*.ts', '!./bench.ts', '!./*.page.ts'],
  {
    eager: true,
  },
);

const [, , wanted] = process.argv;
const chosen = Object.keys(modules).filter((path) => !wanted || path === `./${wanted}.ts`);

const figures = [];
for (const measure of chosen
  .map((path) => modules[path])
  .flatMap((module) => Object.values(module))) {
  figures.push(...(await measure()));
}
const width = Math.max(...figures.map(({ name }) => name.length));
for (const { name, value } of figures) console.log(`${name.padEnd(width)}  ${value}`);
