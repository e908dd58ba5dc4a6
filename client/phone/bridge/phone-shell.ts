// The phone app as its web view shows it to the page: functions of plugins, called by name.

export interface PluginHeader {
  readonly name: string;
  readonly methods: readonly { readonly name: string; readonly returns: 'promise' | 'callback' }[];
}

export type Callback = (data: unknown, error?: unknown) => void;

export interface PhoneShell {
  readonly isNative: boolean;
  readonly platform: 'android' | 'ios';
  /** The app's own plugin joins too late to be among them. */
  readonly headers?: readonly PluginHeader[];
  /** Some apps make the plugins' objects themselves. */
  readonly register?: (plugin: string) => unknown;
  readonly has?: (plugin: string) => boolean;
  readonly call?: (plugin: string, method: string, options: object) => Promise<unknown>;
  /** Tells the callback's id. */
  readonly listen?: (plugin: string, method: string, options: object, heard: Callback) => string;
  /** Under which address the web view may load a file. */
  readonly webAddress: (file: string) => string;
}

declare global {
  /** Set by the phone app's web view before the page's first script. */
  var phoneShell: PhoneShell | undefined;
}

export type Platform = PhoneShell['platform'] | 'web';

export function nativeOn(): boolean {
  try {
    return globalThis.phoneShell?.isNative === true;
  } catch {
    return false;
  }
}

export const platform = (): Platform => (nativeOn() && globalThis.phoneShell?.platform) || 'web';
