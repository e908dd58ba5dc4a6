// Rows of one folded name, in the order of their list.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

/** Made once for each list: each place that opens is looked up by its name. */
const madeFor = new WeakMap<readonly PlaceRow[], readonly string[]>();

export function rowsNamed(list: readonly PlaceRow[], name: string): readonly PlaceRow[] {
  const names = madeFor.get(list) ?? list.map((row) => normalizeSearchText(row.name));
  madeFor.set(list, names);
  return list.filter((_, i) => names[i] === name);
}
