// Turns a phone's heat into how much the map may spend: down at once, and up again step by step once the
// phone has stayed cool.
import type { Clock } from '../../core/runtime.ts';
import type { ThermalLevel, ThermalTier } from '../ports/phone.ts';

const LEVELS = ['nominal', 'light', 'moderate', 'severe', 'critical'] as const;

const COOL_MS = 15_000;

/** What phones of both makers call their state. */
const NAMED = new Map<string, ThermalLevel>([
  ['none', 'nominal'],
  ['nominal', 'nominal'],
  ['light', 'light'],
  ['fair', 'light'],
  ['moderate', 'moderate'],
  // One maker has no state between this and "critical": waiting for that would be too late.
  ['serious', 'severe'],
  ['severe', 'severe'],
  ['critical', 'critical'],
  ['emergency', 'critical'],
  ['shutdown', 'critical'],
]);
/** The other maker counts from 0 to 6. */
const NUMBERED: readonly ThermalLevel[] = [...LEVELS, 'critical', 'critical'];

/** Null for a state that nobody knows. */
export function normalizeLevel(raw: unknown): ThermalLevel | null {
  if (Number.isInteger(raw)) return NUMBERED[raw as number] ?? null;
  return NAMED.get(String(raw).trim().toLowerCase()) ?? null;
}

function targetTierFor(level: ThermalLevel): ThermalTier {
  if (level === 'critical') return 2;
  return level === 'severe' ? 1 : 0;
}

export interface ThermalOptions {
  /** Only when the tier has changed. */
  onTier?(tier: ThermalTier, why: { level: ThermalLevel; reason: string; t: number }): void;
  /** How long the phone must stay cool for each step up. */
  readonly coolMs?: number;
  /** The warmest level that counts as cool. */
  readonly restoreAt?: ThermalLevel;
}

export interface ThermalReading {
  readonly tier: ThermalTier;
  readonly level: ThermalLevel;
  readonly target: ThermalTier;
  readonly changed: boolean;
  /** Empty when nothing changed. */
  readonly reason: string;
  /** Null when no step up is waited for. */
  readonly cooldownLeftMs: number | null;
}

export class ThermalGovernor {
  readonly #options: ThermalOptions;
  readonly #coolMs: number;
  readonly #restoreAt: ThermalLevel;
  #tier: ThermalTier = 0;
  #level: ThermalLevel = 'nominal';
  #coolSince: number | null = null;

  constructor(options: ThermalOptions = {}) {
    this.#options = options;
    this.#coolMs = options.coolMs ?? COOL_MS;
    this.#restoreAt = options.restoreAt ?? 'light';
  }

  /** Null when no step up is waited for. */
  get nextRestoreAt(): number | null {
    return this.#coolSince === null ? null : this.#coolSince + this.#coolMs;
  }

  state() {
    return { tier: this.#tier, level: this.#level, nextRestoreAt: this.nextRestoreAt };
  }

  /** An unknown state repeats the last level. `t` is milliseconds of any one clock. */
  feed(raw: unknown, t: number): ThermalReading {
    const level = normalizeLevel(raw) ?? this.#level;
    this.#level = level;
    const target = targetTierFor(level);
    const from = this.#tier;
    this.#step(target, LEVELS.indexOf(level) <= LEVELS.indexOf(this.#restoreAt), t);
    const tier = this.#tier;
    const changed = tier !== from;
    const reason = changed
      ? `${tier > from ? 'degrade' : 'restore'} ${from}->${tier} (${level})`
      : '';
    if (changed) this.#options.onTier?.(tier, { level, reason, t });
    const restoreAt = this.nextRestoreAt;
    const cooldownLeftMs = restoreAt === null ? null : Math.max(0, restoreAt - t);
    return { tier, level, target, changed, reason, cooldownLeftMs };
  }

  #step(target: ThermalTier, isCool: boolean, t: number): void {
    if (target >= this.#tier || !isCool) {
      this.#coolSince = null;
      if (target > this.#tier) this.#tier = target;
      return;
    }
    this.#coolSince ??= t;
    if (t - this.#coolSince < this.#coolMs) return;
    this.#tier = this.#tier === 2 ? 1 : 0;
    this.#coolSince = t;
  }
}

/** The phone tells only changes, so a cooling one is looked at again when its next step up is due. */
export function createThermalGovernor(
  clock: Pick<Clock, 'ticksMs' | 'after'>,
  options?: ThermalOptions,
) {
  const governor = new ThermalGovernor(options);
  let cancel: (() => void) | undefined;

  function feed(raw: unknown): ThermalReading {
    const nowMs = clock.ticksMs();
    const reading = governor.feed(raw, nowMs);
    cancel?.();
    cancel = undefined;
    const { nextRestoreAt } = governor;
    if (nextRestoreAt !== null && reading.tier > 0) {
      cancel = clock.after(Math.max(0, nextRestoreAt - nowMs), () => feed(reading.level));
    }
    return reading;
  }

  return {
    feed,
    tier: () => governor.state().tier,
    level: () => governor.state().level,
    state: () => governor.state(),
    dispose: () => cancel?.(),
  };
}
