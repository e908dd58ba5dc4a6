// Leads the route over open ground to a target, as legs that say how each part is travelled.
import { errorText } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { rounded } from '../../route/document/position.ts';
import { legs, nodeById } from '../../route/document/read.ts';
import type { Mode, TourLeg } from '../../route/document/types.ts';
import type { DenseLine } from '../../route/line/densify.ts';
import { metresApart } from '../../route/line/polyline.ts';
import type { AutoLeg } from '../../route/stats/auto-legs.ts';
import type { RouteTerrainStore } from '../../route/terrain/route-terrain.ts';
import { cutRouted } from './cut-line.ts';
import { type LegDesk, STALE } from './leg-desk.ts';
import { append, endPoint } from './leg-writer.ts';
import {
  type CorridorBrush,
  type RoutedChain,
  type SearchProfile,
  STEEP_RISK,
  type TerrainSearch,
} from './terrain-search.ts';

/** Nearer than this the route is there. */
const THERE_M = 15;
/** Every so many samples become a point of the leg. */
const KEEP_EVERY = 2;

/** By which rules a part is searched. */
const profileOf = (mode: Mode): SearchProfile =>
  mode === 'ski' || mode === 'boot' ? mode : 'skin';

export interface TerrainWish {
  readonly brush?: CorridorBrush | null;
  /** As the crow flies, unrouted. */
  readonly straight?: boolean;
  /** Meant as a climb or a descent; 0 lets the ground decide. */
  readonly dir?: -1 | 0 | 1;
  readonly via?: readonly LonLat[];
  /** Found already for this very stretch. */
  readonly preRouted?: RoutedChain | null;
}

interface PlannedLeg {
  readonly mode: Mode;
  readonly coords: LonLat[];
  /** Null for a straight one. */
  readonly profile: SearchProfile | null;
}

export interface TerrainLegParts {
  readonly terrain: RouteTerrainStore;
  readonly search: TerrainSearch;
  toast(text: string): void;
}

export type AddTerrain = (desk: LegDesk, to: LonLat, wish?: TerrainWish) => Promise<boolean>;

export function createTerrainLegs({ terrain, search, toast }: TerrainLegParts): AddTerrain {
  const { heightAt } = terrain;

  function planned(
    { mode, i0, i1 }: Pick<AutoLeg, 'mode' | 'i0' | 'i1'>,
    { lon, lat }: DenseLine,
    snapped: readonly number[],
    profile: SearchProfile | null,
  ): PlannedLeg {
    const coords: LonLat[] = [];
    for (let i = i0; i <= i1; i++) {
      const isKept = i === i1 || (i - i0) % KEEP_EVERY === 0 || snapped.includes(i);
      if (isKept) coords.push([lon[i], lat[i]]);
    }
    return { mode, coords, profile };
  }

  /** A part that was searched by the rules of another kind of travel is searched again. */
  async function plan(
    desk: LegDesk,
    chain: RoutedChain,
    via: readonly LonLat[],
    brush: CorridorBrush | null,
    usual: SearchProfile,
  ): Promise<PlannedLeg[]> {
    const { line, legs: cuts, snapped } = cutRouted(chain.coords, via, heightAt);
    const last = line.s.length - 1;
    const isSearchedAs = (wanted: SearchProfile, { i0, i1 }: AutoLeg) =>
      chain.pieces.length < 2
        ? (chain.pieces[0]?.profile ?? usual) === wanted
        : chain.pieces.every(({ profile, viaIndex }) => {
            const first = viaIndex ? snapped[viaIndex - 1] : 0;
            const end = snapped[viaIndex] ?? last;
            return profile === wanted || i1 <= first || i0 >= end;
          });

    const plans: PlannedLeg[] = [];
    for (const cut of cuts) {
      const wanted = profileOf(cut.mode);
      const isRight = isSearchedAs(wanted, cut);
      const isSettled = isRight || cut.mode === 'walk' || cut.i1 - cut.i0 < 2;
      const again = isSettled ? null : await searchPart(cut, wanted);
      if (again) plans.push(...again);
      else plans.push(planned(cut, line, snapped, isRight ? wanted : usual));
    }
    return plans;

    async function searchPart(
      { i0, i1 }: AutoLeg,
      profile: SearchProfile,
    ): Promise<PlannedLeg[] | null> {
      const at = (i: number): LonLat => [line.lon[i], line.lat[i]];
      const inner = snapped.filter((i) => i > i0 && i < i1).map(at);
      try {
        const wish = { via: inner, profile, brush, isFree: false };
        const part = await search.chain(desk, at(i0), at(i1), wish);
        if (!part) return null;
        await terrain.ensure(part.coords);
        desk.alive();
        const {
          line: own,
          legs: ownCuts,
          snapped: ownSnapped,
        } = cutRouted(part.coords, inner, heightAt);
        return ownCuts.map((cut) => planned(cut, own, ownSnapped, profile));
      } catch (error) {
        if (error === STALE) throw error;
        console.warn('routing a cut piece again failed', error);
        return null;
      }
    }
  }

  return async function addTerrain(
    desk,
    to,
    { brush = null, straight = false, dir = 0, via = [], preRouted = null } = {},
  ) {
    const from = endPoint(desk)?.at;
    if (!from || metresApart(from, to) < THERE_M) return false;
    await terrain.ensure([from, to, ...via]);
    desk.alive();
    const isDown = dir ? dir < 0 : heightAt(...to) < heightAt(...from);
    const profile = isDown ? 'ski' : 'skin';

    let chain = straight ? null : preRouted;
    if (!chain && !straight) {
      try {
        chain = await search.chain(desk, from, to, { via, profile, brush, isFree: !dir });
      } catch (error) {
        if (error === STALE) throw error;
        toast(errorText(error, 'could not route that'));
      }
    }
    const coords = [from, ...(chain?.coords.slice(1, -1) ?? via), to];
    await terrain.ensure(coords);
    desk.alive();
    const plans = chain
      ? await plan(desk, { ...chain, coords }, via, brush, profile)
      : straightLegs(coords);
    desk.alive();
    for (const [i, leg] of plans.entries()) {
      const router = leg.profile && { profile: leg.profile, risk: STEEP_RISK, v: 1 as const };
      if (i === 0 && brush && extendLast(desk, leg, router ? to : null)) continue;
      append(desk, leg.coords, leg.mode, router ? { router, anchors: [from, to] } : {});
    }
    return true;
  };

  function straightLegs(coords: readonly LonLat[]): PlannedLeg[] {
    const inner = coords.slice(1, -1);
    const { line, legs: cuts, snapped } = cutRouted(coords, inner, heightAt);
    return cuts.map((cut) => planned(cut, line, snapped, null));
  }
}

/** A stroke that was paused to move the map goes on in the same leg. */
function extendLast(desk: LegDesk, { mode, coords }: PlannedLeg, anchor: LonLat | null): boolean {
  const { doc, vid, reading } = desk;
  const last = legs(doc, vid).at(-1);
  if (!last) return false;
  const { properties: own, geometry } = last;
  const isOfReading = !reading || (own.by === 'paint' && own.after === reading.after);
  if (own.mode !== mode || own.ref || own.back || !isOfReading || !endsFreely(desk, last)) {
    return false;
  }
  geometry.coordinates.push(...coords.slice(1).map(rounded));
  const end = nodeById(doc, own.to)!;
  end.geometry.coordinates = rounded(coords.at(-1) as LonLat);
  if (anchor) own.anchors?.push(rounded(anchor));
  else {
    delete own.router;
    delete own.anchors;
  }
  return true;
}

/** At a plain node that nothing else touches, but for the leg that goes on there. */
export function endsFreely(
  { doc }: Pick<LegDesk, 'doc'>,
  leg: TourLeg,
  next: TourLeg | null = null,
): boolean {
  const { to } = leg.properties;
  const node = nodeById(doc, to);
  const isPlain = node?.properties.kind === 'via' && !node.properties.name;
  const touches = ({ from, to: end }: { from?: string | null; to?: string | null }) =>
    from === to || end === to;
  return (
    isPlain &&
    !legs(doc).some((other) => other !== leg && other !== next && touches(other.properties)) &&
    !doc.velmora.variants.some(touches)
  );
}
