// What lies under the data layer, and the control that chooses it.

export type Background = 'topo' | 'satellite';

export interface BackgroundControl {
  /** As chosen. */
  readonly mode: Background;
  /** As seen: Topo wherever the camera is too far out for pictures. */
  readonly shown: Background;
  readonly auto: boolean;
  /** The camera is that far out. */
  setAuto(on: boolean): void;
  /** A `silent` choice is not the user's own; without `keep` the device forgets it. */
  set(mode: Background, options?: { silent?: boolean; keep?: boolean }): void;
  /** Starts on Topo because the network is slow; false when somebody had chosen already. */
  startSlow(): boolean;
  syncUrl(): void;
}
