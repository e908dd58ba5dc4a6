// Hands the ground's programs to the graphics driver before they are needed. Drivers take as long for the first as all
// files of the first picture take to come, and do it beside the page's own work.
import { Mesh, type ShaderMaterial } from 'three';
import { srgbFormatOf } from '../../gpuenc/device-formats.ts';
import { gridVertices } from '../../ground/grid-geometry.ts';
import {
  definesOf,
  noFeatures,
  type ShaderFeatures,
  type Shown,
  syncFeatures,
} from '../../ground/shader/features.ts';
import { LAYER_NONE, TERRAIN_MODES } from '../../ground/shader/layer-codes.ts';
import { tileMaterial } from '../../ground/shader/overview-material.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import type { LayerChange } from '../../look/layer-fx.ts';
import { layerCode } from '../../map/scene/look.ts';
import { groundMaterial } from '../../merc/scene/ground-mesh.ts';
import type { ShellContext } from '../shell-context.ts';
import { isOverviewWanted } from './overview-landing.ts';

type LinkContext = Pick<ShellContext, 'S' | 'QUALITY' | 'map' | 'runtime'>;

/** The map has to stand still for what can wait. */
const IDLE_MS = 500;
/** The legend tells the new layer already: rather than show the old one for longer, the page waits for the driver. */
const MOST_WAIT_MS = 1000;

export interface GroundLinks {
  /** Before the first picture, the program that it needs. */
  linkFirst(): Promise<void>;
  /** Who first chooses a cover would else wait for its program. */
  linkCovers(): Promise<void>;
  /**
   * How the layer chosen at `sinceMs` can come without keeping anybody waiting, or has to come. Null if it can't yet: its
   * program is on its way from then on, and a frame is asked for once it is there.
   */
  changeBy(sinceMs: number): LayerChange | null;
}

/** A ground without extent. The renderer gives one program to all materials that need the same. */
function sampleOf(features: ShaderFeatures, isFar: boolean): Mesh {
  const shared = sharedUniforms();
  const material = isFar
    ? Object.assign(tileMaterial(shared, null, 1, [0, 0, 1, 1]), { defines: definesOf(features) })
    : groundMaterial(shared, features);
  const sample = new Mesh(gridVertices(1).setIndex([0, 0, 0]), material);
  sample.frustumCulled = false;
  return sample;
}

function featuresOf(shown: Shown): ShaderFeatures {
  const features = noFeatures();
  syncFeatures(features, shown);
  return features;
}
const keyOf = (features: ShaderFeatures) => Object.keys(definesOf(features)).join();

export function createGroundLinks(ctx: LinkContext): GroundLinks {
  const { S, map, runtime } = ctx;
  const { renderer, scene, camera } = map;
  const gl = renderer.getContext() as WebGL2RenderingContext;
  /** By their features. */
  const links = new Map<string, Promise<void>>();
  const linked = new Set<string>();
  /** When the layer was chosen that was last asked for. */
  let askedMs = Number.NaN;
  // With the graphics context all programs are gone.
  map.canvas.addEventListener('webglcontextrestored', () => {
    links.clear();
    linked.clear();
  });
  const pause = (ms: number) => new Promise<void>((go) => runtime.after(ms, go));

  /** The layer that was chosen has to come, whatever happens here. */
  const linkAnyway = (sample: Mesh) =>
    map.whenLinked(sample).catch((error) => console.warn('a program of the ground', error));

  /** With the next frame: some drivers finish a program only then. */
  async function drawOnce(samples: readonly Mesh[]): Promise<void> {
    scene.add(...samples);
    const isDrawn = new Promise<void>((go) => {
      const end = map.view.onFrame(() => {
        end();
        go();
      });
    });
    map.poke();
    await isDrawn;
    scene.remove(...samples);
  }

  /** Finer ground may lie in the range's relief, which has programs of its own. */
  function linkBoth(features: ShaderFeatures, between = async () => {}): Promise<void> {
    const key = keyOf(features);
    const known = links.get(key);
    if (known) return known;
    const isFar = map.ovShowing();
    const samples = [isFar, !isFar].map((each) => sampleOf(features, each));
    const coming = linkAnyway(samples[0])
      .then(between)
      .then(() => linkAnyway(samples[1]))
      .then(() => drawOnce(samples))
      .then(() => void linked.add(key));
    links.set(key, coming);
    return coming;
  }

  /** Nothing moves, and no layer waits for its own program. */
  const stillness = async () => {
    do await pause(IDLE_MS);
    while (map.isIdleBlocked() || (S.ts?.shared.prevMix.value ?? 0) > 0);
  };

  /** Ground at rest is drawn by a program of its own, for each layer. */
  let isLooking = false;
  async function linkRest(): Promise<void> {
    if (isLooking || map.ovShowing() || !S.merc?.unlinkedRest) return;
    isLooking = true;
    await stillness();
    const { merc } = S;
    const rest = merc?.unlinkedRest;
    if (rest) {
      const program = rest.material as ShaderMaterial;
      const { version } = program;
      await linkAnyway(rest);
      if (merc === S.merc && program.version === version) {
        merc.group.add(rest);
        map.poke();
      }
    }
    isLooking = false;
    // The layer may have changed meanwhile, and no frame come after it.
    void linkRest();
  }

  /** Two covers have a program together, which nobody is kept waiting for: their next change fades. */
  async function linkLater(features: ShaderFeatures): Promise<void> {
    do await stillness();
    while (isLooking);
    await linkBoth(features, stillness);
  }

  return {
    /**
     * Most drivers finish a program only for its first draw, which would take up half of the time of the first picture.
     * So it is drawn once behind the loading screen, as soon as it is linked.
     */
    async linkFirst() {
      const shown = { ...sharedUniforms(), layerMode: { value: layerCode(S) } };
      const sample = sampleOf(featuresOf(shown), isOverviewWanted(ctx));
      // Whoever asks the device later would wait for that draw, and the page with it.
      srgbFormatOf(gl);
      renderer.capabilities.getMaxAnisotropy();
      await map.whenLinked(sample);
      if (S.isCovered) {
        renderer.render(sample, camera);
        gl.flush();
      }
      map.view.onFrame(() => void linkRest());
    },

    async linkCovers() {
      for (const layer of [LAYER_NONE, ...Object.values(TERRAIN_MODES)]) {
        await stillness();
        const features = featuresOf({ ...sharedUniforms(), layerMode: { value: layer } });
        await linkBoth(features, stillness);
      }
    },

    changeBy(sinceMs) {
      const shared = S.ts?.shared;
      if (!shared) return 'fade';
      const now = keyOf(featuresOf(shared));
      const [onTheWay, inTheEnd] = [0.5, 0].map((mix) =>
        featuresOf({ ...shared, prevMix: { value: mix } }),
      );
      const isThere = (features: ShaderFeatures) =>
        keyOf(features) === now || linked.has(keyOf(features));
      if (isThere(inTheEnd)) {
        if (isThere(onTheWay)) return 'fade';
        void linkLater(onTheWay);
        return 'jump';
      }
      if (askedMs !== sinceMs) {
        askedMs = sinceMs;
        runtime.after(MOST_WAIT_MS, map.wake);
        void linkBoth(inTheEnd).then(map.wake);
      }
      return runtime.ticksMs() - sinceMs >= MOST_WAIT_MS ? 'jump' : null;
    },
  };
}
