// What pages tell the service worker, and what it answers.

/** Comes from a page that stands, and so has all the code that it needs. */
export interface KeepMessage {
  readonly cmd: 'keep';
  /** Of the page's build. */
  readonly build: string;
  /** The terrain release that the page draws, if any; former builds do not tell. */
  readonly ground?: string;
  /** The page's own address. */
  readonly page: string;
  /** What it has read without the worker, which came later. */
  readonly files: readonly string[];
}

/** Comes from a page whose code does not. The answer has the same `cmd`, and tells that the next page has all of it. */
export interface StuckMessage {
  readonly cmd: 'stuck';
  /** Former builds do not tell. */
  readonly build?: string;
}

export interface CountsMessage {
  readonly cmd: 'swlog';
}

export type ToSiteKeeper = KeepMessage | StuckMessage | CountsMessage;
