// Tells neighbours about an event in an order that is written down once, whatever order they were made
// in.

export interface OrderedSlots<Slot extends string, News> {
  /** The answer takes the listener off again. */
  on(slot: Slot, listener: (news: News) => void): () => void;
  tell(news: News): void;
}

/** A listener that throws is logged, and the others still hear. */
export function orderedSlots<Slot extends string, News>(
  order: readonly Slot[],
): OrderedSlots<Slot, News> {
  const listeners = new Map(order.map((slot) => [slot, new Set<(news: News) => void>()]));
  return {
    on(slot, listener) {
      const inSlot = listeners.get(slot);
      inSlot?.add(listener);
      return () => void inSlot?.delete(listener);
    },
    tell(news) {
      for (const [slot, inSlot] of listeners) {
        for (const listener of inSlot) {
          try {
            listener(news);
          } catch (error) {
            console.error(`${slot}: a listener failed`, error);
          }
        }
      }
    },
  };
}
