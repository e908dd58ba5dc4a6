// This page's or worker's own encoder of pictures.
import { createEncoder, type EncoderModule } from './encoder.ts';

const MODULE = new URL('./gpuenc.wasm', import.meta.url);

async function load(): Promise<EncoderModule> {
  const answer = await fetch(MODULE);
  if (!answer.ok) throw new Error(`gpuenc.wasm ${answer.status}`);
  const { instance } = await WebAssembly.instantiate(await answer.arrayBuffer(), { env: {} });
  return instance.exports as unknown as EncoderModule;
}

/**
 * Importing this fetches nothing: the first call that needs the module loads it, and later calls
 * share that one promise, even if it was rejected.
 */
export const { init, encodeTileMips, encodeForDevice, decodeForTest } = createEncoder(load);
