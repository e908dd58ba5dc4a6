// What the recorder says of a track. Pure.
import { t } from '../../core/language/i18n.ts';
import { fmtDist } from '../../core/language/measures.ts';
import { type TrackPoint, trackStats } from '../../tour/recorded/track-gpx.ts';
import type { ActiveRecording } from './recorder.ts';
import type { TrackFile } from './track-file.ts';

/** A key of the texts, as all errors of a recording. */
export const NOT_ALLOWED = 'location is not allowed for Velmora';
/** Metres from which a position is called rough. */
const ROUGH_M = 30;

export function fmtT(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000));
  const minutes = Math.floor(seconds / 60);
  const two = (value: number) => String(value).padStart(2, '0');
  if (minutes < 60) return `${minutes}:${two(seconds % 60)} min`;
  return `${Math.floor(minutes / 60)}:${two(minutes % 60)} h`;
}

const climbText = (upM: number) => `↑ ${Math.round(upM)} m`;

export function pillText(
  { points, startedAt, lastFix, err, refused }: ActiveRecording,
  nowMs: number,
): string {
  if (refused) return t('not saved: {reason}', { reason: refused });
  // Numbers would look as if the recording went on.
  if (!points.length || err === NOT_ALLOWED) return err ? t(err) : t('waiting for GPS…');
  const { distance, up } = trackStats(points);
  const texts = [fmtDist(distance), fmtT(nowMs - startedAt), climbText(up)];
  const roughM = lastFix?.acc ?? 0;
  if (roughM > ROUGH_M) texts.push(`±${roughM} m`);
  return texts.join(' · ');
}

export function rowText(points: readonly TrackPoint[]): string {
  const { distance, duration, up } = trackStats(points);
  return [
    fmtDist(distance),
    fmtT(duration),
    climbText(up),
    t('{n} points', { n: points.length }),
  ].join(' · ');
}

export function savedText({ points }: Pick<TrackFile, 'points'>): string {
  const { distance, duration } = trackStats(points);
  const numbers = `${fmtDist(distance)}, ${fmtT(duration)}`;
  return t('Track saved: {numbers} · Menu > Record track to share it as GPX', { numbers });
}
