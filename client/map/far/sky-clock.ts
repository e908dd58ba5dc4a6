// Keeps the sky at the day and hour that the map shows, with that day's weather.
import type { ShaderMaterial } from 'three';
import { fetchJSON } from '../../core/net/fetches.ts';
import { savingsOff } from '../loop/perf-off.ts';
import type { MapContext } from '../map-context.ts';

/** Sun, moon and clouds move no faster than that. */
const EVERY_MS = 3000;

export interface SkyClock extends Pick<MapContext, 'loadSky'> {
  /** Shows so much of the hour's sky, 0 to 1; true when it changed. */
  skyFrame(k: number): boolean;
}

export function createSkyClock(ctx: MapContext, readFile = fetchJSON): SkyClock {
  const { env } = ctx;
  const { S, runtime } = env;
  const noWeather = savingsOff(env.q).has('skywx');
  let updatedMs = Number.NEGATIVE_INFINITY;
  let shownTime: number | null = null;
  let shownDate = '';

  function update(): boolean {
    const date = env.row()?.date;
    if (!date || !S.frame) return false;
    const { override } = ctx.castShadows;
    const now = runtime.ticksMs();
    const isDue = now - updatedMs >= EVERY_MS || override !== shownTime || date !== shownDate;
    if (!isDue) return false;
    updatedMs = now;
    shownTime = override;
    shownDate = date;
    const { x, z } = ctx.controls.target;
    const [lon, lat] = S.frame.toGeo(x, z);
    return ctx.skyBg.update({ date, minutes: ctx.castShadows.minutes(), lat, lon });
  }

  return {
    skyFrame(k) {
      const { skyBg, snow } = ctx;
      const hasFaded = skyBg.setK(k);
      const isResized = skyBg.setPixel(ctx.camera.fov, ctx.canvas.height);
      const { skyNoise, skyTime } = (ctx.sky.material as ShaderMaterial).uniforms;
      // The falling snow repaints the sky with the same clouds, on the same clock.
      if (skyNoise) skyNoise.value = snow.active ? 0 : 1;
      if (skyTime) skyTime.value = snow.time;
      const hasTurned = k > 0 && update();
      return hasFaded || isResized || hasTurned;
    },

    loadSky() {
      const { dataRoot, current } = S;
      if (!dataRoot || noWeather) return;
      const show = (file: unknown) => {
        if (dataRoot !== S.dataRoot || current !== S.current) return;
        ctx.skyBg.set(file);
        updatedMs = Number.NEGATIVE_INFINITY;
        ctx.poke();
      };
      // Without the file the sky is clear.
      readFile(`${dataRoot}/sky.json`, 'sky', { silent: true, cache: 'no-cache' }).then(show, () =>
        show(null),
      );
    },
  };
}
