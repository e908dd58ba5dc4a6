/** Lets waiting messages and events be heard. Sooner than a timer, which browsers delay by 4 ms. */
export function yieldTick(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** A part of the work is noticed late, and a slice should stay under 5 ms all the same. */
export const SLICE_MS = 3;

/** For long work that asks wherever it may rest whether a pause is due. */
export function createRests(
  { ticksMs }: { ticksMs(): number },
  yieldOnce: () => Promise<unknown> = yieldTick,
  sliceMs = SLICE_MS,
) {
  let startMs = ticksMs();
  return {
    isDue: () => ticksMs() - startMs >= sliceMs,
    async pause(): Promise<void> {
      await yieldOnce();
      startMs = ticksMs();
    },
  };
}
