// Which shortcut a key press means. Pure.

/** One way to press a shortcut: a key by its place on the keyboard, or by the character it gives. */
export interface KeySpec {
  /** The same key on every layout; Shift must be as `shift` says. */
  readonly code?: string;
  readonly shift?: boolean;
  /** Whatever Shift is, since layouts differ in what needs it. */
  readonly key?: string;
  /** Control or Command. */
  readonly ctrl?: boolean;
  /** Shown instead of the key's own name. */
  readonly label?: string;
  /** Works, but tooltips do not name it. */
  readonly quiet?: boolean;
}

interface WithKeys {
  readonly id: string;
  readonly keys: readonly KeySpec[];
}

export type KeyPress = Pick<
  KeyboardEvent,
  'code' | 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey'
>;

function isPressed(spec: KeySpec, event: KeyPress): boolean {
  if (event.altKey || (event.ctrlKey || event.metaKey) !== (spec.ctrl === true)) return false;
  if (spec.code) return event.code === spec.code && event.shiftKey === (spec.shift === true);
  return spec.ctrl ? event.key.toLowerCase() === spec.key?.toLowerCase() : event.key === spec.key;
}

/** The first of the table that matches. */
export const findIn = <Row extends WithKeys>(
  rows: readonly Row[],
  event: KeyPress,
): Row | undefined => rows.find(({ keys }) => keys.some((spec) => isPressed(spec, event)));

const signature = ({ code, shift, key, ctrl }: KeySpec) =>
  code ? `code:${shift ? 'S+' : ''}${code}` : `key:${ctrl ? 'C+' : ''}${key}`;

/** Presses that two rows claim. */
export function conflictsIn(rows: readonly WithKeys[]): string[] {
  const owners = new Map<string, string>();
  return rows.flatMap(({ id, keys }) =>
    keys.flatMap((spec) => {
      const press = signature(spec);
      const owner = owners.get(press) ?? id;
      owners.set(press, owner);
      return owner === id ? [] : [`${press}: ${owner} and ${id}`];
    }),
  );
}
