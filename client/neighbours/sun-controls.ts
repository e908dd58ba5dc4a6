// The sun on its ring around the date pill.

export interface SunControls {
  /**
   * Writes the pill's second line. While shadows are on it is the clock, which only a `warning` may
   * follow.
   */
  runLine(line: HTMLElement, text: string, warning?: boolean): void;
  paint(): void;
}
