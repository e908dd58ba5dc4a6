// Settings that belong to the person and not to the map. Every open tab follows them.
import { isRecord, parsed } from './foreign-json.ts';
import type { TextStore } from './runtime.ts';

export const PROFILE_KEY = 'brelkan.profile';
const VERSION = 1;

const FIELDS = {
  name: { usual: '', isValid: (text: string) => text.length <= 60 },
  /** The id of a ski pass, or "all" for none. */
  skiPass: { usual: 'all', isValid: (text: string) => /^[a-z0-9_]{1,40}$/.test(text) },
} as const;

export type ProfileField = keyof typeof FIELDS;
type Values = Record<ProfileField, string>;

const NAMES = Object.keys(FIELDS) as ProfileField[];

type Listener = (field: ProfileField, value: string, before: string) => void;

export interface Profile {
  get(field: ProfileField): string;
  /** False for a value that the field cannot have. */
  set(field: ProfileField, value: string): boolean;
  /** Told of every change, whichever tab made it. The answer stops that. */
  on(listener: Listener): () => void;
}

/** Null for a record that a newer version of the page wrote: it is neither read nor replaced. */
function readRecord(text: string | null): Readonly<Record<string, unknown>> | null {
  const record = parsed(text ?? '');
  if (!isRecord(record) || !Number.isInteger(record.v)) return {};
  if ((record.v as number) > VERSION) return null;
  return isRecord(record.data) ? record.data : {};
}

const isValid = (field: ProfileField, value: unknown): value is string =>
  typeof value === 'string' && FIELDS[field].isValid(value);

export function createProfile(
  local: Pick<TextStore, 'read' | 'write'>,
  page: Pick<Window, 'addEventListener'>,
): Profile {
  const readKept = () => readRecord(local.read(PROFILE_KEY));

  function keptValues(): Values {
    const kept = readKept() ?? {};
    const valueIn = (field: ProfileField) =>
      isValid(field, kept[field]) ? kept[field] : FIELDS[field].usual;
    return Object.fromEntries(NAMES.map((field) => [field, valueIn(field)])) as Values;
  }

  const values = keptValues();
  const listeners = new Set<Listener>();

  function change(field: ProfileField, value: string): void {
    const before = values[field];
    values[field] = value;
    for (const listener of [...listeners]) {
      try {
        listener(field, value, before);
      } catch (error) {
        console.warn('profile listener failed', error);
      }
    }
  }

  page.addEventListener('storage', ({ key }) => {
    // Without a key everything was deleted.
    if (key !== null && key !== PROFILE_KEY) return;
    const kept = keptValues();
    for (const field of NAMES) if (kept[field] !== values[field]) change(field, kept[field]);
  });

  return {
    get: (field) => values[field],

    set(field, value) {
      if (!isValid(field, value)) return false;
      if (value === values[field]) return true;
      if (readKept()) {
        const data = { ...values, [field]: value };
        local.write(PROFILE_KEY, JSON.stringify({ v: VERSION, data }));
      }
      change(field, value);
      return true;
    },

    on(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
}
