// Runs in the page: each colour rule of the shader beside the one that legends and readouts use.
import { DANGER_COLORS } from '../../client/bulletins/danger/danger-scale.ts';
import { AVY_CLASSES, avyRiskGlsl, lnRR, riskClass } from '../../client/shading/avy-classes.ts';
import { type Rgba, rgb } from '../../client/shading/colour.ts';
import { CONTOUR_GLSL } from '../../client/shading/contours.ts';
import { COVER_GLSL, coverIn } from '../../client/shading/covers.ts';
import { makeLUT } from '../../client/shading/lookup-textures.ts';
import { aspectGlsl, CMAPS, LANDCOVER, landcoverGlsl } from '../../client/shading/ramps.ts';
import {
  applySlopeGain,
  SLOPE_BANDS,
  slopeBandIndex,
  slopeFootK,
  slopeFootKGlsl,
  slopeGainGlsl,
  slopeGlsl,
} from '../../client/shading/slope.ts';
import { type Differing, differing, drawStrip } from './strip.ts';

const steps = (from: number, to: number, n: number) =>
  Array.from({ length: n }, (_, i) => [from + ((to - from) * i) / (n - 1)]);

const CLEAR: Rgba = [0, 0, 0, 0];

export const slope = (): Differing[] => {
  const inputs = steps(0, 89.95, 1800);
  const pixels = drawStrip(slopeGlsl(), 'slopeColor(v.x)', inputs);
  return differing(pixels, inputs, ([deg]) => {
    const { hex, alpha = 1 } = SLOPE_BANDS[slopeBandIndex(deg)];
    return hex ? [...rgb(hex), alpha] : CLEAR;
  });
};

export const slopeGain = (): Differing[] => {
  const inputs = steps(0, 89, 300);
  const pixels = drawStrip(slopeGainGlsl(), 'vec4(applySlopeGain(v.x, 1.3) / 90.0)', inputs);
  return differing(pixels, inputs, ([deg]) => Array(4).fill(applySlopeGain(deg, 1.3) / 90));
};

export const slopeFoot = (): Differing[] => {
  const inputs = [0.5, 1, 2, 5.15, 20, 30.9, 61.8, 123.6].map((resM) => [resM]);
  const functions = `vec2 texelM;\n${slopeFootKGlsl()}\nvec4 foot(float r) { texelM = vec2(r, 0.9 * r); return vec4(slopeFootK() / 8.0); }`;
  const pixels = drawStrip(functions, 'foot(v.x)', inputs);
  return differing(pixels, inputs, ([resM]) => Array(4).fill(slopeFootK(resM) / 8));
};

export const aspect = (): Differing[] => {
  const inputs = steps(-400, 800, 1201);
  const pixels = drawStrip(aspectGlsl(), 'vec4(aspectColor(v.x), 1.0)', inputs);
  return differing(pixels, inputs, ([deg]) => CMAPS.aspect(deg / 360));
};

export const landcover = (): Differing[] => {
  const inputs = Array.from({ length: 256 }, (_, code) => [code]);
  const pixels = drawStrip(landcoverGlsl(), 'landcoverColor(uint(v.x))', inputs);
  return differing(pixels, inputs, ([code]) => {
    const found = code ? LANDCOVER[code] : undefined;
    return found ? [...rgb(found.hex), 1] : CLEAR;
  });
};

/** The ramps as the map reads them: from a texture of 256 texels, blended between them. */
export const ramps = (): Differing[] =>
  [CMAPS.snow, CMAPS.resid, CMAPS.aspect, CMAPS.powder].flatMap((ramp) => {
    const inputs = steps(0, 1, 256);
    const texels = new Uint8Array(makeLUT(ramp).image.data as Uint8Array);
    const call = 'texture(ramp, vec2((v.x * 255.0 + 0.5) / 256.0, 0.5))';
    return differing(drawStrip('', call, inputs, texels), inputs, ([t]) => ramp(t));
  });

export const avalanche = (): Differing[] => {
  const inputs = [10, 24, 28, 31, 34, 37, 42, 60].flatMap((msa) =>
    [1, 2, 2.67, 3, 4, 5].flatMap((dl) =>
      [-2000, -700, -200, 0, 300, 700, 3000].flatMap((dce) =>
        [0, 0.5, 1].map((aof) => [msa, dl, dce, aof]),
      ),
    ),
  );
  const pixels = drawStrip(avyRiskGlsl(), 'avyColor(avyLnRR(v.x, v.y, v.z, v.w))', inputs);
  return differing(pixels, inputs, ([msa, dl, dce, aof]) => {
    const { hex } = AVY_CLASSES[riskClass(lnRR(msa, dl, dce, aof))];
    return hex ? [...rgb(hex), 1] : CLEAR;
  });
};

export const covers = (): Differing[] => {
  const inputs = steps(0, 1.5, 16).flatMap(([light]) =>
    DANGER_COLORS.map((hex) => [light, ...rgb(hex)]),
  );
  const pixels = drawStrip(COVER_GLSL, 'vec4(coverIn(v.x, v.yzw), 1.0)', inputs);
  return differing(pixels, inputs, ([light, r, g, b]) => [...coverIn(light, [r, g, b]), 1]);
};

/** Ink at a scale: a row of pixels, each `mpp` metres higher than the last. Their ground is as steep, or level. */
export function contours(mpp: number, isLevel = false): number[] {
  const inputs = Array.from({ length: 400 }, (_, px) => [px * mpp]);
  const call = `vec4(contourLines(v.x, ${isLevel ? '0.0' : mpp.toFixed(5)}, ${mpp.toFixed(5)}))`;
  const pixels = drawStrip(CONTOUR_GLSL, call, inputs);
  return inputs.map((_, px) => pixels[4 * px] / 255);
}
