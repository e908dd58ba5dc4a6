// What the tours of a day were compared with for avalanche danger. Pure.

export type DayCheck =
  { readonly against: 'bulletin'; readonly services: string } | { readonly against: 'estimate' };

/** From the ranking's own words; null for a day that nobody has checked. */
export function checkOf(
  index: { readonly avalanche?: { readonly status?: string } } | null | undefined,
): DayCheck | null {
  const status = index?.avalanche?.status ?? '';
  const services = /^bulletins from (\d+) services/.exec(status)?.[1];
  if (services) return { against: 'bulletin', services };
  return status.includes('estimates only') ? { against: 'estimate' } : null;
}
