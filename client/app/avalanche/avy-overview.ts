// The danger map of the whole range. The relief wears far ground's own colours, so that nothing changes on
// the way down to the slopes; this tells of the regions on it, since a spot is too small to be pointed at.
import type { FarPainting } from '../../avalanche/far/far-painting.ts';
import type { AvyLayer, NamedRegion } from '../../avalanche/layer.ts';
import type { PointedRegion } from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import { type CardMode, regionCardModel } from './bulletin-card.ts';
import { avalancheCard } from './cards.ts';

type Shell = Pick<ShellContext, 'S'> & {
  readonly map: Pick<ShellContext['map'], 'hitAt' | 'ovShowing'>;
  readonly neighbours: { readonly spot: Pick<ShellContext['neighbours']['spot'], 'openCard'> };
};

export class AvyOverview {
  readonly #ctx: Shell;
  readonly #layer: AvyLayer;
  readonly #far: Pick<FarPainting, 'regionNumberAt'>;
  #closeCard: (() => void) | undefined;

  constructor(ctx: Shell, layer: AvyLayer, far: Pick<FarPainting, 'regionNumberAt'>) {
    this.#ctx = ctx;
    this.#layer = layer;
    this.#far = far;
  }

  get visible(): boolean {
    return this.#ctx.S.terrain === 'avalanche' && this.#ctx.map.ovShowing();
  }

  regionAt(clientX: number, clientY: number): PointedRegion | null {
    const hit = this.visible ? this.#ctx.map.hitAt(clientX, clientY) : null;
    const region = hit && this.#layer.regionOf(this.#far.regionNumberAt(hit.x, hit.z));
    return region && { ...region, clientX, clientY };
  }

  html(region: NamedRegion, mode: CardMode): string {
    return avalancheCard(regionCardModel(this.#layer, region, mode), mode);
  }

  openCard(region: PointedRegion): void {
    const { id, name } = region;
    const words = () => ({ title: name, body: this.html({ id, name: '' }, 'card') });
    this.#closeCard = this.#ctx.neighbours.spot.openCard(region, words);
  }

  closeCard(): void {
    this.#closeCard?.();
    this.#closeCard = undefined;
  }
}
