// Runs work when the page has nothing else to do.

interface IdleDeadline {
  timeRemaining?(): number;
}

export interface IdleHandle {
  readonly kind: 'idle' | 'timer';
  readonly id: number;
}

/** After `timeoutMs` at the latest; at once where the browser does not tell when it is idle. */
export function scheduleIdle(
  step: (deadline: IdleDeadline) => void,
  timeoutMs: number,
): IdleHandle {
  if (typeof requestIdleCallback === 'function') {
    return { kind: 'idle', id: requestIdleCallback(step, { timeout: timeoutMs }) };
  }
  const id = setTimeout(() => step({ timeRemaining: () => 5 }), 0);
  return { kind: 'timer', id: id as unknown as number };
}

export function cancelIdle({ kind, id }: IdleHandle): void {
  if (kind === 'idle') cancelIdleCallback(id);
  else clearTimeout(id);
}
