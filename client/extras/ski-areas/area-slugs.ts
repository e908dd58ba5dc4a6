// What ski areas are called in addresses.
import { slugText } from '../../core/address/place-slug.ts';
import type { SkiArea } from './ski-area.ts';

const LONGEST = 48;
const ID_LETTERS = 4;

/** Without what stands in brackets. */
export const slugify = (text: string): string =>
  slugText(text.replace(/\(.*?\)/g, ' '))
    .slice(0, LONGEST)
    .replace(/-$/, '');

/** Each area of a file gets a name of its own; those of one name are told apart by their ids. */
export function assignSlugs(areas: readonly SkiArea[]): readonly SkiArea[] {
  const bases = areas.map(({ name, id }) => slugify(name) || id);
  const bearers = new Map<string, number>();
  for (const base of bases) bearers.set(base, (bearers.get(base) ?? 0) + 1);
  const taken = new Set<string>();
  for (const [at, area] of areas.entries()) {
    const base = bases[at];
    const own = area.id.replace(/^[a-z]/, '').slice(0, ID_LETTERS);
    let slug = bearers.get(base) === 1 ? base : `${base}-${own}`;
    for (let n = 2; taken.has(slug); n++) slug = `${base}-${n}`;
    taken.add(slug);
    area.slug = slug;
  }
  return areas;
}
