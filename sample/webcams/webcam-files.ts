// The catalogue of each range's webcams. Their pictures are painted when somebody asks for them.
import { regionOfLon } from '../../client/geo/regions.ts';
import { exists, writeJson } from '../files.ts';
import { MAST_M } from '../pictures/webcam.ts';
import type { Stage } from '../stage.ts';
import { CAMERAS, madeCameras, type SampleCamera } from './cameras.ts';

const fileOf = (range: string) => `places/webcams_${range}.json`;

/** The site puts the address of its pictures there. */
const PICTURES = '{webcams}';

const thumbOf = ({ slug: own, shows: slug = own, isAlone }: SampleCamera) =>
  isAlone ? `${PICTURES}/cameras/${slug}.jpg` : `${PICTURES}/webcam/${slug}/current/400.jpg`;

/** Listed before anybody knew where it stands. */
const LOST = { slug: 'nowhere', title: 'Bergstation', thumb: `${PICTURES}/cameras/nowhere.jpg` };

export const webcamFiles: Stage<true, null> = {
  name: 'webcams',
  plan: (world) => (exists(world, fileOf('pyrenees')) ? [] : [true]),
  run(_, world, ground) {
    const webcams = [...CAMERAS, ...madeCameras(world.size)].map((camera) => ({
      slug: camera.slug,
      title: camera.title,
      lat: camera.lat,
      lon: camera.lon,
      elevation: Math.round(ground.heightM(camera.lon, camera.lat) + MAST_M),
      azimuth: camera.azDeg ?? null,
      url: `https://webcams.example/${camera.slug}`,
      thumb: thumbOf(camera),
    }));
    for (const range of ['alps', 'pyrenees'] as const) {
      const here = webcams.filter(({ lon }) => regionOfLon(lon) === range);
      writeJson(world, fileOf(range), { webcams: range === 'alps' ? [...here, LOST] : here });
    }
    return null;
  },
};
