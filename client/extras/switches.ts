// Which map extras and groups of names are on: as the address says, else as the device remembers.
import { LABEL_IDS, LEGACY_OV_DEFAULT, OV_DEFAULT } from '../core/address/viewhash.ts';
import type { TextStore } from '../core/runtime.ts';
import type { ExtraId, ExtraRow, LabelGroup } from '../map/ports/extras.ts';

export const EXTRAS_KEY = 'brelkan.overlays';
export const NAMES_KEY = 'brelkan.labelKinds';

type Extras = Record<ExtraId, boolean>;
type Names = Record<LabelGroup, boolean>;

export interface SwitchFacts {
  /** As the device keeps them. */
  readonly extras: string | null;
  readonly names: string | null;
  readonly query: Pick<URLSearchParams, 'get'>;
  /** Written when other extras were on by default. */
  readonly isLegacyLink: boolean;
  /** What former backgrounds say of winter imagery: the address's, and the one that the device keeps. */
  readonly linkedWinter: boolean | undefined;
  readonly keptWinter: boolean | undefined;
}

/** What is no switch of this table, or no boolean, counts as absent. */
function keptSwitches<Table extends object>(text: string | null, table: Table): Partial<Table> {
  let kept: unknown;
  try {
    kept = JSON.parse(text ?? '');
  } catch {
    return {};
  }
  const entries = Object.entries(kept ?? {});
  return Object.fromEntries(
    entries.filter(([id, on]) => Object.hasOwn(table, id) && typeof on === 'boolean'),
  ) as Partial<Table>;
}

function linkedSwitches(
  query: SwitchFacts['query'],
  ids: readonly string[],
  prefix = '',
): Record<string, boolean> {
  const flags = ids.map((id) => [id, query.get(prefix + id)] as const);
  return Object.fromEntries(
    flags
      .filter(([, flag]) => flag === '1' || flag === '0')
      .map(([id, flag]) => [id, flag === '1']),
  );
}

const winterAs = (on: boolean | undefined) => (on === undefined ? {} : { winter: on });

/** What stands further down counts more. */
export function startSwitches(facts: SwitchFacts): { extras: Extras; names: Names } {
  const { query } = facts;
  const linked = linkedSwitches(query, Object.keys(OV_DEFAULT));
  const extras = {
    ...OV_DEFAULT,
    ...(facts.isLegacyLink ? LEGACY_OV_DEFAULT : {}),
    ...winterAs(facts.keptWinter),
    ...keptSwitches(facts.extras, OV_DEFAULT),
    ...winterAs(facts.linkedWinter),
    ...linked,
  } as Extras;
  const everyName: Names = { peaks: true, towns: true, ski: true };
  const names = {
    ...everyName,
    ...keptSwitches(facts.names, everyName),
    ...linkedSwitches(query, LABEL_IDS, 'lbl-'),
  };
  // Ski areas once had a switch for their names and one for their pistes.
  extras.pistes = linked.pistes ?? (extras.pistes || names.ski);
  names.ski = extras.pistes;
  return { extras, names };
}

export interface SwitchesOptions extends Omit<SwitchFacts, 'extras' | 'names'> {
  readonly local: Pick<TextStore, 'read' | 'write'>;
  /** Changes the view's part of the address. */
  writeUrl(change: (address: URL) => void): void;
}

const groupOf = (id: ExtraRow) => (id.startsWith('lbl-') ? (id.slice(4) as LabelGroup) : null);

export function createSwitches(options: SwitchesOptions) {
  const { local, writeUrl } = options;
  const { extras, names } = startSwitches({
    ...options,
    extras: local.read(EXTRAS_KEY),
    names: local.read(NAMES_KEY),
  });

  function syncUrl(): void {
    writeUrl(({ searchParams }) => {
      const write = (key: string, on: boolean, isUsual: boolean) => {
        if (isUsual) searchParams.delete(key);
        else searchParams.set(key, on ? '1' : '0');
      };
      for (const [id, on] of Object.entries(extras)) {
        write(id, on, on === OV_DEFAULT[id as ExtraId]);
      }
      for (const group of ['peaks', 'towns'] as const) {
        write(`lbl-${group}`, names[group], names[group]);
      }
      for (const former of ['lbl-ski', 'lifts']) searchParams.delete(former);
    });
  }

  /** What a link or a tour has switched is for this visit: only the press itself joins what the device keeps. */
  function store<Table extends object>(key: string, table: Table, pressed: Partial<Table>): void {
    local.write(key, JSON.stringify({ ...keptSwitches(local.read(key), table), ...pressed }));
  }

  return {
    syncUrl,

    isOn(id: ExtraRow): boolean {
      const group = groupOf(id);
      return group ? names[group] : extras[id as ExtraId];
    },

    set(id: ExtraRow, on: boolean, keep: boolean): void {
      const group = groupOf(id);
      if (group) names[group] = on;
      else extras[id as ExtraId] = on;
      if (id === 'pistes') names.ski = on;
      if (!keep) return;
      if (!group) store(EXTRAS_KEY, extras, { [id]: on });
      if (group || id === 'pistes') store(NAMES_KEY, names, { [group ?? 'ski']: on });
      syncUrl();
    },

    /** All that a link tells: the names of ski areas go with their pistes. */
    shareState: () => ({ ...extras, 'lbl-peaks': names.peaks, 'lbl-towns': names.towns }),
  };
}
