// Measures how fast a device draws frames in which nothing but the snow moves. Pure: the caller brings the
// times.

/** Frames that go by unmeasured, while shaders compile, and those of one measurement. */
const CALM_FRAMES = 90;
const SAMPLES = 90;

export class FrameWatch {
  readonly #samplesMs: number[] = [];
  #calm = 0;

  /** What was measured so far still counts. */
  warmUp(): void {
    this.#calm = 0;
  }

  restart(): void {
    this.#calm = 0;
    this.#samplesMs.length = 0;
  }

  /** Answers the median when a measurement is complete. */
  add(frameMs: number): number | undefined {
    if (this.#calm < CALM_FRAMES) {
      this.#calm++;
      return undefined;
    }
    this.#samplesMs.push(frameMs);
    if (this.#samplesMs.length < SAMPLES) return undefined;
    const sorted = this.#samplesMs.splice(0).sort((a, b) => a - b);
    return sorted[SAMPLES / 2];
  }
}
