/** One clock's hold on it. */
export interface SharedInstant {
  /** Minutes of the day in Vienna. */
  when(): { readonly date: string | null; readonly minutes: number };
  /** Calls back when day or hour change; the answer ends that. */
  onWhen(changed: () => void): () => void;
  setMinutes(minutes: number): void;
  hasDate(iso: string): boolean;
  setDate(iso: string): void;
  /** The clock is on the screen, and off it. */
  hold(): void;
  release(): void;
}
