// Which models a person has switched off: one choice for every panel of the page.
import type { TextStore } from '../../core/runtime.ts';
import { MODEL_BY_ID, type ModelId } from '../models.ts';

const KEY = 'velmora.wxOff';

const isModel = (id: unknown): id is ModelId =>
  typeof id === 'string' && Object.hasOwn(MODEL_BY_ID, id);

function stored(store: TextStore): ModelId[] {
  try {
    const ids: unknown = JSON.parse(store.read(KEY) ?? '[]');
    return Array.isArray(ids) ? ids.filter(isModel) : [];
  } catch {
    return [];
  }
}

export interface ModelChoice {
  readonly off: ReadonlySet<ModelId>;
  /** The last model of an answer that is shown stays. */
  toggle(id: ModelId, answered: readonly ModelId[]): void;
  /** The answer ends that. */
  onChange(changed: () => void): () => void;
}

export function createModelChoice(store: TextStore): ModelChoice {
  const off = new Set(stored(store));
  const listeners = new Set<() => void>();
  return {
    off,
    toggle(id, answered) {
      if (off.has(id)) off.delete(id);
      else if (answered.some((other) => other !== id && !off.has(other))) off.add(id);
      else return;
      store.write(KEY, JSON.stringify([...off]));
      for (const changed of listeners) changed();
    },
    onChange(changed) {
      listeners.add(changed);
      return () => void listeners.delete(changed);
    },
  };
}
