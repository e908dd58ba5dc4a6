// Loads a part of the page that a weak link has cut short before. Browsers remember for as long as a page lives that
// a module could not be read, also one that others import: it runs under an address of its own from then on.
import { net } from './net/net.ts';

/** In the built code. */
const MODULE = /(["'`])\.\/([\w-]+\.js)\1/g;
const STATIC_IMPORT = /\b(?:from|import)\s*(["'`])\.\/([\w-]+\.js)\1/g;

declare global {
  /** Where modules run that could not be read at first, by the name of their file. All imports look here first. */
  var movedModules: Record<string, string> | undefined;
}

/** Whoever waits for longer sees that something loads. */
const QUICK_MS = 500;
let lastKey = 0;

const moving = new Map<string, Promise<void>>();

/** The site has a newer build, and this page's files are gone from it. */
export let isOutdated = false;

/** Rejects while the module, or one that it needs, still can't be read. */
function revive(name: string): Promise<void> {
  const begun =
    moving.get(name) ??
    move(name).catch((error: unknown) => {
      moving.delete(name);
      throw error;
    });
  moving.set(name, begun);
  return begun;
}

async function move(name: string): Promise<void> {
  const { href } = new URL(name, import.meta.url);
  const isSound = await import(/* @vite-ignore */ href).then(
    () => true,
    () => false,
  );
  if (isSound) return;
  const answer = await fetch(href);
  isOutdated ||= answer.status === 404;
  if (!answer.ok) throw new Error(`${answer.status} ${href}`);
  const code = await answer.text();
  await Promise.all([...code.matchAll(STATIC_IMPORT)].map(([, , needed]) => revive(needed)));
  const placed = code
    .replace(MODULE, (_, __, other) =>
      JSON.stringify(globalThis.movedModules?.[other] ?? new URL(other, href).href),
    )
    .replaceAll('import.meta.url', JSON.stringify(href));
  const home = URL.createObjectURL(new Blob([placed], { type: 'text/javascript' }));
  try {
    await import(/* @vite-ignore */ home);
  } catch (error) {
    URL.revokeObjectURL(home);
    throw error;
  }
  globalThis.movedModules = { ...globalThis.movedModules, [name]: home };
}

/** Workers need nothing before. */
let before = async (): Promise<void> => {};

/** All modules wait for it from now on. */
export function loadFirst(load: typeof before): void {
  before = load;
}

export async function loadModule<Module>(load: () => Promise<Module>): Promise<Module> {
  const key = `code ${++lastKey}`;
  const timer = setTimeout(() => net.begin(key, 0, '', { silent: true }), QUICK_MS);
  try {
    await before();
    return await loadPatiently(load);
  } finally {
    clearTimeout(timer);
    net.end(key);
  }
}

async function loadPatiently<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load();
  } catch (error) {
    // Not every browser's message tells which one it was.
    const [, , name] = new RegExp(MODULE.source).exec(String(load)) ?? [];
    if (!name) throw error;
    await revive(name);
    return load();
  }
}
