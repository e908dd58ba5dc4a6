// Shows a recorded track or a planned route from a file: on the ground, in the profile strip and in numbers. The file
// never leaves the device.

import { afterQuiet } from '../../core/after-quiet.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fmtDist } from '../../core/language/measures.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { refuseTooLarge } from '../../route/document/file-size.ts';
import { lineSummary } from '../../route/line/profile-stats.ts';
import type { SampledLine } from '../../route/line/sample-line.ts';
import { noteMarks } from '../../route/profile/notes-along.ts';
import { createRouteTerrain } from '../../route/terrain/route-terrain.ts';
import type { RouteAction } from '../../snowtemp/route-action.ts';
import type { TextFile } from './file-text.ts';
import type { GpxViewerHost } from './gpx-host.ts';
import { gpxNumbers } from './gpx-numbers.ts';
import type { GpxOutline } from './gpx-outline.ts';
import { type GpxTrack, makeTrack, trackSpacings, trackStep } from './gpx-track.ts';
import { createGroundUnderTrack, type FiledGround } from './ground-under-track.ts';
import { readGpx } from './read-gpx.ts';
import { createTrackOnGround } from './track-on-ground.ts';

const OWNER = 'gpx';
const NEAREST_M = 1800;
const FARTHEST_M = 60_000;
const ROOM = 1.6;
const GO_M = 2600;
const TOLD_MS = 3500;
const PARTLY = 0.3;
/** Finer ground is worth another line when its step is so much shorter. */
const FINER = 0.75;
/** A file has only the middle of what was drawn around a danger. */
const NOTE_NEAR_M = 150;
/** New snow along the line is read after so much quiet. */
const SNOW_MS = 1500;

/** Metres between two samples: on a long track more than its ground would allow. */
function spacingOf(sections: readonly SampledLine[]): number {
  const metres = sections.reduce((sum, { L }) => sum + L, 0);
  return metres / sections.reduce((sum, { s }) => sum + s.length - 1, 0);
}

export interface PickedFile extends TextFile {
  readonly size: number;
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

export function createGpx(
  host: GpxViewerHost,
  filed: FiledGround = createRouteTerrain({
    ts: () => host.ground().ts,
    after: host.clock.after,
  }),
): GpxViewer {
  const actionBox = h('div', 'ginfo-pt');
  const actions = [...host.actions, actionBox];
  let track: GpxTrack | null = null;
  let action: RouteAction | null = null;
  let isActionAsked = false;
  /** How the track takes the strip, as soon as there is a profile to show; null once it has. */
  let claims: 'over others' | 'under others' | null = null;
  /** The map shows the other range. */
  let isAway = false;
  /** Files are counted as they are wanted; the newest is the last of them that could be shown. */
  let wanted = 0;
  let newest = 0;

  const ground = createGroundUnderTrack(host, filed, () => line.readAgain(true));
  const { source } = ground;
  const line = createTrackOnGround(
    { ...host, source },
    { isAwaited: () => ground.isAwaited, read: tell, unmoved: () => readLater() },
  );
  function readSnow(): void {
    if (track && !isAway) line.readAgain(true);
  }
  const readLater = afterQuiet(host.clock, SNOW_MS, readSnow);
  onUnits(readSnow);

  function lay(shown: GpxTrack): void {
    ground.follow(shown);
    line.show(shown);
  }

  function takeOff(): void {
    claims = 'under others'; // a tour may have been opened by the time that the range is back
    line.clear();
    ground.follow(null);
    host.strip().release(OWNER);
    host.cursor(null);
  }

  function* tell(shown: GpxTrack, sections: readonly SampledLine[]) {
    const stretches = sections.map((each, i) => ({ ...shown.stretches[i]!, ...each }));
    const stats = lineSummary(stretches, { winM: 20, thr: 1.5 });
    // Seen from afar, the ground is coarser than the line.
    const isRough = sections.some((each) => each.isRough);
    const drawnM = isRough ? trackSpacings(shown, host.ground()) : [];
    const spacingM = Math.max(spacingOf(sections), ...drawnM);
    host.info.replaceChildren(...gpxNumbers(shown, spacingM, stats, host.fmtSnow));
    host.info.hidden = false;
    offerTemperature();
    yield;
    if (claims) {
      claimStrip(claims === 'under others');
      claims = null;
      yield;
    }
    const profile = stretches.map((each, i) => ({
      ...each,
      // As long as the file has it: the profile, and a walk along it, outlast the finer line on finer ground.
      s: each.s.map((metres) => (metres * each.lengthM) / (each.L || 1)),
      label: sections.length > 1 ? t('part {n}', { n: i + 1 }) : '',
      name: each.ref ?? shown.name,
    }));
    const notes = shown.notes.map(({ at, text }) => ({ id: text, text, pts: [at, at] }));
    host.strip().set(OWNER, profile, undefined, noteMarks(profile, notes, NOTE_NEAR_M));
  }

  function offerTemperature(): void {
    if (isActionAsked) return;
    isActionAsked = true;
    host.info.after(actionBox);
    const getGeometry = () =>
      track && {
        kind: 'route' as const,
        name: track.name || 'GPX tour',
        segments: track.stretches,
      };
    const patience = {
      clock: host.clock,
      failed: (error: unknown) => console.warn('piste temperature action', error),
    };
    void untilAnswered(() => host.routeTemp(actionBox, getGeometry), patience).then((made) => {
      action = made;
    });
  }

  function claimStrip(isUnder: boolean): void {
    const { fmtSnow, since, pending } = host;
    host.strip().claim(
      OWNER,
      {
        fmtSnow,
        since,
        pending,
        onHover: host.cursor,
        onGo: ([lon, lat]) => host.flyTo(lon, lat, { dist: GO_M }),
        onFollow(at) {
          host.follow(...at);
          host.cursor(at);
        },
      },
      isUnder,
    );
  }

  function flyThere(places: readonly LonLat[]): void {
    const { frame } = host.ground();
    if (!frame) return;
    const [lons, lats] = [places.map(([lon]) => lon), places.map(([, lat]) => lat)];
    const [west, east] = [Math.min(...lons), Math.max(...lons)];
    const [south, north] = [Math.min(...lats), Math.max(...lats)];
    const [x0, z0] = frame.toWorld(west, south);
    const [x1, z1] = frame.toWorld(east, north);
    const wide = ROOM * Math.max(Math.abs(x1 - x0), Math.abs(z1 - z0));
    const dist = Math.min(FARTHEST_M, Math.max(NEAREST_M, wide) * host.farther());
    host.flyTo((west + east) / 2, (south + north) / 2, { dist });
  }

  async function show(outline: GpxOutline, own: number): Promise<boolean> {
    const { probes, name, length } = outline;
    const inside = probes.filter((at) => host.covered(...at));
    if (!inside[0]) {
      host.toast(t('that tour is outside the Alps and Pyrenees maps'));
      return false;
    }
    newest = own;
    // A file may hold tours of both ranges.
    const region = host.regionFor(inside[0][0]);
    if (region !== host.region()) await host.switchRegion(region);
    if (own !== newest) return false;

    host.opens();
    track = makeTrack(outline, trackStep(outline, host.ground()));
    isAway = false;
    action?.invalidate();
    lay(track);
    claims = 'over others';
    for (const each of actions) each.hidden = false;
    flyThere(inside.filter(([lon]) => host.regionFor(lon) === region));
    const isPartly = (probes.length - inside.length) / probes.length > PARTLY;
    const partly = isPartly ? ` (${t('partly outside the map')})` : '';
    host.toast(`${name || t('tour')}: ${fmtDist(length)}${partly}`, TOLD_MS);
    return true;
  }

  function hide(): void {
    host.info.hidden = true;
    host.info.replaceChildren();
    for (const each of actions) each.hidden = true;
  }
  hide();

  return {
    get loaded() {
      return track !== null;
    },

    async load(file) {
      if (!file) return false;
      const own = ++wanted;
      let outline: GpxOutline;
      try {
        refuseTooLarge(file);
        outline = await readGpx({ file, reading: 'outline' });
      } catch (error) {
        const { message } = error as Error;
        host.toast(t(message || 'could not read that file'));
        return false;
      }
      if (own < newest) return false;
      try {
        return await show(outline, own);
      } catch (error) {
        console.warn('the track could not be shown', error);
        host.toast(t('that did not work'));
        return false;
      }
    },

    clear() {
      if (!track) return;
      newest = ++wanted;
      action?.invalidate();
      track = null;
      takeOff();
      hide();
      host.poke();
    },

    relocate() {
      if (!track) return;
      // Its numbers stay until it is read again.
      isAway = !track.probes.some(([lon]) => host.regionFor(lon) === host.region());
      if (isAway) takeOff();
      else lay(track);
    },

    redrape(groundChanged = true) {
      if (!track || isAway) return;
      const step = groundChanged ? trackStep(track, host.ground()) : track.step;
      if (step < FINER * track.step) {
        track = makeTrack(track, step);
        line.refine(track);
      } else if (groundChanged) line.readAgain(false);
      else readLater();
    },

    frame: line.frame,
  };
}
