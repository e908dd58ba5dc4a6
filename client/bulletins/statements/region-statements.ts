// All that a day's bulletin says of a region, from the service's problem zones and from its prose.
import { adviceItem } from '../advice/advice-item.ts';
import { issueVector, vectorRules } from '../conditions/document.ts';
import type { ConditionsDocument } from '../conditions-document.ts';
import type { AdviceFile, AvalancheDayFile } from '../day-file.ts';
import type { BulletinStatement } from '../statement.ts';
import {
  type GateOptions,
  type GateReason,
  gateList,
  structureStatement,
  structureZones,
} from './prose-gate.ts';

export interface RegionStatements {
  /** The problem zones first: no prose can replace them. */
  readonly statements: readonly BulletinStatement[];
  readonly structure: readonly BulletinStatement[];
  readonly prose: readonly BulletinStatement[];
  readonly dropped: readonly { readonly stmt: BulletinStatement; readonly why: GateReason }[];
  /** Where the prose was read from: published rules, or the lines of advice. */
  readonly src: 'v2' | 'v1' | null;
}

type Source<File> = File | null | undefined;

export function regionStatements(
  daily: Source<AvalancheDayFile>,
  advice: Source<AdviceFile>,
  conditions: Source<ConditionsDocument>,
  regionId: string,
  { period }: Pick<GateOptions, 'period'> = {},
): RegionStatements {
  const zones = structureZones(daily, regionId);
  const structure = zones.map((zone) => once(zone, structureStatement));
  const rules = vectorRules(issueVector(conditions, daily, regionId));
  const item = rules.length ? null : adviceItem(advice, daily, regionId);
  const advised = (item?.advice ?? []).map((line) =>
    once(line, (said) => ({ ...said, lang: item?.lang })),
  );
  const lines: readonly BulletinStatement[] = rules.length ? rules : advised;
  const { kept, dropped } = gateList(lines, zones, { period, lang: item?.lang });
  return {
    statements: [...structure, ...kept],
    structure,
    prose: kept,
    dropped,
    src: rules.length ? 'v2' : lines.length ? 'v1' : null,
  };
}

const made = new WeakMap<object, BulletinStatement>();

/** The same statement for each half of the day: readers tell by it what they have told. */
function once<Part extends object>(
  part: Part,
  make: (part: Part) => BulletinStatement,
): BulletinStatement {
  const statement = made.get(part) ?? make(part);
  made.set(part, statement);
  return statement;
}

export const statementsForRegion = (...asked: Parameters<typeof regionStatements>) =>
  regionStatements(...asked).statements;
