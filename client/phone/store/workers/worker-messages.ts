// What a worker and the page tell each other of the worker's requests.

/** The first thing that a worker hears. */
export interface WorkerStart {
  /** Address of its own code. */
  readonly main: string;
  readonly port: MessagePort;
}

export type WorkerPortMessage =
  /** How shall this address be read? */
  | { readonly op: 'get'; readonly id: number; readonly url: string }
  /** The worker's own request has failed. */
  | { readonly op: 'failed'; readonly id: number; readonly url: string; readonly startMs: number }
  | {
      readonly op: 'answered';
      /** As it was asked for. */
      readonly url: string;
      /** Where the answer came from. */
      readonly from: string;
      readonly status: number;
      readonly headers: Readonly<Record<string, string>>;
      /** Until the answer began. */
      readonly startMs: number;
      /** Missing when it need not be kept. */
      readonly body?: ArrayBuffer;
    };

export type WorkerAnswer =
  | {
      readonly mode: 'done';
      readonly status: number;
      readonly headers: Readonly<Record<string, string>>;
      readonly body: ArrayBuffer;
    }
  /** The worker asks the network itself. */
  | { readonly mode: 'net'; readonly url: string; readonly canKeep: boolean }
  | { readonly mode: 'fail'; readonly message: string };

/** `id` is the question's. */
export type WorkerPortAnswer = WorkerAnswer & { readonly id: number };
