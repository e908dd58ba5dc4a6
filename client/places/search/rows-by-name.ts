// Rows of one folded name, in the order of their list.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { textsOf } from './row-texts.ts';

/** Made once for each list: each place that opens is looked up by its name. */
const madeFor = new WeakMap<readonly PlaceRow[], readonly string[]>();

function namesOf(list: readonly PlaceRow[]): readonly string[] {
  let names = madeFor.get(list);
  if (!names) {
    names = list.map((row) => normalizeSearchText(row.name));
    madeFor.set(list, names);
  }
  return names;
}

export function rowsNamed(list: readonly PlaceRow[], name: string): readonly PlaceRow[] {
  const names = namesOf(list);
  return list.filter((_, i) => names[i] === name);
}

/** Makes what addresses are looked up by ahead of the first place that opens: a part at each step. */
export function* prepareNames(list: readonly PlaceRow[]): Generator<unknown> {
  yield textsOf(list);
  yield namesOf(list);
}
