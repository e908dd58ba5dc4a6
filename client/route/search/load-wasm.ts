// Loads the compiled route search.
import { createFinder, type RouteFinder } from './finder.ts';
import { createWasmEngine, type WasmEngine, type WasmOptions } from './wasm-engine.ts';

const MODULE = new URL('./route-search.wasm', import.meta.url);

export type WasmFinder = RouteFinder & Pick<WasmEngine, 'stats' | 'recycle'>;

/** `src` is the file's address, an answer that carries it, or its bytes. */
export async function loadRouteWasm(
  src: URL | string | Response | BufferSource = MODULE,
  options?: WasmOptions,
): Promise<WasmFinder> {
  const file = src instanceof URL || typeof src === 'string' ? await fetch(src) : src;
  if (file instanceof Response && !file.ok) {
    throw new Error(`routewasm: ${file.status} ${file.url}`);
  }
  const bytes = file instanceof Response ? await file.arrayBuffer() : file;
  const engine = createWasmEngine(await WebAssembly.compile(bytes), options);
  return { ...createFinder(engine), stats: engine.stats, recycle: engine.recycle };
}
