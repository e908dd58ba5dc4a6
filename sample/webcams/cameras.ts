// The sample's webcams: where they stand, and where they look.
import type { Size } from '../made-up/size.ts';
import { spots } from '../made-up/spots.ts';

export interface SampleCamera {
  readonly slug: string;
  readonly title: string;
  readonly lon: number;
  readonly lat: number;
  /** Degrees clockwise from north; nobody noted it for some. */
  readonly azDeg?: number;
  /** Writes once an hour, and not every half. */
  readonly isHourly?: true;
  /** Whose pictures lie on a site of their own, without those of past days. */
  readonly isAlone?: true;
  /** The camera whose pictures it shows, if it has none of its own. */
  readonly shows?: string;
}

export const CAMERAS: readonly SampleCamera[] = [
  { slug: 'eisgrat', title: 'Stubaier Gletscher, Eisgrat', lon: 11.1195, lat: 46.9963, azDeg: 40 },
  { slug: 'daunjoch', title: 'Stubaier Gletscher, Daunjoch', lon: 11.108, lat: 46.989, azDeg: 300 },
  { slug: 'giggijoch', title: 'Sölden, Giggijoch', lon: 10.978, lat: 46.975, azDeg: 85 },
  { slug: 'gaislachkogl', title: 'Sölden, Gaislachkogl', lon: 10.967, lat: 46.942, azDeg: 228 },
  {
    slug: 'hohe-mut',
    title: 'Obergurgl, Hohe Mut',
    isHourly: true,
    lon: 11.04,
    lat: 46.853,
    azDeg: 160,
  },
  { slug: 'rosskopf', title: 'Sterzing, Rosskopf', lon: 11.405, lat: 46.912, azDeg: 250 },
  { slug: 'jaufenpass', title: 'Jaufenpass', lon: 11.32, lat: 46.839, azDeg: 265 },
  { slug: 'hafelekar', title: 'Innsbruck, Hafelekar', lon: 11.386, lat: 47.313, azDeg: 175 },
  { slug: 'neustift', title: 'Neustift im Stubaital', lon: 11.309, lat: 47.11, azDeg: 215 },
  {
    slug: 'breslauer-huette',
    title: 'Breslauer Hütte',
    isAlone: true,
    lon: 10.878,
    lat: 46.868,
    azDeg: 200,
  },
  { slug: 'vent', title: 'Vent, Dorf', lon: 10.912, lat: 46.859, isAlone: true },
  { slug: 'superbagneres', title: 'Superbagnères', lon: 0.577, lat: 42.767, azDeg: 70 },
  { slug: 'hospital', title: 'Hospital de Benasque', lon: 0.608, lat: 42.687, azDeg: 120 },
];

export const madeCameras = (size: Size): SampleCamera[] =>
  spots(size, size.webcams, 4).map(({ at: [lon, lat], name }, i) => {
    const model = CAMERAS[i % CAMERAS.length];
    return { ...model, slug: `${model.slug}-${i}`, shows: model.slug, title: name, lon, lat };
  });
