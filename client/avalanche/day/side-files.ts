// What comes beside a day's bulletins: their prose as located advice, translations of their headlines,
// and the structured conditions. The colours never depend on it.
import type { ConditionsDocument } from '../../bulletins/conditions-document.ts';
import type { AdviceFile, AvalancheDayFile } from '../../bulletins/day-file.ts';
import { readAdviceFile, readConditions } from '../../bulletins/read-files.ts';
import type { TranslationsFile } from '../service-words.ts';
import { type ReadJson, readFile } from './reads.ts';

const READ_MS = 12_000;

export interface SideFiles {
  readonly advice: AdviceFile | null;
  readonly trans: TranslationsFile | null;
  readonly conditions: ConditionsDocument | null;
}

type Name = keyof SideFiles;

/** Each holds a file a day. */
export const SIDE_FOLDERS: Readonly<Record<Name, string>> = {
  advice: 'advice',
  trans: 'translations',
  conditions: 'conditions/v2',
};
const SCHEMAS: Readonly<Record<Name, string>> = {
  advice: 'velmora.avalanche.advice.v1',
  trans: 'velmora.avalanche.overview.v1',
  conditions: 'velmora.avalanche.conditions.v2',
};
/** What has more to it than its schema. */
const CHECKS: Readonly<Partial<Record<Name, typeof readAdviceFile | typeof readConditions>>> = {
  advice: readAdviceFile,
  conditions: readConditions,
};
const NAMES = Object.keys(SIDE_FOLDERS) as Name[];

/** Texts follow their issue: what is there may still be that of the one before. */
const REST_MS = 600_000;

interface Held {
  file: { readonly schema?: string } | null;
  /** The network has. Until then each look asks anew, though a copy on the device may stand in. */
  hasAnswered: boolean;
  /** Nobody needs to ask again before, in milliseconds since 1970. */
  restsUntilMs: number;
}

interface SideFileParts {
  readonly read: ReadJson;
  readonly base: string;
  nowMs(): number;
  onData(): void;
}

export class SideFileStore {
  readonly #parts: SideFileParts;
  /** The issue that all of them were read for: the same day may be published twice. */
  #issue = '';
  #held = empty();

  constructor(parts: SideFileParts) {
    this.#parts = parts;
  }

  get files(): SideFiles {
    const { advice, trans, conditions } = this.#held;
    return { advice: advice.file, trans: trans.file, conditions: conditions.file } as SideFiles;
  }

  clear(): void {
    this.#issue = '';
    this.#held = empty();
  }

  /** Reads what is missing for the painted file; what belongs to another issue goes at once. */
  ask(doc: AvalancheDayFile | null): void {
    const issue = doc ? issueOf(doc) : '';
    if (issue !== this.#issue) {
      this.clear();
      this.#issue = issue;
    }
    if (!doc?.day) return;
    const nowMs = this.#parts.nowMs();
    for (const name of NAMES) {
      const held = this.#held[name];
      if (nowMs >= held.restsUntilMs) void this.#read(name, doc.day, held);
    }
  }

  async #read(name: Name, day: string, held: Held): Promise<void> {
    held.restsUntilMs = this.#parts.nowMs() + REST_MS;
    const url = `${this.#parts.base}/${SIDE_FOLDERS[name]}/${day}.json`;
    const answer = await readFile<{ schema?: string }>(
      this.#parts.read,
      url,
      READ_MS,
      CHECKS[name],
    );
    held.hasAnswered ||= answer.status !== 'offline' && !answer.cached;
    if (!held.hasAnswered) held.restsUntilMs = 0;
    if (this.#held[name] !== held || answer.file?.schema !== SCHEMAS[name]) return;
    if (answer.cached && held.file) return;
    // Whoever hears of it draws its cards anew.
    if (JSON.stringify(answer.file) === JSON.stringify(held.file)) return;
    held.file = answer.file;
    this.#parts.onData();
  }
}

const unread = (): Held => ({ file: null, hasAnswered: false, restsUntilMs: 0 });
const empty = () => ({ advice: unread(), trans: unread(), conditions: unread() });

const issueOf = ({ day, bulletins = [] }: AvalancheDayFile) =>
  [day, ...bulletins.map(({ src, pub }) => `${src} ${pub}`)].join('|');
