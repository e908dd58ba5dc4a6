const MOST_BYTES = 30e6;

/** Before it is read. Throws with a message for the person. The page's own texts have no size. */
export function refuseTooLarge({ size = 0 }: { readonly size?: number }): void {
  if (size > MOST_BYTES) throw new Error('that file is too large for a tour (30 MB limit)');
}
