// The world that page tests see: the same on every day.

/** Wednesday, 20 January 2027, 10:00 in Vienna. */
export const TEST_NOW_MS = Date.UTC(2027, 0, 20, 9);

/** Kept between runs, so that it is written once. */
export const TEST_SAMPLE = '.cache/test-world';

/** The page's clock runs on from this moment. Workers keep the machine's. */
export function startClockAt(startMs: number): void {
  const aheadMs = startMs - Date.now();
  window.Date = new Proxy(Date, {
    construct: (real, values, target) =>
      Reflect.construct(real, values.length ? values : [real.now() + aheadMs], target),
    get: (real, name) =>
      name === 'now' ? () => real.now() + aheadMs : Reflect.get(real, name, real),
  });
}
