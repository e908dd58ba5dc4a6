// Where the published files enter: the rules trust what has passed here. A member that is null reads
// as missing, and a file whose parts are of the wrong kind is none.
import { isNumber, isRecord } from '../core/foreign-json.ts';
import { isZone } from './advice/zone-test.ts';
import { conditionsVersion } from './conditions/document.ts';
import type { ConditionsDocument } from './conditions-document.ts';
import type { AdviceFile, AvalancheDayFile, ProblemZone } from './day-file.ts';

type Members = Readonly<Record<string, unknown>>;

const ADVICE_SCHEMA = 'velmora.avalanche.advice.v1';

export function readDayFile(json: unknown): AvalancheDayFile | null {
  const file = withoutNulls(json);
  const isWhole =
    isRecord(file) &&
    isListOf(isBulletin, file.bulletins) &&
    [file.regions, file.coverage, file.sources, file.estimates].every(isRecordOrNone);
  return isWhole ? withDangerZones(file) : null;
}

export function readAdviceFile(json: unknown): AdviceFile | null {
  const file = withoutNulls(json);
  const isWhole =
    isRecord(file) &&
    file.schema === ADVICE_SCHEMA &&
    isRecordOrNone(file.regions) &&
    isListOf(({ advice }) => isListOf(isRecord, advice), file.items);
  return isWhole ? file : null;
}

export function readConditions(json: unknown): ConditionsDocument | null {
  const file = withoutNulls(json);
  const isWhole =
    isRecord(file) &&
    conditionsVersion(file) !== null &&
    isRecordOrNone(file.regions) &&
    isListOf(
      ({ rules, notes }) => [rules, notes].every((each) => isListOf(isRecord, each)),
      file.vectors,
    );
  return isWhole ? file : null;
}

/**
 * A service that sees no distinct problem may still say where the danger is greatest. By the problem's name, that would
 * read as good news of the very place. It has a name of its own, lest it stand in for all that the text warns of.
 */
function withDangerZones({ bulletins, ...file }: AvalancheDayFile): AvalancheDayFile {
  const named = (problem: ProblemZone) =>
    problem.type === 'no_distinct_avalanche_problem' && isZone(problem)
      ? { ...problem, type: 'avalanche_danger' }
      : problem;
  return {
    ...file,
    bulletins: bulletins?.map((each) => ({ ...each, problems: each.problems?.map(named) })),
  };
}

const isRecordOrNone = (value: unknown) => value === undefined || isRecord(value);

/** None is an empty list. */
const isListOf = (isItem: (item: Members) => boolean, value: unknown) =>
  value === undefined ||
  (Array.isArray(value) && value.every((item) => isRecord(item) && isItem(item)));

const isNumberOrNone = (value: unknown) => value === undefined || isNumber(value);

/** Levels are reckoned with, and "3" + 0 would be 30. */
const isRated = ({ lvl }: Members) => isNumberOrNone(lvl);

const isBulletin = ({ danger, problems, max }: Members) =>
  isNumberOrNone(max) &&
  isRecordOrNone(danger) &&
  Object.values(danger ?? {}).every((bands) => isListOf(isRated, bands)) &&
  isListOf(isRated, problems);

function withoutNulls(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutNulls);
  if (!isRecord(value)) return value;
  // Several times faster than by entries, and a day's file has thousands of objects.
  const given: Record<string, unknown> = {};
  for (const name in value) {
    const isGiven = value[name] !== null && name !== '__proto__'; // which would be taken for its prototype
    if (isGiven) given[name] = withoutNulls(value[name]);
  }
  return given;
}
