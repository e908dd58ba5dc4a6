// What the scene counts of its own work, for the census.

const PHASES = ['select', 'plan', 'drawn', 'nodes', 'flags', 'request', 'cull', 'fields'] as const;

export type Phase = (typeof PHASES)[number];

export const makeCounts = () => ({
  /** Bytes of the height and picture files read. */
  bytes: 0,
  /** Reads started, by level. */
  requests: {
    heights: {} as Record<number, number>,
    pictures: {} as Record<number, number>,
  },
  heightsOut: {
    issued: 0,
    stored: 0,
    discarded: 0,
    refetchAfterEvict: 0,
    refetchAfterDiscard: 0,
  },
  /** What became of a tile's heights the last time. */
  heightsSeen: new Map<string, 'stored' | 'discarded'>(),
  merge: { held: 0, timedOut: 0, composed: 0 },
  seasonFallbacks: 0,
  fields: {
    resamples: 0,
    ms: 0,
    maxMs: 0,
    frames: 0,
    lastFrameResamples: 0,
    lastFrameMs: 0,
    seeds: 0,
    snowTiles: 0,
  },
  hShare: { rebinds: 0, sharedCreated: 0, ownCreated: 0 },
  passes: { passes: 0, selections: 0, pictureUsers: 0, drawnHit: 0 },
  /** Milliseconds by the clock. */
  phaseMs: Object.fromEntries(PHASES.map((phase) => [phase, 0])) as Record<Phase, number>,
  peakTextureBytes: 0,
});

export function countAt(levels: Record<number, number>, z: number): void {
  levels[z] = (levels[z] ?? 0) + 1;
}
