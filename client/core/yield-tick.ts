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
