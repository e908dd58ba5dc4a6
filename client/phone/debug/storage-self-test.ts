// How fast, and how truly, the phone keeps files.
import type { Note } from '../bridge/log.ts';
import type { PhoneFiles } from '../bridge/offline-files.ts';

const FILE = 'selftest.bin';
const MIB = 2 ** 20;
const CHUNK = 2 * MIB;
/** A prime: no pattern of the file's pages hides a fault. */
const SAMPLE_EVERY = 4093;

/** Sizes in MiB, speeds in MiB a second. */
export interface SelfTestReport {
  /**
   * What was really written, in whole chunks, which may be more than was asked for.
   */
  readonly mb: number;
  readonly chunks: number;
  readonly writeMs: number;
  readonly writeMBs: number;
  /** Missing when the read failed. */
  readonly readFastMs?: number;
  readonly readFastMBs?: number;
  readonly readFastCheck: string;
  readonly readBridgeMs?: number;
  readonly readBridgeMBs?: number;
  readonly readBridgeCheck: string;
  /**
   * True when at least one of the two ways read the file back right.
   */
  readonly ok: boolean;
}

/**
 * A read that threw has no speed; one that came back with wrong bytes has a speed and a check that
 * isn't 'ok'.
 */
interface TimedRead {
  readonly ms?: number;
  readonly mbs?: number;
  readonly check: string;
}

/** Noise that is the same each time. */
export function testChunk(): Uint8Array {
  const chunk = new Uint8Array(CHUNK);
  // The top byte of the 32-bit product, mixed with the low byte of the index; `>>>` keeps it
  // within 0 to 255.
  for (let i = 0; i < CHUNK; i++) chunk[i] = (Math.imul(i, 2_654_435_761) >>> 24) ^ (i & 255);
  return chunk;
}

/**
 * The file is the same chunk over and over, so one chunk is enough to compare with. The length
 * goes first, which also keeps the samples inside the array.
 */
export function checkRead(read: Uint8Array, chunk: Uint8Array, chunks: number): string {
  const length = chunk.length * chunks;
  if (read.length !== length) return `length ${read.length} != ${length}`;
  for (let start = 0; start < length; start += chunk.length) {
    for (let at = 0; at < chunk.length; at += SAMPLE_EVERY) {
      if (read[start + at] !== chunk[at]) return `byte ${start + at} differs`;
    }
  }
  return 'ok';
}

export async function selfTest(files: PhoneFiles, note: Note, mb = 50): Promise<SelfTestReport> {
  const chunk = testChunk();
  // Rounded up: 50 MiB make 25 chunks, 3 MiB make 2.
  const chunks = Math.ceil((mb * MIB) / CHUNK);
  const size = (chunks * CHUNK) / MIB;

  async function timed<Value>(run: () => Promise<Value>) {
    const startMs = performance.now();
    const value = await run();
    const ms = Math.round(performance.now() - startMs);
    // MiB a second to one decimal: 4 MiB in 25 ms give 1600 / 10 = 160. A run that rounds to 0 ms
    // counts as 1, so the speed stays finite.
    return { value, ms, mbs: Math.round((size * 10_000) / Math.max(1, ms)) / 10 };
  }
  async function read(way: (path: string) => Promise<Uint8Array>): Promise<TimedRead> {
    try {
      const { value, ...speed } = await timed(() => way(FILE));
      // The check runs after the clock has stopped. A failure becomes text, so the other way is
      // still measured.
      return { ...speed, check: checkRead(value, chunk, chunks) };
    } catch (error) {
      return { check: `failed: ${(error as Error).message}` };
    }
  }

  try {
    const write = await timed(async () => {
      // One write at a time, since the order of the appends makes the file. A failed write rejects
      // the whole test without a report.
      for (let i = 0; i < chunks; i++) await files.write(FILE, chunk, { append: i > 0 });
    });
    const fast = await read(files.readFast);
    const bridge = await read(files.read);
    const report: SelfTestReport = {
      mb: size,
      chunks,
      writeMs: write.ms,
      writeMBs: write.mbs,
      readFastMs: fast.ms,
      readFastMBs: fast.mbs,
      readFastCheck: fast.check,
      readBridgeMs: bridge.ms,
      readBridgeMBs: bridge.mbs,
      readBridgeCheck: bridge.check,
      ok: fast.check === 'ok' || bridge.check === 'ok',
    };
    note('storage', `self-test ${size} MB: ${speeds(report).join(', ')}`);
    return report;
  } finally {
    // Runs after a failure too. An error from the removal is swallowed so that it can't replace
    // the report or the first error.
    await files.remove(FILE).catch(() => {});
  }
}

export const speeds = (report: SelfTestReport): string[] => [
  `write ${report.writeMBs} MB/s`,
  `read fast ${report.readFastMBs ?? '-'} MB/s (${report.readFastCheck})`,
  `read bridge ${report.readBridgeMBs ?? '-'} MB/s (${report.readBridgeCheck})`,
];
