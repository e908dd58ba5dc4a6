// Keeps field reports on the device until a server has taken them.
import { loadOnce } from '../../core/load-once.ts';
import type { TextStore } from '../../core/runtime.ts';
import type { FieldReport, SnowDetail } from '../record/field-report.ts';
import { validate } from '../record/validate-report.ts';
import type { OutboxBackend } from './backends.ts';

export interface OutboxFlushResult {
  /** Taken by the server. */
  readonly sent: number;
  /** Still waiting. */
  readonly queued: number;
  readonly failed: number;
}

export interface ReportOutbox {
  /** Rejects, and keeps nothing, when the record is wrong or cannot be stored. */
  enqueue(report: FieldReport): Promise<FieldReport>;
  /** Adds to a report that still waits. */
  amend(id: string, detail: Partial<SnowDetail>): Promise<FieldReport>;
  list(): Promise<readonly FieldReport[]>;
  count(): Promise<number>;
  /** Sends what waits. One run serves all who ask meanwhile. */
  flush(): Promise<OutboxFlushResult>;
  /** Waits for what is on its way, and then sends nothing until the answer is called. */
  hold(): Promise<() => void>;
  backendKind(): Promise<OutboxBackend['kind']>;
}

export interface OutboxEnv {
  chooseBackend(): Promise<OutboxBackend>;
  readonly local: TextStore;
  /** Null while there is no server for reports. */
  readonly endpoint: string | null;
  readonly post: typeof fetch;
  /** Runs when nobody else does, in this tab or another. */
  alone<Answer>(run: () => Promise<Answer>): Promise<Answer>;
}

/** A weak link may leave a request without an answer, and the next ones wait for it. */
const ANSWER_MS = 60_000;

/** Ids of reports that a server has, and that are still to be taken out. */
const TAKEN_KEY = 'brelkan.reports.taken';

function checked(report: FieldReport): FieldReport {
  const errors = validate(report);
  if (errors.length === 0) return report;
  throw Object.assign(new Error(`invalid field report: ${errors.join('; ')}`), { errors });
}

/**
 * A page may end right after the server's answer, and taking a report out of a database takes a while: written
 * down at once, the answer outlives the page, and the report does not go out again.
 */
function createTakenMarks(local: TextStore) {
  const read = () => (local.read(TAKEN_KEY) ?? '').split(' ').filter(Boolean);
  function write(ids: readonly string[]): void {
    if (ids.length > 0) local.write(TAKEN_KEY, ids.join(' '));
    else local.remove(TAKEN_KEY);
  }
  return {
    all: read,
    add: (id: string) => write([...read(), id]),
    forget: (id: string) => write(read().filter((each) => each !== id)),
  };
}

export function createOutbox(env: OutboxEnv): ReportOutbox {
  const { endpoint } = env;
  const backend = loadOnce(env.chooseBackend);
  const taken = createTakenMarks(env.local);
  let flushing: Promise<OutboxFlushResult> | null = null;

  async function list(): Promise<readonly FieldReport[]> {
    const reports = await (await backend()).list();
    const gone = taken.all();
    return reports.filter(({ id }) => !gone.includes(id));
  }

  async function takeOut(id: string): Promise<void> {
    try {
      await (await backend()).remove(id);
      taken.forget(id);
    } catch (error) {
      console.warn('a report that was sent stays in the outbox', error);
    }
  }

  async function send(report: FieldReport, to: string): Promise<boolean> {
    try {
      const { ok } = await env.post(to, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify(report),
        keepalive: true, // also when the page is closed meanwhile
        signal: AbortSignal.timeout(ANSWER_MS),
      });
      if (ok) taken.add(report.id);
      return ok;
    } catch {
      return false; // no link
    }
  }

  async function sendAll(to: string): Promise<OutboxFlushResult> {
    for (const id of taken.all()) await takeOut(id);
    const tried = new Set<string>();
    let sent = 0;
    // Reports that are filed meanwhile go too.
    for (;;) {
      const next = (await list()).find(({ id }) => !tried.has(id));
      if (!next) break;
      tried.add(next.id);
      if (!(await send(next, to))) continue;
      sent++;
      await takeOut(next.id);
    }
    return { sent, queued: (await list()).length, failed: tried.size - sent };
  }

  return {
    async enqueue(report) {
      await (await backend()).put(checked(report));
      return report;
    },
    async amend(id, { pow_quality = null, pow_on = null, surface = null, wind = null }) {
      const report = (await list()).find((each) => each.id === id);
      if (!report) throw new Error('report not found');
      const detail = { pow_quality, pow_on, surface, wind };
      const amended = checked({ ...report, detail });
      await (await backend()).put(amended);
      return amended;
    },
    list,
    count: async () => (await list()).length,
    async flush() {
      if (!endpoint) return { sent: 0, queued: (await list()).length, failed: 0 };
      flushing ??= env
        .alone(() => sendAll(endpoint))
        .finally(() => {
          flushing = null;
        });
      return flushing;
    },
    hold: () =>
      new Promise((isHeld) => {
        // Nothing is ever on its way, and another tab may have its own form open for hours.
        if (!endpoint) isHeld(() => {});
        else void env.alone(() => new Promise<void>((letGo) => isHeld(letGo)));
      }),
    backendKind: async () => (await backend()).kind,
  };
}
