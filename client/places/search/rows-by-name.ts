// Rows of one folded name, in the order of their list.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

interface Namesakes {
  readonly name: string;
  readonly rows: readonly PlaceRow[];
}

/** Of each list, those that were asked for last: to write an address takes several looks at one name. */
const last = new WeakMap<readonly PlaceRow[], Namesakes>();

export function rowsNamed(list: readonly PlaceRow[], name: string): readonly PlaceRow[] {
  const known = last.get(list);
  if (known?.name === name) return known.rows;
  const rows = list.filter((row) => normalizeSearchText(row.name) === name);
  last.set(list, { name, rows });
  return rows;
}
