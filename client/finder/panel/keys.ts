// The finder by keyboard: from the search field into the list and along its rows, and out again step by step.

export interface KeyParts {
  readonly root: HTMLElement;
  readonly field: HTMLElement;
  readonly list: HTMLElement;
  selected(): string | null;
  /** Shows its page beside the list. */
  select(key: string): void;
  /** On the map. */
  show(key: string): void;
  /** Rows are made as the reader comes near them: makes those of the whole page. */
  drawPage(): void;
  hasPopover(): boolean;
  /** Closes what was opened last. */
  escape(): void;
}

/** Where a key leads among so many rows; null for other keys. `at` is -1 from none. */
function rowAfter(key: string, at: number, count: number): number | null {
  const last = count - 1;
  if (key === 'Home') return 0;
  if (key === 'End') return last;
  if (key === 'ArrowDown') return Math.min(last, at + 1);
  return key === 'ArrowUp' ? Math.max(0, at - 1) : null;
}

export function listenToKeys(parts: KeyParts) {
  const { root, field, list } = parts;
  const rows = () => [...list.querySelectorAll<HTMLElement>('[data-key]')];

  function go(row: HTMLElement | undefined): void {
    if (!row?.dataset.key) return;
    parts.select(row.dataset.key);
    row.focus({ preventScroll: true });
    row.scrollIntoView({ block: 'nearest' });
  }

  function inList(event: KeyboardEvent): boolean {
    if (event.key === 'End') parts.drawPage();
    const all = rows();
    const selected = parts.selected();
    const at = all.findIndex(({ dataset }) => dataset.key === selected);
    if (event.key === 'Enter') {
      const key = (event.target as HTMLElement).closest<HTMLElement>('[data-key]')?.dataset.key;
      if (!key) return false;
      parts.show(key);
      return true;
    }
    const next = rowAfter(event.key, at, all.length);
    if (next === null) return false;
    go(all[next]);
    return true;
  }

  root.addEventListener('keydown', (event) => {
    // The map behind has keys of its own.
    event.stopPropagation();
    if (event.key === 'Escape') {
      event.preventDefault();
      parts.escape();
      return;
    }
    if (parts.hasPopover()) return;
    const target = event.target as Node;
    if (target === field && event.key === 'ArrowDown') {
      const all = rows();
      go(all.find(({ dataset }) => dataset.key === parts.selected()) ?? all[0]);
    } else if (!list.contains(target) || !inList(event)) return;
    event.preventDefault();
  });

  function onPage(event: KeyboardEvent): void {
    if (root.contains(event.target as Node)) return;
    event.stopImmediatePropagation();
    if (event.key !== 'Escape') return;
    event.preventDefault();
    parts.escape();
  }

  return {
    /** To the whole page: the focus may lie nowhere. */
    listen: () => window.addEventListener('keydown', onPage, { capture: true }),
    rest: () => window.removeEventListener('keydown', onPage, { capture: true }),
  };
}
