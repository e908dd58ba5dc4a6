import { expect, test } from 'vitest';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import { createToast } from './toast.ts';

test('a long message that another one has covered comes back for its whole time', async () => {
  const runtime = fakeRuntime();
  const classes = new Set<string>();
  const classList = {
    add: (name: string) => void classes.add(name),
    remove: (name: string) => void classes.delete(name),
  };
  const line = { classList, textContent: '' };
  const toast = createToast({ $: () => line as never, runtime });
  const told = async (afterMs: number) => {
    await runtime.advance(afterMs);
    return classes.has('on') ? line.textContent : '';
  };
  toast('may be lost', 8000);
  expect(await told(800)).toBe('may be lost');
  toast('on');
  expect(await told(1000)).toBe('on');
  toast('off');
  expect(await told(1000)).toBe('off');
  expect(await told(2000)).toBe('may be lost');
  expect(await told(7000)).toBe('may be lost');
  expect(await told(2000)).toBe('');
});
