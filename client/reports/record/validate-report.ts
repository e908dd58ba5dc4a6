// Checks a field report's record before anything keeps or sends it. Pure; takes anything, and never throws.
import { isRecord } from '../../core/foreign-json.ts';
import {
  AVY_SIZES,
  AVY_TRIGGER,
  AVY_WHEN,
  AVY_WHERE,
  CM_MAX,
  CT_RESULTS,
  ECT_RESULTS,
  FIRM_KINDS,
  FLAGS,
  KINDS,
  METHODS,
  NAME_MAX,
  REF_CM,
  REGIONS,
  SCHEMA,
  SLOPE_SOURCES,
  SURFACES,
  TESTS,
  WINDS,
} from './words.ts';

/**
 * Values stay unknown until a check has narrowed them, as the record may come from anywhere.
 */
type Members = Readonly<Record<string, unknown>>;
/** What is wrong goes by the first word, where it holds. */
type Check = readonly [error: string, isRight: boolean];

const MAX_TAPS = 300;
const WORST_FIX_M = 10_000;

/**
 * The shape has to carry its own ^ and $ where the whole text must match; /./ asks only for some
 * character.
 */
const isText = (value: unknown, shape: RegExp) => typeof value === 'string' && shape.test(value);
const isObject = (value: unknown): value is Members => isRecord(value) && !Array.isArray(value);
/**
 * Anything that is not an object becomes an empty one, so its members read as undefined and fail
 * their checks instead of throwing.
 */
const membersOf = (value: unknown): Members => (isObject(value) ? value : {});
const isBoolean = (value: unknown) => typeof value === 'boolean';
/**
 * Both ends count as within. NaN fails the comparisons, and a number written as text fails the
 * type.
 */
const isWithin = (value: unknown, least: number, most: number): value is number =>
  typeof value === 'number' && value >= least && value <= most;
const isWhole = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && isWithin(value, least, most);
const isCm = (value: unknown): value is number => isWithin(value, 0, CM_MAX);
const isCmOrNull = (value: unknown) => value === null || isCm(value);
const isIn = (value: unknown, words: readonly string[]) =>
  typeof value === 'string' && words.includes(value);
/**
 * Null and an empty list both pass; undefined does not, so the member has to be there.
 */
const isListOf = (value: unknown, words: readonly string[]) =>
  value === null || (Array.isArray(value) && value.every((word) => isIn(word, words)));
/**
 * The least positive number as lower bound shuts out 0, and the greatest finite one shuts out
 * Infinity.
 */
const isSize = (value: unknown) => isWithin(value, Number.MIN_VALUE, Number.MAX_VALUE);

/**
 * Keeps the order of the checks, so the same faults come out in the same order.
 */
const wrong = (checks: readonly Check[]) =>
  checks.filter(([, isRight]) => !isRight).map(([error]) => error);

function observerChecks(observer: unknown): Check[] {
  // One error for the whole observer, not one for each member that cannot be read.
  if (!isObject(observer)) return [['observer', false]];
  const { name, ref_length_cm: length, ref_declared } = observer;
  return [
    ['observer.name', name === null || (typeof name === 'string' && name.length <= NAME_MAX)],
    ['observer.ref_length_cm', length === null || isWithin(length, REF_CM.least, REF_CM.most)],
    ['observer.ref_declared', isBoolean(ref_declared)],
  ];
}

function placeChecks(report: Members): Check[] {
  const square = membersOf(report.square);
  // With source 'map' the accuracy must be null; with any other source it must be a number from 0
  // to WORST_FIX_M. An unknown source with a null accuracy therefore gives two errors.
  const gps = membersOf(report.gps);
  const isAccurate =
    gps.source === 'map' ? gps.acc_m === null : isWithin(gps.acc_m, 0, WORST_FIX_M);
  return [
    ['region', isIn(report.region, REGIONS)],
    ['square.cell', isText(square.cell, /^[EW]\d{4}_N\d{4}$/)],
    ['square.col', isWhole(square.col, 0, 359)],
    ['square.row', isWhole(square.row, 0, 359)],
    ['square size', isSize(square.w_m) && isSize(square.h_m)],
    ['gps.lat', isWithin(gps.lat, -90, 90)],
    ['gps.lon', isWithin(gps.lon, -180, 180)],
    ['gps.source', isIn(gps.source, ['gps', 'map'])],
    ['gps.acc_m', isAccurate],
    ['gps.nudged', isBoolean(gps.nudged)],
  ];
}

function groundChecks(report: Members): Check[] {
  const { dem } = report;
  const model = membersOf(report.model);
  const ground = membersOf(dem);
  // A missing terrain reading is a single error, while a missing model fails through each of its
  // members. The aspect alone may be null or absent.
  const ofDem: Check[] = isObject(dem)
    ? [
        ['dem.elev_m', Number.isFinite(ground.elev_m)],
        ['dem.slope_deg', isWithin(ground.slope_deg, 0, 90)],
        ['dem.aspect_deg', ground.aspect_deg == null || isWithin(ground.aspect_deg, 0, 360)],
      ]
    : [['dem', false]];
  return [
    ...ofDem,
    ['model.product', model.product === null || isText(model.product, /./)],
    ['model.date', model.date === null || isText(model.date, /^\d{4}-\d\d-\d\d$/)],
    ['model.for_today', isBoolean(model.for_today)],
    ['model.depth_cm', isCmOrNull(model.depth_cm)],
  ];
}

function snowChecks(snow: Members): Check[] {
  const { you_cm: you, lo_cm: lo, hi_cm: hi, pow_cm: pow, method } = snow;
  // Compares only when both are valid depths; equal ones pass. A null or out-of-range number is
  // thus not blamed a second time for its order: lo 501 with hi 150 gives 'snow.lo_cm' and nothing
  // about the order.
  const isInOrder = (less: unknown, more: unknown) => !(isCm(less) && isCm(more) && less > more);
  return [
    ['snow.reached_ground', isBoolean(snow.reached_ground)],
    ['snow.you_cm', isCmOrNull(you)],
    ['snow.lo_cm', isCmOrNull(lo)],
    ['snow.hi_cm', isCmOrNull(hi)],
    ['snow.pow_cm', isCmOrNull(pow)],
    ['snow needs here or pow', !(you === null && pow === null)],
    ['lo above hi', isInOrder(lo, hi)],
    ['you below lo', isInOrder(lo, you)],
    ['you above hi', isInOrder(you, hi)],
    ['pow above here', isInOrder(pow, you)],
    ['snow.method', method == null || isIn(method, METHODS)],
    ['snow.edited', isBoolean(snow.edited)],
  ];
}

/**
 * All four members must be present, if only as null: a detail without wind gives 'detail.wind'.
 * That is why amend fills in nulls.
 */
function detailErrors(detail: unknown): string[] {
  if (!isObject(detail)) return ['detail'];
  const { pow_quality: quality, pow_on: on, surface, wind } = detail;
  return wrong([
    ['detail.pow_quality', quality === null || isWhole(quality, 1, 5)],
    ['detail.pow_on', on === null || isIn(on, FIRM_KINDS)],
    ['detail.wind', wind === null || isIn(wind, WINDS)],
    ['detail.surface', isListOf(surface, SURFACES)],
  ]);
}

function slideChecks({ size, when, where, trigger }: Members): Check[] {
  return [
    ['avy.size', isIn(size, AVY_SIZES)],
    ['avy.when', isIn(when, AVY_WHEN)],
    ['avy.where', isIn(where, AVY_WHERE)],
    ['avy.trigger', trigger === null || isIn(trigger, AVY_TRIGGER)],
  ];
}

function testChecks(avy: Members): Check[] {
  const { slope_measured_deg: slope, slope_source: source, test, result, taps } = avy;
  const { weak_layer_cm: weakLayer } = avy;
  // The words for a result depend on the test: 'ctv' is wrong under 'ect'. Any other test is held
  // to the CT words, and an unknown one also fails 'avy.test'.
  const results = test === 'ect' ? ECT_RESULTS : CT_RESULTS;
  // Without a test there can be no outcome, so result, taps and weak layer must all be null. With
  // one, the result is required, while the two numbers may be null.
  const ofTest: Check[] =
    test === 'none'
      ? [
          ['avy.result without a test', result === null],
          ['avy taps without a test', taps === null && weakLayer === null],
        ]
      : [
          ['avy.result', isIn(result, results)],
          ['avy.taps', taps === null || isWhole(taps, 1, MAX_TAPS)],
          ['avy.weak_layer_cm', isCmOrNull(weakLayer)],
        ];
  // The measured slope may be null only when the source is 'dem'. A missing source passes its own
  // check, but then the slope must be a number.
  return [
    ['avy.slope_measured_deg', isWithin(slope, 0, 90) || (slope === null && source === 'dem')],
    ['avy.slope_source', source == null || isIn(source, SLOPE_SOURCES)],
    ['avy.test', isIn(test, TESTS)],
    ...ofTest,
    ['avy.flags', isListOf(avy.flags, FLAGS)],
  ];
}

/**
 * Expects a kind that is already known to be in KINDS, because whatever is not snow, no signs or a
 * slide is checked as a test.
 */
function payloadErrors({ kind, snow, avy, detail }: Members): string[] {
  if (kind === 'snow') {
    // The other payload must be absent altogether; even avy: null makes a snow report wrong.
    if (!isObject(snow) || avy !== undefined) return ['snow payload'];
    return [...wrong(snowChecks(snow)), ...(detail === undefined ? [] : detailErrors(detail))];
  }
  if (!isObject(avy) || snow !== undefined) return ['avy payload'];
  if (kind === 'avy_nosigns') return wrong([['avy.dug', isBoolean(avy.dug)]]);
  return wrong(kind === 'avy_slid' ? slideChecks(avy) : testChecks(avy));
}

/** What is wrong with it, each fault once; empty for a record that is right. */
export function validate(report: unknown): string[] {
  if (!isObject(report)) return ['not an object'];
  const { device, session, kind } = report;
  // Gathers all faults and does not stop at the first, so whoever filed the report learns of them
  // together.
  const errors = wrong([
    ['schema', report.schema === SCHEMA],
    ['id is not a uuid', isText(report.id, /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i)],
    ['t_utc is not a UTC timestamp', isText(report.t_utc, /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/)],
    ['t_local', isText(report.t_local, /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d[+-]\d\d:\d\d$/)],
    ['app.test', isBoolean(membersOf(report.app).test)],
    ...observerChecks(report.observer),
    ['device', device === null || isObject(device)],
    ['session', session === null || isObject(session)],
    ...placeChecks(report),
    ...groundChecks(report),
    ['kind', isIn(kind, KINDS)],
  ]);
  // The payload is looked at only when the kind is known, so kind 'ice' gives just 'kind' and no
  // errors about an answer that cannot be placed.
  return isIn(kind, KINDS) ? [...errors, ...payloadErrors(report)] : errors;
}
