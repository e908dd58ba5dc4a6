// A heap of samples by cost. Which of two equal ones comes out first decides between equal routes.

export class Heap {
  size: i32 = 0;
  /**
   * Parallel to `values`: slot n has its children at 2n + 1 and 2n + 2, neither with a smaller
   * key. Only the first `size` slots count.
   */
  private keys: Float64Array = new Float64Array(1024);
  private values: Int32Array = new Int32Array(1024);

  /**
   * Keeps the arrays at the length they have grown to; stale entries are overwritten by later
   * pushes.
   */
  clear(): void {
    this.size = 0;
  }

  push(key: f64, value: i32): void {
    if (this.size === this.keys.length) this.grow();
    const keys = this.keys;
    const values = this.values;
    let slot = this.size++;
    while (slot > 0) {
      const parent = (slot - 1) >> 1;
      // An equal parent stays above, so a newcomer doesn't overtake it on the way up.
      if (!(keys[parent] > key)) break;
      keys[slot] = keys[parent];
      values[slot] = values[parent];
      slot = parent;
    }
    keys[slot] = key;
    values[slot] = value;
  }

  /** Not for an empty heap. */
  pop(): i32 {
    const keys = this.keys;
    const values = this.values;
    const top = values[0];
    const size = --this.size;
    // The last entry fills the gap at the top, sinking while a child has a smaller key.
    const key = keys[size];
    const value = values[size];
    let slot: i32 = 0;
    for (let child: i32 = 1; child < size; child = 2 * slot + 1) {
      // Between equal children the left one moves up.
      if (child + 1 < size && keys[child + 1] < keys[child]) child++;
      if (keys[child] >= key) break;
      keys[slot] = keys[child];
      values[slot] = values[child];
      slot = child;
    }
    keys[slot] = key;
    values[slot] = value;
    return top;
  }

  private grow(): void {
    const keys = new Float64Array(2 * this.size);
    const values = new Int32Array(2 * this.size);
    keys.set(this.keys);
    values.set(this.values);
    this.keys = keys;
    this.values = values;
  }
}
