// Runs in the page: the same changes to the browser's own database of drafts and to the one of the unit tests.
import { randomFrom } from '../../client/core/fake-runtime.ts';
import { databaseShelf } from '../../client/editor/document/draft-shelf.ts';
import { fakeShelf } from '../../client/editor/document/fake-shelf.ts';

export async function bothShelves(changes: number) {
  const random = randomFrom(1);
  const oneOf = (count: number) => Math.floor(random() * count);
  /** Each key once. */
  const marks = () => [...'abcd'].flatMap((key) => (oneOf(3) ? [] : { key, at: oneOf(9) }));
  const shelves = [databaseShelf(indexedDB), fakeShelf()];
  const states: string[][] = [];
  for (let change = 0; change < changes; change++) {
    const take = marks();
    const put = marks().map((mark) => ({ ...mark, isSpare: false, text: String(change) }));
    const both = shelves.map(async (shelf) => {
      await shelf.change(put, take);
      const drafts = await shelf.list();
      return drafts
        .map(({ key, at, text }) => [key, at, text].join())
        .sort()
        .join(' ');
    });
    states.push(await Promise.all(both));
  }
  return states;
}
