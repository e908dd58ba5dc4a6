// A member's weather, brought from the height that it was forecast for to a place on the line.
import { clamp } from '../../core/clamp.ts';
import { rainOf } from '../../weather/snow-or-rain.ts';
import { CONFIG, type ModelConfig } from '../model/config.ts';
import { esat } from '../model/formulas.ts';
import type { SampleForcing } from '../model/run.ts';
import type { MemberSeries } from './answer.ts';

/** The inverse of `esat`, from humidity in percent. */
function dewPoint(T: number, rh: number): number {
  const g = Math.log(Math.max(rh, 1) / 100) + (17.62 * T) / (243.12 + T);
  return (243.12 * g) / (17.62 - g);
}

interface Heights {
  readonly clusterEle: number;
  readonly sampleEle: number;
  readonly offset: number;
}

export function forcingFor(
  member: MemberSeries,
  t: readonly number[],
  { clusterEle, sampleEle, offset }: Heights,
  cfg: ModelConfig = CONFIG,
): SampleForcing {
  const rise = sampleEle - clusterEle;
  const n = t.length;
  const [T, ea, snow, rain, cloud] = Array.from({ length: 5 }, () => new Float64Array(n)) as [
    Float64Array,
    Float64Array,
    Float64Array,
    Float64Array,
    Float64Array,
  ];
  for (let h = 0; h < n; h++) {
    T[h] = member.T[h] - cfg.lapse.T * rise;
    // The air is never more than full of vapour.
    ea[h] = esat(Math.min(T[h], dewPoint(member.T[h], member.rh[h]) - cfg.lapse.Td * rise));
    rain[h] = rainOf({ toldCm: member.snow[h], waterMm: member.precip[h], airC: T[h] });
    snow[h] = member.precip[h] - rain[h];
    cloud[h] = clamp(member.cloud[h] / 100, 0, 1);
  }
  return { t, T, ea, u10: member.u10, snow, rain, cloud, ghi: member.ghi, dhi: member.dhi, offset };
}
