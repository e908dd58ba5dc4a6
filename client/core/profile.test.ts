/*
 * Checks how settings are kept, followed by other tabs and read back from records that do not fit.
 * The tabs have a profile each over one shared store. Writing to it tells no other tab here, so a
 * test plays the storage event by calling `tell`.
 */
import { expect, test } from 'vitest';
import { fakeRuntime } from './fake-runtime.ts';
import { createProfile, PROFILE_KEY } from './profile.ts';

/** Two tabs of one browser; `tell` is how the second hears of the first. */
function tabs() {
  const { local } = fakeRuntime();
  const open = () => {
    let tell = (_: { key: string | null }) => {};
    // Catches the listener that `createProfile` registers, in place of the idle `tell` above.
    const page = { addEventListener: (_: string, listener: typeof tell) => (tell = listener) };
    const profile = createProfile(local, page as unknown as Window);
    const heard: string[][] = [];
    profile.on((...change) => heard.push(change));
    return { profile, heard, tell: (key: string | null = PROFILE_KEY) => tell({ key }) };
  };
  return { local, open };
}

test('a setting is kept, and other tabs follow', () => {
  const { local, open } = tabs();
  const [first, second] = [open(), open()];
  // A capital letter fails the field's pattern.
  expect(first.profile.set('skiPass', 'All')).toBe(false);
  expect(first.profile.set('skiPass', 'tirol')).toBe(true);
  // An unchanged value is accepted, but nobody is told again.
  expect(first.profile.set('skiPass', 'tirol')).toBe(true);
  expect(first.heard).toEqual([['skiPass', 'tirol', 'all']]);
  second.tell('another key');
  expect(second.heard).toEqual([]);
  second.tell();
  expect(second.heard).toEqual([['skiPass', 'tirol', 'all']]);
  expect(open().profile.get('skiPass')).toBe('tirol');

  local.remove(PROFILE_KEY);
  // No key means that the whole store was emptied, so the usual values return.
  second.tell(null);
  expect(second.profile.get('skiPass')).toBe('all');
});

// Fields are judged one by one: the blank spoils `skiPass` alone, and the name is kept.
test.each([
  ['a broken value', { v: 1, data: { skiPass: 'Has Blanks', name: 'Ida' } }, ['all', 'Ida']],
  ['a newer version', { v: 2, data: { skiPass: 'tirol' } }, ['all', '']],
  ['something else', 'text', ['all', '']],
])('%s in the store is passed over', (_, record, values) => {
  const { local, open } = tabs();
  local.write(PROFILE_KEY, JSON.stringify(record));
  const { profile } = open();
  expect([profile.get('skiPass'), profile.get('name')]).toEqual(values);
});

test('the record of a newer version stays as it is', () => {
  const { local, open } = tabs();
  const record = JSON.stringify({ v: 2, data: {} });
  local.write(PROFILE_KEY, record);
  const { profile } = open();
  profile.set('skiPass', 'tirol');
  // The new value holds in this tab's memory alone, as `set` writes nothing over a newer record.
  expect([profile.get('skiPass'), local.read(PROFILE_KEY)]).toEqual(['tirol', record]);
});
