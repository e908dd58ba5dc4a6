// Rows by their folded names, in the order of their list; made once for each list.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';

const madeFor = new WeakMap<readonly PlaceRow[], Map<string, PlaceRow[]>>();

export function rowsByName(rows: readonly PlaceRow[]): ReadonlyMap<string, readonly PlaceRow[]> {
  let byName = madeFor.get(rows);
  if (!byName) {
    byName = new Map();
    for (const row of rows) {
      const name = normalizeSearchText(row.name);
      const namesakes = byName.get(name);
      if (namesakes) namesakes.push(row);
      else byName.set(name, [row]);
    }
    madeFor.set(rows, byName);
  }
  return byName;
}
