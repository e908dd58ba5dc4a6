// Shows a recorded track or a planned route from a file: on the ground, in the profile strip and in numbers. The file
// never leaves the device.
import { afterQuiet } from '../../core/after-quiet.ts';
import { h } from '../../core/dom.ts';
import { Draped } from '../../ground/draped/draped.ts';
import type { ParsedGpx } from '../../route/document/parse-gpx.ts';
import { fmtDist } from '../../route/line/line-format.ts';
import { lineSummary } from '../../route/line/profile-stats.ts';
import { sampleLine } from '../../route/line/sample-line.ts';
import type { RouteAction } from '../../snowtemp/route-action.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import { gpxNumbers } from './gpx-numbers.ts';
import { densified, extentOf, type GpxTrack, makeTrack, probesOf, trackStep } from './gpx-track.ts';
import { readGpx } from './read-gpx.ts';

const MAX_BYTES = 30e6;
const OWNER = 'gpx';
/** The person's own line stays a little longer than the ground behind it. */
const LINE = {
  color: 0x22d3ee,
  width: 3.4,
  dots: [0x22d3ee, 0xf472b6],
} as const;
const FADE = { near: 1, far: 1.12 };
const NEAREST_M = 1800;
const FARTHEST_M = 60_000;
const ROOM = 1.6;
const GO_M = 2600;
const TOLD_MS = 3500;
const PARTLY = 0.3;
/** Finer ground is worth another line when its step is so much shorter. */
const FINER = 0.75;
/** New snow along the line is read after so much quiet. */
const SNOW_MS = 1500;

export interface PickedFile {
  readonly size: number;
  text(): Promise<string>;
}

export interface GpxViewer {
  /** False when the file was refused, which has been told, and when a later one is wanted. */
  load(file?: PickedFile | null): Promise<boolean>;
  clear(): void;
  relocate(): void;
  /** The ground under the lines has changed, or only the snow on it. */
  redrape(groundChanged?: boolean): void;
  readonly loaded: boolean;
  frame(width: number, height: number, pixelRatio: number, exaggeration: number): void;
}

export function createGpx(host: GpxViewerHost): GpxViewer {
  const line = new Draped(host.scene, {
    ...LINE,
    fog: { ts: () => host.ground().ts, ...FADE },
  });
  const actionBox = h('div', 'ginfo-pt');
  let track: GpxTrack | null = null;
  let action: RouteAction | null = null;
  let isActionAsked = false;
  let loads = 0;

  const heightAt = (x: number, z: number) => host.ground().ts?.finestHeightAt(x, z) ?? Number.NaN;

  function draw({ dense }: GpxTrack): void {
    const [first, last] = [dense[0]!, dense.at(-1)!];
    line.setData(
      dense.map(({ lon, lat }) => ({ lon, lat })),
      [
        { lon: first.lon[0]!, lat: first.lat[0]!, kind: 0 },
        { lon: last.lon.at(-1)!, lat: last.lat.at(-1)!, kind: 1 },
      ],
    );
    place();
  }
  function place(): void {
    const { frame } = host.ground();
    if (frame) line.place(frame, heightAt);
  }

  /** Reads the ground and the snow along the track. */
  function measure(): void {
    host.info.hidden = !track;
    host.clearBtn.hidden = !track;
    actionBox.hidden = !track;
    if (!track) {
      host.info.replaceChildren();
      return;
    }
    const { dense, name } = track;
    const source = host.source();
    const sections = dense.map((each) => sampleLine(each, source));
    const stats = lineSummary(sections, { winM: 20, thr: 1.5 });
    const label = (i: number) => (sections.length > 1 ? `part ${i + 1}` : '');
    host.strip().set(
      OWNER,
      sections.map((section, i) => ({ ...section, label: label(i), name })),
    );
    host.info.replaceChildren(...gpxNumbers(track, stats, host.fmtSnow));
    host.poke();
  }
  const measureLater = afterQuiet(host.clock, SNOW_MS, measure);

  function offerTemperature(): void {
    if (isActionAsked) return;
    isActionAsked = true;
    host.info.after(actionBox);
    const getGeometry = () =>
      track && {
        kind: 'route' as const,
        name: track.name || 'GPX tour',
        segments: track.segs.map(({ lon, lat }) => ({ lon: [...lon], lat: [...lat] })),
      };
    host.routeTemp(actionBox, getGeometry).then(
      (made) => {
        action = made;
      },
      (error: unknown) => console.warn('piste temperature action', error),
    );
  }

  function claimStrip(): void {
    const { fmtSnow, since, pending } = host;
    host.strip().claim(OWNER, {
      fmtSnow,
      since,
      pending,
      onHover: host.cursor,
      onGo: ([lon, lat]) => host.flyTo(lon, lat, { dist: GO_M }),
      onFollow(at) {
        host.follow(...at);
        host.cursor(at);
      },
    });
  }

  async function read(file: PickedFile): Promise<ParsedGpx> {
    if (file.size > MAX_BYTES) throw new Error('that file is too large for a tour (30 MB limit)');
    return readGpx(await file.text());
  }

  function flyThere({ segs }: GpxTrack): void {
    const { west, south, east, north } = extentOf(segs);
    const { frame } = host.ground();
    if (!frame) return;
    const [x0, z0] = frame.toWorld(west, south);
    const [x1, z1] = frame.toWorld(east, north);
    const wide = ROOM * Math.max(Math.abs(x1 - x0), Math.abs(z1 - z0));
    const dist = Math.min(FARTHEST_M, Math.max(NEAREST_M, wide));
    host.flyTo((west + east) / 2, (south + north) / 2, { dist });
  }

  async function show(parsed: ParsedGpx, isNewest: () => boolean): Promise<boolean> {
    const probes = probesOf(parsed.segs);
    const inside = probes.filter((at) => host.covered(...at)).length;
    if (!inside) {
      host.toast('that tour is outside the Alps and Pyrenees maps');
      return false;
    }
    const { west, east } = extentOf(parsed.segs);
    const region = host.regionFor((west + east) / 2);
    if (region !== host.region()) await host.switchRegion(region);
    if (!isNewest()) return false;

    track = makeTrack(parsed, trackStep(parsed.segs, host.ground()));
    action?.invalidate();
    draw(track);
    claimStrip();
    measure();
    offerTemperature();
    flyThere(track);
    const isPartly = (probes.length - inside) / probes.length > PARTLY;
    const partly = isPartly ? ' (partly outside the map)' : '';
    host.toast(`${track.name || 'tour'}: ${fmtDist(track.length)}${partly}`, TOLD_MS);
    return true;
  }

  measure();
  return {
    get loaded() {
      return track !== null;
    },

    async load(file) {
      if (!file) return false;
      const own = ++loads;
      let parsed: ParsedGpx;
      try {
        parsed = await read(file);
      } catch (error) {
        const { message } = error as Error;
        host.toast(message || 'could not read that file');
        return false;
      }
      if (own !== loads) return false;
      try {
        return await show(parsed, () => own === loads);
      } catch (error) {
        console.warn('the track could not be shown', error);
        host.toast('that did not work');
        return false;
      }
    },

    clear() {
      if (!track) return;
      loads++;
      action?.invalidate();
      track = null;
      host.strip().release(OWNER);
      host.cursor(null);
      line.clear();
      measure();
      host.poke();
    },

    relocate() {
      if (!track) return;
      place();
      measure();
    },

    redrape(groundChanged = true) {
      if (!track) return;
      const step = groundChanged ? trackStep(track.segs, host.ground()) : track.step;
      if (step < FINER * track.step) {
        track = { ...track, step, dense: densified(track, step) };
        draw(track);
        measure();
      } else if (groundChanged && line.redrape(heightAt)) measure();
      else measureLater();
    },

    frame(width, height, pixelRatio, exaggeration) {
      line.frame(width, height, pixelRatio, exaggeration);
    },
  };
}
