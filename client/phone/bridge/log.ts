// What the phone app's parts did last, for whoever looks for a fault on a phone.

export type LogKind =
  | 'boot'
  | 'fix'
  | 'heading'
  | 'thermal'
  | 'volume'
  | 'storage'
  | 'debug'
  | 'network'
  | 'offline'
  | 'appcode'
  | 'track';

export interface NativeLogEntry {
  /** Milliseconds since 1970. */
  readonly t: number;
  readonly kind: LogKind;
  readonly text: string;
}

export type Note = (kind: LogKind, text: string) => void;

const MOST = 60;

export interface NativeLog {
  readonly note: Note;
  /** Oldest first. */
  entries(): NativeLogEntry[];
  /** The answer ends it. */
  on(heard: (entry: NativeLogEntry) => void): () => void;
}

export function createLog(): NativeLog {
  const entries: NativeLogEntry[] = [];
  const listeners = new Set<(entry: NativeLogEntry) => void>();
  return {
    note(kind, text) {
      const entry = { t: Date.now(), kind, text };
      entries.push(entry);
      if (entries.length > MOST) entries.shift();
      // The phone app copies the console into the phone's own log.
      console.info(`[native] ${kind}: ${text}`);
      for (const heard of listeners) {
        try {
          heard(entry);
        } catch {
          // A broken listener must not stop what is being noted.
        }
      }
    },
    entries: () => [...entries],
    on(heard) {
      listeners.add(heard);
      return () => void listeners.delete(heard);
    },
  };
}
