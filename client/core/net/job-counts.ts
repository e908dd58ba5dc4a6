// What became of the downloads so far. For diagnosis only.

const TALLY = {
  requested: 0,
  started: 0,
  done: 0,
  failed: 0,
  dropped: 0,
  aborted: 0,
  /** Landed when nobody waited any more. */
  abandonedDone: 0,
  requeued: 0,
};

export class JobCounts {
  readonly total = {
    ...TALLY,
    /** Requests that joined a read. */
    dedup: 0,
    forceReleased: 0,
    /** Declared sizes of what was withdrawn. */
    abandonedBytes: 0,
    focusSet: 0,
    focusedStarts: 0,
    jumps: 0,
    jumpDropped: 0,
  };
  readonly byKind: Record<string, typeof TALLY> = {};

  add(what: keyof typeof TALLY, kind: string | undefined): void {
    const name = kind || 'other';
    this.byKind[name] ??= { ...TALLY };
    this.byKind[name][what]++;
    this.total[what]++;
  }
}
