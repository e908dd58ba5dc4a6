// The picture hosts of two communities of ski tourers: the sample's mountains from the tops of the tours.
import type { WebcamPicture } from '../pictures/webcam.ts';
import { photoView } from '../tours/tour-photos.ts';
import { missing, picture } from './pictures.ts';
import type { StandIn } from './stand-ins.ts';
import type { WebcamPainter } from './webcams.ts';

const OF_ROUTES = /^\/c2c-media\/(?<id>\d+)\D.*(?<size>MI|BI)\.jpg$/;
const OF_TOURS = /^\/img(?<host>\d)\/img2\/(?<id>\d+)\/(?<size>600x300r|1200x600r)\/variant\.jpg$/;

const WIDTH: Readonly<Record<string, number>> = { MI: 480, BI: 960, '600x300r': 480 };
const LARGE = 960;

export function tourPictures(paint: WebcamPainter): StandIn[] {
  async function answer(path: RegExp, { pathname }: URL): Promise<Response> {
    const { host, id, size } = path.exec(pathname)?.groups ?? {};
    // The same pictures lie on four hosts, and the first one is down.
    if (host === '0') return new Response('down', { status: 503 });
    const view = photoView(Number(id));
    if (!view) return missing();
    const width = WIDTH[size] ?? LARGE;
    const wanted: WebcamPicture = { ...view, width, height: width / 2, isPhoto: true };
    return picture(await paint(wanted));
  }
  return [['route-pictures', OF_ROUTES] as const, ['tour-pictures', OF_TOURS] as const].map(
    ([name, path]) => ({
      name,
      isAsked: ({ pathname }) => path.test(pathname),
      answer: (url) => answer(path, url),
    }),
  );
}
