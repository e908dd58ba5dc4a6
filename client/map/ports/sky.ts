// The sky behind the landscape by hour and weather, and the marks that tell where sun and moon stand
// when they are out of the picture.
import { Color, type IUniform, type Mesh, type PerspectiveCamera, Vector3 } from 'three';
import type { MoonIllumination, MoonPosition } from '../../core/days/moon.ts';
import type { SkyPosition } from '../../core/days/sun-position.ts';

/** How much noise the sky's shader computes for clouds and stars. */
export type SkyLevel = 'full' | 'phone' | 'low';

export interface SkyOptions {
  /** Display colours of horizon and top without the hour's sky. The map goes on changing them. */
  readonly haze: Color;
  readonly zenith: Color;
  readonly level: SkyLevel;
}

const unit = <Value>(value: Value): IUniform<Value> => ({ value });

/** Made once, then changed in place: dome, falling snow and ground hold the same objects. */
export const skyUniforms = ({ haze, zenith }: Pick<SkyOptions, 'haze' | 'zenith'>) => ({
  haze: unit(haze),
  zenith: unit(zenith),
  /** Share of the hour's sky; at 0 only the two colours above are drawn. */
  skyK: unit(0),
  skyTop: unit(new Color(0)),
  /** Just above the horizon, toward the sun and away from it. */
  skyLow: unit(new Color(0)),
  skyLowA: unit(new Color(0)),
  skyGrey: unit(new Color(0)),
  /** Unit vectors toward sun and moon: x east, y up, z south. */
  skySun: unit(new Vector3(0, -1, 0)),
  skyMoon: unit(new Vector3(0, -1, 0)),
  skySunC: unit(new Color(0)),
  skyGlow: unit(0),
  skyDisc: unit(0),
  skyStars: unit(0),
  /** Brightness of the faintest star to be seen. */
  skyStarLim: unit(0),
  skyCover: unit(0),
  /** Share of the clouds that is high and thin. */
  skyThin: unit(0),
  /** Tops and undersides of clouds. */
  skyLit: unit(new Color(0)),
  skyDark: unit(new Color(0)),
  skyMoonK: unit(0),
  skyMoonF: unit(0),
  /** Radians a device pixel. */
  skyPx: unit(0.001),
});

export type SkyUniforms = ReturnType<typeof skyUniforms>;

/** Where sun and moon stand over the look point. */
export interface SkyBodies {
  readonly sun: Readonly<SkyPosition>;
  readonly moon: MoonPosition & MoonIllumination;
}

/** Every operation but `set` answers whether something changed. */
export interface SkyBg {
  readonly uniforms: SkyUniforms;
  /** Of all materials that draw the sky: they are compiled anew when `setLevel` changed it. */
  readonly defines: { SKY_OCT: number };
  /** At the hour shown; null before there is one. */
  readonly bodies: SkyBodies | null;
  setLevel(level: SkyLevel): boolean;
  /** The weather, `sky.json` as it was read; null for none. */
  set(file: unknown): void;
  /** Share of the hour's sky, 0 to 1. */
  setK(k: number): boolean;
  setPixel(fovDeg: number, heightPx: number): boolean;
  /** `minutes` are those of the day in Vienna. */
  update(at: { date: string; minutes: number; lat: number; lon: number }): boolean;
}

export interface SkyMarksOptions {
  readonly camera: PerspectiveCamera;
  /** The dome. */
  readonly sky: Mesh;
  readonly skyBg: SkyBg;
}

export interface SkyMarks {
  /** With every frame that draws the scene. */
  update(): void;
}
