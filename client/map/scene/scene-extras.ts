// What surrounds the ground: the sky with its marks, cast shadows, falling snow and the panels' glass. All
// live as long as the page.
import type { Object3D } from 'three';
import { parseSunParam, SUN_PARAM } from '../../core/days/vienna-clock.ts';
import { SKY } from '../far/atmosphere.ts';
import type { MapContext } from '../map-context.ts';
import type { Snowfall } from '../ports/snowfall.ts';
import { skyDome } from './sky-dome.ts';

/** "1" or "0". */
const SNOW_KEY = 'brelkan.snow';
/** Panels come and go, such as a loading pill that blinks: the labels follow once. */
const SCAN_MS = 150;

/** The whole number that the text begins with. */
const askedWhole = (asked: string | null, otherwise: number): number => {
  const value = Number.parseInt(asked ?? '', 10);
  return Number.isNaN(value) ? otherwise : value;
};

const linkBy = (ctx: MapContext) => (object: Object3D, linked: () => void) =>
  void ctx.whenLinked(object).then(() => {
    linked();
    ctx.poke();
  });

function createSnowfall(ctx: MapContext): Snowfall {
  const { env, renderer, skyBg } = ctx;
  const { QUALITY, q, runtime } = env;
  const count = QUALITY.coarse ? 3500 : 7000;
  const snow = env.make.snowfall(renderer, {
    count: QUALITY.tier === 'low' ? 2000 : count,
    msaa: QUALITY.antialias ? 4 : 0,
    fps: QUALITY.coarse ? 30 : 60,
    sky: skyBg,
    link: linkBy(ctx),
    // Low performance mode is what the reader sees of it.
    onDisabled: () => {},
    onRestored: () => ctx.poke(),
  });
  snow.wanted =
    q.get('snow') !== '0' &&
    runtime.local.read(SNOW_KEY) !== '0' &&
    !matchMedia('(prefers-reduced-motion: reduce)').matches;
  snow.setHold(env.lowPerf());
  return snow;
}

type ExtrasShare = Pick<MapContext, 'skyBg' | 'sky' | 'skyMarks' | 'castShadows' | 'snow'>;

export function createSceneExtras(ctx: MapContext): ExtrasShare {
  const { env, renderer, scene, camera } = ctx;
  const { QUALITY, q, make, runtime } = env;
  const castShadows = make.castShadows({
    renderer,
    coarse: QUALITY.coarse,
    clock: runtime,
    time: parseSunParam(q.get(SUN_PARAM)),
    date: () => env.row()?.date ?? null,
    poke: () => ctx.poke(),
  });
  // The sky goes on changing these colours.
  const [haze, zenith] = [SKY.haze.clone(), SKY.zenith.clone()];
  const skyBg = make.skyBg({ haze, zenith, level: ctx.skyLevel() });
  const sky = skyDome(skyBg);
  scene.add(sky);
  return {
    castShadows,
    skyBg,
    sky,
    skyMarks: make.skyMarks({ camera, sky, skyBg }),
    snow: createSnowfall(Object.assign(ctx, { skyBg })),
  };
}

/** Until it is started, the browser frosts the panels. */
export function createGlass(ctx: MapContext): Pick<MapContext, 'mapGlass' | 'startGlass'> {
  const { env, renderer } = ctx;
  const { QUALITY, q, runtime } = env;
  let isScanDue = false;
  return {
    mapGlass: null,
    startGlass(make) {
      ctx.mapGlass = make(renderer, {
        refresh: Math.max(1, askedWhole(q.get('mgrefresh'), QUALITY.iosTablet ? 2 : 1)),
        trail: Math.max(1, askedWhole(q.get('mgtrail'), 1)),
        refract: () => q.get('refract') !== '0' && !env.lowPerf(),
        link: linkBy(ctx),
        onChange(kind) {
          ctx.wake();
          if (kind !== 'scan' || isScanDue) return;
          isScanDue = true;
          runtime.after(SCAN_MS, () => {
            isScanDue = false;
            ctx.poke();
          });
        },
      });
    },
  };
}
