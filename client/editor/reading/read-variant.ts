// Reads a variant again from all strokes of its brush: where it leaves the main line, its own part, and where it
// comes back.
import { t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { type RouteProfile, routeProfile } from '../../route/bends/route-profile.ts';
import { isRide } from '../../route/document/modes.ts';
import { timeStamp } from '../../route/document/new-route.ts';
import { carryNotes } from '../../route/document/notes.ts';
import { path } from '../../route/document/path.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import type { TourDocument, TourStroke, TourVariant } from '../../route/document/types.ts';
import { lineOf } from '../../route/line/polyline.ts';
import { brushStrokes } from '../../route/strokes/anchors.ts';
import { linkStrokes, type PaintedCorridor } from '../../route/strokes/corridor.ts';
import { extendLink, sliceLink } from '../../route/strokes/corridor-part.ts';
import { cloneWithout } from '../../route/strokes/working-copy.ts';
import {
  cutMainAt,
  healCuts,
  pruneDecisions,
  replacedLifts,
} from '../../route/variants/main-cuts.ts';
import { highestPlace, joinNear, type RoutePlace } from '../../route/variants/main-line.ts';
import { type AttachedVariant, variantPlan } from '../../route/variants/variant-plan.ts';
import { VAR } from '../../route/variants/variant-rules.ts';
import { STALE } from '../legs/leg-desk.ts';
import { endPoint } from '../legs/leg-writer.ts';
import { arriveAt, pointOfNode } from './arrive.ts';
import type { PaintReading } from './read-paint.ts';
import type { ReadingTools } from './reading-tools.ts';
import { clearStrokes, recordStrokes } from './stroke-records.ts';
import { tidyLegs } from './tidy-legs.ts';

interface OwnPart {
  readonly corridor: PaintedCorridor;
  readonly read: PaintReading;
  readonly from: string | null;
  readonly to: string | null;
}

/** The main line up to one of its nodes. */
function lineBefore(doc: TourDocument, node: string): LonLat[] {
  const way = legs(doc, 'main');
  const next = way.findIndex(({ properties }) => properties.from === node);
  return pointsAlong(next < 0 ? way : way.slice(0, next));
}

export async function readVariant(
  generation: number,
  tools: ReadingTools,
  variant: TourVariant,
): Promise<void> {
  const { ctx, openDesk, readPaint, claimsIn, failed, landed, stamp } = tools;
  const { host, rooms, state, terrain } = ctx;
  const { heightAt } = terrain;
  const { doc } = state;
  const { id: vid, brush = 'B' } = variant;
  const startedMs = host.runtime.ticksMs();
  const strokes = brushStrokes(doc, brush);
  /** New paint tells by itself where it leaves the main line and comes back. */
  const isHeld = (node: string | null | undefined, stroke?: TourStroke) =>
    node != null && stroke?.pieces !== undefined;
  const held = { from: isHeld(variant.from, strokes[0]), to: isHeld(variant.to, strokes.at(-1)) };
  const isNew = legs(doc, vid).length === 0;
  const copy = cloneWithout(doc, vid);
  const others = doc.velmora.variants.filter((other) => other !== variant);
  healCuts(copy, new Set(others.flatMap(({ from, to }) => [from, to]).filter((id) => id != null)));
  const desk = openDesk(generation, { doc: copy, vid, after: 0 });
  for (const stroke of strokes) delete stroke.error;

  const mainLine = (): RouteProfile | null =>
    legs(copy, 'main').length ? routeProfile(copy, heightAt) : null;

  /** Paint along a lift that the main line doesn't ride is the variant's own, whatever lies beside it. */
  async function ownSamples(corridor: PaintedCorridor): Promise<Uint8Array> {
    const own = new Uint8Array(corridor.n);
    const ridden = new Set(
      legs(copy, 'main').flatMap(({ properties: { ref } }) =>
        ref?.kind === 'lift' && 'id' in ref ? [String(ref.id)] : [],
      ),
    );
    for (const { ft, i0, i1 } of await claimsIn(desk, corridor, doc)) {
      if (ft.f.type === 'lift' && !ridden.has(String(ft.f.id))) own.fill(1, i0, i1 + 1);
    }
    return own;
  }

  async function readOwnPart(
    corridor: PaintedCorridor,
    plan: AttachedVariant,
    main: RouteProfile | null,
  ): Promise<OwnPart> {
    const split = main && plan.from && cutMainAt(copy, main, plan.from, { side: 'from' });
    const from = split?.node ?? null;
    desk.reading.from = from;
    const sliced = sliceLink(corridor, plan.i0, plan.i1);
    const own = plan.to ? extendLink(sliced, plan.to.ll) : sliced;
    const lines = legs(copy, 'main')
      .filter(({ properties }) => !isRide(properties))
      .map(({ geometry }) => geometry.coordinates);
    const splitAt = from ? pointOfNode(copy, from) : null;
    const isApart = splitAt && lines.length > 0 && plan.avoidUntil > plan.i0;
    const read = await readPaint(desk, own, {
      standing: doc,
      ...(plan.to && { joined: pointsAlong(legs(copy, 'main')) }),
      visited: from ? lineBefore(copy, from) : [],
      noLifts: main ? replacedLifts(copy, main, plan.from, plan.to) : new Set(),
      ...(splitAt && { topH: heightAt(...splitAt) }),
      ...(isApart && {
        avoid: {
          lines,
          free: [
            [splitAt, VAR.FREE_SPLIT_M] as const,
            ...(plan.to ? [[plan.to.ll, VAR.FREE_JOIN_M] as const] : []),
          ],
          until: plan.to ? plan.avoidUntil - plan.i0 : Infinity,
        },
      }),
    });
    desk.alive();
    const to = main && plan.to && (await join(own, main, plan.to, from));
    return { corridor: own, read, from, to };
  }

  /**
   * Where the route has arrived rather than where the paint did: the nearest place that needs no climb, on the side of
   * the summit that was `planned` on the `uncut` main line.
   */
  async function join(
    { n, rad }: PaintedCorridor,
    uncut: RouteProfile,
    planned: RoutePlace,
    split: string | null,
  ): Promise<string | null> {
    const end = endPoint(desk)?.at;
    const main = mainLine();
    if (!end || !main || !legs(copy, vid).length) return null;
    const splitS = split ? (main.legs.find(({ to }) => to === split)?.b ?? 0) + 1 : -Infinity;
    const topS = highestPlace(main);
    const isUp = planned.s <= highestPlace(uncut);
    const [after, before] = isUp ? [splitS, topS] : [Math.max(splitS, topS), Infinity];
    const reach = Math.max(VAR.JOIN_FACTOR * rad[n - 1], VAR.JOIN_MAX_M);
    const near = joinNear(main, end, heightAt(...end), [after, before], reach);
    const place = near ?? (variant.returns || held.to ? planned : null);
    const node = place && cutMainAt(copy, main, place, { side: 'to' })?.node;
    if (!node) return null;
    await arriveAt(desk, node, rad[n - 1], rooms.legs);
    return node;
  }

  let plan: ReturnType<typeof variantPlan> | null = null;
  let part: OwnPart | null = null;
  try {
    if (strokes.length) {
      const corridor = linkStrokes(strokes);
      const points = lineOf(corridor);
      const main = pointsAlong(legs(copy, 'main'));
      await terrain.ensure([...points, ...main]);
      desk.alive();
      const h = Float64Array.from(points, (at) => heightAt(...at));
      const profile = mainLine();
      plan = variantPlan(corridor, h, profile, {
        kind: variant.kindBy === 'hand' ? variant.kind : undefined,
        split: variant.split?.at,
        returns: variant.returns,
        held,
        fits: variant.fits,
        own: await ownSamples(corridor),
      });
      if (plan.ok) part = await readOwnPart(corridor, plan, profile);
      const own = new Set(legs(copy, vid));
      const way = path(copy, vid, { from: part?.from ?? null, to: part?.to ?? null });
      await terrain.ensure(pointsAlong(way));
      desk.alive();
      await tidyLegs(desk, way, (leg) => own.has(leg), rooms.legs.sample);
      desk.alive();
    }
  } catch (error) {
    if (error === STALE) throw error;
    failed(strokes.at(-1), error);
    return;
  }

  const made = legs(copy, vid);
  for (const { properties } of made) properties.auto = properties.mode;
  if (part) {
    recordStrokes(strokes, part.corridor, { pieces: part.read.pieces, legs: made }, stamp(desk));
  } else clearStrokes(strokes);
  landed(vid, () => {
    doc.features = carryNotes(doc, copy.features);
    Object.assign(variant, { from: part?.from ?? null, to: part?.to ?? null });
    if (plan?.ok && variant.kindBy !== 'hand') variant.kind = plan.kind;
    if (plan?.ok) variant.fits = plan.fits;
    pruneDecisions(doc);
    variant.rebuilt = {
      t: timeStamp(host.runtime.nowMs()),
      strokes: strokes.length,
      ms: Math.round(host.runtime.ticksMs() - startedMs),
      pieces: [...(part?.read.pieces ?? [])],
      guess: plan?.ok ? plan.guess : { why: plan?.why ?? 'no strokes' },
    };
  });
  if (strokes.length && !part) {
    const name = variant.name;
    rooms.panel.announce(
      `onmain:${vid}:${strokes.length}`,
      t("{name}'s paint lies on route A: paint where it should differ", { name }),
    );
  }
  if (isNew && made.length && vid === state.vid) rooms.panel.showFork();
}
