// The phone app's track recorder: puts together what records, draws and tells of it.
import './track.css';
import type { Runtime } from '../../core/runtime.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { FlyToOptions } from '../../map/map-handle.ts';
import type { Note } from '../bridge/log.ts';
import { nativeOn } from '../bridge/phone-shell.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import type { OfflineFiles } from '../index/safe-files.ts';
import type { ShareEnd } from '../share-file.ts';
import type { Copies } from '../store/copies/copies.ts';
import { createRecorder, type Recorder, type RecorderEnv } from './recorder.ts';
import { shareGpx } from './share-gpx.ts';
import { createTrackFiles, type TrackFile } from './track-file.ts';
import { createTrackLine, type TrackLineHost } from './track-line.ts';
import { createTrackPill } from './track-pill.ts';
import { createTrackRow, NO_TRACK_ROW } from './track-row.ts';
import { type TrackViewport, wholeTrack } from './whole-track.ts';

/** The growing line is drawn anew at most so often. */
const REDRAW_MS = 800;

export interface TrackRecorderHost extends TrackLineHost, Pick<RecorderEnv, 'heard'> {
  readonly runtime: Runtime;
  toast(text: string, ms?: number): void;
  /** Metres; NaN where the map has no ground. */
  heightAt(lon: number, lat: number): number;
  /** Brings that place's range onto the map, without the menu, and tells what part of it is free then. */
  clearFor(at: LonLat): TrackViewport;
  flyTo(lon: number, lat: number, options: FlyToOptions): void;
}

export interface TrackPhone {
  readonly store: { readonly copies: Pick<Copies, 'evictAuto'> };
  readonly files: OfflineFiles;
  readonly plugin: FindPlugin;
  readonly note: Note;
}

export interface TrackRecorder extends Pick<Recorder, 'recording' | 'start' | 'stop' | 'list'> {
  shareGpx(track: TrackFile): Promise<ShareEnd>;
}

let isSetUp = false;

/** Null in a browser, and when the page has one already. */
export function initTrack(host: TrackRecorderHost, phone: TrackPhone): TrackRecorder | null {
  if (!nativeOn() || isSetUp) return null;
  isSetUp = true;
  const { runtime, toast } = host;
  const drawLine = createTrackLine(host);
  let isRedrawDue = false;
  /** The track on the map. */
  let drawn: string | undefined;

  function draw(track: Pick<TrackFile, 'id' | 'points'> | null): void {
    drawn = track?.id;
    drawLine(track?.points ?? []);
  }

  function redrawSoon(): void {
    if (isRedrawDue || document.hidden) return;
    isRedrawDue = true;
    runtime.after(REDRAW_MS, () => {
      isRedrawDue = false;
      if (recorder.recording) draw(recorder.recording);
    });
  }

  const recorder = createRecorder({
    runtime,
    tracks: createTrackFiles(phone.files, () => phone.store.copies.evictAuto()),
    position: navigator.geolocation,
    heightAt: host.heightAt,
    heard: host.heard,
    toast,
    note: (text) => phone.note('track', text),
    onFix: () => pill.render(),
    onPoint: redrawSoon,
    onSwitch() {
      if (recorder.recording) draw(recorder.recording);
      pill.render();
      void row.render(false);
    },
    onTracks: () => void row.render(true),
  });
  const share = (track: TrackFile) => shareGpx(track, { plugin: phone.plugin, toast });
  const pill = createTrackPill(recorder, runtime);
  let row = NO_TRACK_ROW;

  function show(track: TrackFile): void {
    const { points } = track;
    const view = host.clearFor([points[0]!.lon, points[0]!.lat]);
    draw(track);
    const frame = host.frame();
    if (frame) host.flyTo(...wholeTrack(points, frame, view));
  }

  function mount(): void {
    const removed = (id: string) => {
      if (id === drawn) draw(recorder.recording);
    };
    row = createTrackRow(recorder, { share, show, removed });
    void row.render(false);
  }
  if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', mount);
  else mount();

  document.addEventListener('visibilitychange', () => {
    if (document.hidden) {
      recorder.saveNow();
      return;
    }
    recorder.wake();
    pill.render();
    redrawSoon();
  });
  void recorder.resume();

  return {
    get recording() {
      return recorder.recording;
    },
    start: recorder.start,
    stop: recorder.stop,
    list: recorder.list,
    shareGpx: share,
  };
}
