// Finds the phone app's plugins by name.
import type { Callback, PhoneShell } from './phone-shell.ts';
import { nativeOn } from './phone-shell.ts';
import type { FindPlugin } from './plugin-types.ts';

const OWN = 'VelmoraNative';

/**
 * Each name is looked up once and the answer kept, null included. Outside the app nothing is kept,
 * so a shell that appears later is still found.
 */
export function createPlugins(): FindPlugin {
  const known = new Map<string, unknown>();

  function look(name: string): unknown {
    const shell = globalThis.phoneShell;
    try {
      if (!shell) return null;
      if (!shell.register) return headerProxy(shell, name);
      // Just a plain `false` from `has` rules a plugin out; a shell without `has` is still asked
      // to register it.
      return shell.has?.(name) === false ? null : (shell.register(name) ?? null);
    } catch {
      return null;
    }
  }

  function plugin(name: string): unknown {
    if (!nativeOn()) return null;
    if (!known.has(name)) known.set(name, look(name));
    return known.get(name);
  }
  return plugin as FindPlugin;
}

/** Null for a plugin that the app doesn't name. */
export function headerProxy(shell: PhoneShell, name: string): object | null {
  const { call, listen } = shell;
  const header = shell.headers?.find((each) => each.name === name);
  if (!call || (!header && name !== OWN)) return null;

  function subscribe(event: string, heard: (data: unknown) => void) {
    const id = listen?.(name, 'subscribe', { event }, heard);
    const remove = async () => {
      await call?.(name, 'unsubscribe', { event, id }).catch(() => {});
    };
    // `remove` is on the promise as well as in its result, so a caller can unsubscribe without
    // awaiting first.
    return Object.assign(Promise.resolve({ remove }), { remove });
  }

  function method(key: string): unknown {
    // Without a header each name passes for a promise method, so whether the app's own plugin has
    // it shows only in the call.
    const returns = header ? header.methods.find((each) => each.name === key)?.returns : 'promise';
    if (!returns) return undefined;
    if (returns === 'promise') return (options: object = {}) => call?.(name, key, options);
    return async (options: object, heard: Callback) => listen?.(name, key, options, heard);
  }

  return new Proxy(
    {},
    {
      get(_, key) {
        // A promise that ends with the plugin would take it for another promise.
        if (typeof key !== 'string' || key === 'then') return undefined;
        return key === 'on' ? subscribe : method(key);
      },
    },
  );
}

/** Null when the phone hasn't got what is asked for, or fails. */
export async function ifAvailable<Answer>(
  ask: () => Promise<Answer> | undefined,
): Promise<Answer | null> {
  try {
    // `ask` gives undefined where `?.` met a missing plugin or method. The `await` has to stay
    // inside the `try`, or a rejection would pass the `catch` by.
    return (await ask()) ?? null;
  } catch {
    return null;
  }
}
