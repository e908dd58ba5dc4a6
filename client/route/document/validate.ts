// What makes a tour document unusable. All that comes from a file, a link or the browser's storage
// passes here; the other rules then trust its lines, nodes and variants. References, notes and readings
// are not looked at: make text of their members before use.
import { asText, isOneOf, isRecord } from '../../core/foreign-json.ts';
import { isLine, isPosition } from './position.ts';
import { BRUSHES, MODES, SCHEMA, VARIANT_BRUSHES } from './types.ts';

/**
 * Collects, as sentences, what makes a parsed value unusable as a tour. `validate` returns at once
 * when the feature collection or the header with its schema is missing, since the other rules read
 * from both. It then gathers the ids of nodes and variants and hands them to generators, one for
 * each part of the document. Their sentences are joined in a fixed order, header first and gaps
 * between legs last, and one fault does not keep the other parts from being looked at.
 */
type Members = Readonly<Record<string, unknown>>;

/** Sentences for the person; none for a sound document. */
export function validate(document: unknown): string[] {
  if (
    !isRecord(document) ||
    document.type !== 'FeatureCollection' ||
    !Array.isArray(document.features)
  ) {
    return ['not a GeoJSON feature collection'];
  }
  const { velmora: header, features } = document;
  if (!isRecord(header) || header.schema !== SCHEMA) return [`not a ${SCHEMA} document`];

  // An empty list stands in for what is not a list, so the rules below can run; `headerFaults`
  // reports that case itself.
  const variants = Array.isArray(header.variants) ? header.variants : [];
  // Gathered before any leg is checked, so a leg may stand ahead of its nodes in the features.
  const nodeIds = new Set(features.filter((each) => kindOf(each) === 'node').map(({ id }) => id));
  return [
    ...headerFaults(header),
    ...featureFaults(features, nodeIds, new Set(variants.map((each) => each?.id))),
    ...strokeFaults(header.strokes),
    ...waypointFaults(header.waypoints),
    ...variantFaults(variants, nodeIds),
    ...gaps(variants, features),
  ];
}

/**
 * Anything without proper properties gives an empty object, so its kind is undefined and it passes
 * as a foreign feature.
 */
const propertiesOf = (feature: unknown): Members =>
  isRecord(feature) && isRecord(feature.properties) ? feature.properties : {};

const kindOf = (feature: unknown) => propertiesOf(feature).velmora;

/**
 * Null and undefined count as none; 0 or false do not and are refused.
 */
const isTextOrNone = (value: unknown) => typeof (value ?? '') === 'string';

function* headerFaults({ id, title, description, titleAuto, variants }: Members) {
  // 36 characters of lower-case hex digits and dashes; where the dashes stand is not checked.
  if (typeof id !== 'string' || !/^[\da-f-]{36}$/.test(id)) yield 'the route has no id';
  if (titleAuto !== undefined && typeof titleAuto !== 'boolean') {
    yield 'titleAuto must be true or false';
  }
  if (!isTextOrNone(title)) yield 'the title is not a text';
  if (!isTextOrNone(description)) yield 'the description is not a text';
  // An empty list ends up here too, as its first entry is undefined.
  if (!Array.isArray(variants) || variants[0]?.id !== 'main') {
    yield 'the first variant must be "main"';
  }
}

function* featureFaults(
  features: readonly unknown[],
  nodeIds: ReadonlySet<unknown>,
  variantIds: ReadonlySet<unknown>,
) {
  const seen = new Set<unknown>();
  for (const feature of features) {
    if (!isRecord(feature)) {
      yield 'a feature is not a GeoJSON feature';
      continue;
    }
    const { id } = feature;
    const kind = kindOf(feature);
    // Without an id the other sentences could not name the feature, so its remaining checks are
    // skipped.
    if (isOneOf(['node', 'leg', 'note'], kind) && (typeof id !== 'string' || !id)) {
      yield `a ${kind} has no id`;
      continue;
    }
    // GeoJSON asks for no id; only what other programs added may do without.
    if (seen.has(id)) yield `two features share the id ${asText(id)}`;
    // Missing ids stay out of the set, or the second foreign feature without one would be called a
    // duplicate.
    if (id != null) seen.add(id);
    if (kind === 'node') yield* nodeFaults(feature);
    if (kind === 'leg') yield* legFaults(feature, nodeIds, variantIds);
  }
}

function* nodeFaults(node: Members) {
  const { type, coordinates } = isRecord(node.geometry) ? node.geometry : {};
  if (type !== 'Point' || !isPosition(coordinates)) yield `node ${node.id} has no valid position`;
  if (!isTextOrNone(propertiesOf(node).name)) yield `the name of node ${node.id} is not a text`;
}

function* legFaults(leg: Members, nodeIds: ReadonlySet<unknown>, variantIds: ReadonlySet<unknown>) {
  const { type, coordinates } = isRecord(leg.geometry) ? leg.geometry : {};
  const { mode, from, to, variant, times } = propertiesOf(leg);
  if (type !== 'LineString' || !isLine(coordinates)) yield `leg ${leg.id} has no valid line`;
  if (!isOneOf(MODES, mode)) yield `leg ${leg.id} has the unknown mode "${asText(mode)}"`;
  if (!nodeIds.has(from) || !nodeIds.has(to))
    yield `leg ${leg.id} does not start and end at a node`;
  // The text check comes first because the set holds undefined when a variant has no id, and a leg
  // without a variant would match that.
  if (typeof variant !== 'string' || !variantIds.has(variant)) {
    yield `leg ${leg.id} belongs to no variant`;
  }
  // Times are optional, but once given there must be one for each point of the line.
  if (times == null) return;
  const pointCount = countOf(coordinates);
  // Three times on a line of four points give "3 times for 4 points"; times that are not a list
  // count as 0.
  if (!Array.isArray(times) || times.length !== pointCount) {
    yield `leg ${leg.id} has ${countOf(times)} times for ${pointCount} points`;
  } else if (times.some((time) => typeof time !== 'number')) {
    yield `leg ${leg.id} has a time that is not a number`;
  }
}

const countOf = (list: unknown) => (Array.isArray(list) ? list.length : 0);

function* strokeFaults(strokes: unknown) {
  if (!Array.isArray(strokes)) return;
  for (const [index, stroke] of strokes.entries()) {
    // What is not an object gets a text as its path, to keep it apart from a stroke that merely
    // lacks one and is checked as an empty list below.
    const { brush, path }: Members = isRecord(stroke) ? stroke : { path: 'none' };
    if (brush !== undefined && !isOneOf(BRUSHES, brush)) {
      yield `stroke ${index + 1} has the unknown brush "${asText(brush)}"`;
    }
    if (!isLine(path ?? [], 0)) yield `stroke ${index + 1} has no valid path`;
  }
}

function* waypointFaults(waypoints: unknown) {
  // Only undefined means there are none; null goes on to be reported as not a list.
  if (waypoints === undefined) return;
  if (!Array.isArray(waypoints)) {
    yield 'waypoints must be a list';
    return;
  }
  const seen = new Set<string>();
  for (const waypoint of waypoints) {
    const { id, at, to, lift, road, span }: Members = isRecord(waypoint) ? waypoint : {};
    if (typeof id !== 'string' || !id) {
      yield 'a waypoint has no id';
      continue;
    }
    if (seen.has(id)) yield `two waypoints share the id ${id}`;
    seen.add(id);
    if (!isPosition(at) || !isPosition(to)) yield `waypoint ${id} has no valid position`;
    if (lift !== undefined && !hasId(lift)) yield `waypoint ${id} names no lift`;
    if (road !== undefined && !hasId(road)) yield `waypoint ${id} names no road`;
    // Unlike `lift` and `road`, a span may also be null.
    if (span != null && !isSpan(span)) yield `waypoint ${id} has a broken span`;
  }
}

const hasId = (value: unknown) => isRecord(value) && value.id != null;

/**
 * The comparison with 0 also refuses NaN, and an empty list of bands passes.
 */
const isSpan = (value: unknown) =>
  isRecord(value) &&
  typeof value.r === 'number' &&
  value.r > 0 &&
  Array.isArray(value.bands) &&
  value.bands.every((band) => isLine(band, 0));

function* variantFaults(variants: readonly unknown[], nodeIds: ReadonlySet<unknown>) {
  // Null and an empty text mean that no node is set, which is allowed.
  const isNoNode = (id: unknown) => id != null && id !== '' && !nodeIds.has(id);
  for (const [index, variant] of variants.entries()) {
    if (!isRecord(variant)) {
      yield `variant ${index + 1} has no name`;
      continue;
    }
    const name = `"${asText(variant.name)}"`;
    if (!isTextOrNone(variant.name)) yield `the name of variant ${index + 1} is not a text`;
    // The first variant is the main one, so where it leaves or rejoins, its brush and its kind are
    // not checked.
    if (index === 0) continue;
    const { from, to, brush, kind } = variant;
    if (isNoNode(from)) yield `variant ${name} leaves from an unknown node`;
    if (isNoNode(to)) yield `variant ${name} rejoins at an unknown node`;
    if (brush !== undefined && !isOneOf(VARIANT_BRUSHES, brush)) {
      yield `variant ${name} has the unknown brush "${asText(brush)}"`;
    }
    if (kind !== undefined && !isOneOf(['approach', 'descent'], kind)) {
      yield `variant ${name} has the unknown kind "${asText(kind)}"`;
    }
  }
}

function* gaps(variants: readonly unknown[], features: readonly unknown[]) {
  const legsOf = new Map<unknown, Members[]>();
  // Legs keep the order of the features within their variant, and that order is the order of
  // travel. Legs of different variants may be mixed.
  for (const leg of features.filter((each) => kindOf(each) === 'leg').map(propertiesOf)) {
    const others = legsOf.get(leg.variant);
    if (others) others.push(leg);
    else legsOf.set(leg.variant, [leg]);
  }
  for (const variant of variants) {
    const own = isRecord(variant) && legsOf.get(variant.id);
    if (!own) continue;
    legsOf.delete(variant.id); // a second variant with that id has none of its own
    for (let k = 1; k < own.length; k++) {
      // With legs a→b, b→c and d→e, k = 2 compares d with c and reports a break between legs 2 and
      // 3. A truthy `break` on the later leg marks the gap as intended.
      if (own[k].break || own[k].from === own[k - 1].to) continue;
      yield `"${asText(variant.name)}" is broken between its legs ${k} and ${k + 1}`;
    }
  }
}
