// What the download pill says. Pure.
import { number, t } from '../../core/language/i18n.ts';
import type { NetFile } from '../../core/net/net.ts';
import { terrainLabelRes, terrainNote } from '../../ground/readouts/terrain-note.ts';
import type { ShotIndicator } from '../../map/shot/shot-indicator.ts';
import { linkSpeed, mb } from './splash.ts';

const MOST_LABELS = 2;

type Download = Pick<NetFile, 'w' | 'got' | 'total' | 'label'>;

export interface PillFacts {
  /** In flight. */
  readonly files: readonly Download[];
  /** The terrain's fineness, told while it is news; "" for none. */
  readonly note: string;
  readonly shot: ShotIndicator | null;
  readonly bitsPerSecond: number | undefined;
  /** Ground in sight waits for its snow. */
  readonly isSnowMissing: boolean;
  /** For those who watch the map at work: how fine each picture is, and how fast it comes. */
  readonly isDetailed: boolean;
}

export interface PillView {
  readonly text: string;
  readonly look: 'busy' | 'note' | 'ready';
}

const isSized = ({ w, total }: Download) => w > 0 || total > 0;

function leftOf({ w, got, total }: Download): number {
  return total > 0 ? (w || total) * Math.max(0, 1 - got / total) : w;
}

/** Empty while some file's size is unknown, as pictures' are: the sum would be far too small. */
function leftText(files: readonly Download[]): string {
  const bytes = files.reduce((sum, file) => sum + leftOf(file), 0);
  return bytes > 0 && files.every(isSized) ? t('{size} left', { size: mb(bytes) }) : '';
}

/**
 * Metres of the finest near terrain that loads; null for terrain that names none, undefined when no
 * near terrain loads.
 */
export function terrainLoadingRes(
  files: readonly Pick<NetFile, 'label'>[],
): number | null | undefined {
  const spacings = files.map(({ label }) => terrainLabelRes(label));
  const named = spacings.filter((each): each is number => typeof each === 'number');
  if (named.length) return Math.min(...named);
  return spacings.includes(null) ? null : undefined;
}

const IMAGERY = /^([\d.]+) m imagery$/;
const GROUND = /( m imagery|\bterrain)$/;

function worded(label: string): string {
  const metres = IMAGERY.exec(label)?.[1];
  return metres ? t('{n} m imagery', { n: number(Number(metres)) }) : t(label);
}

/** The labels with the most left to load. */
function largest(files: readonly Download[], count: number): string[] {
  const left = new Map<string, number>();
  for (const file of files) {
    if (terrainLabelRes(file.label) !== undefined || !file.label) continue;
    left.set(file.label, (left.get(file.label) ?? 0) + leftOf(file));
  }
  return [...left]
    .sort(([, a], [, b]) => b - a)
    .slice(0, count)
    .map(([label]) => worded(label));
}

/** Finer ground and finer pictures are one thing to most people. */
function plainHead(files: readonly Download[]): string {
  const others = files.filter(({ label }) => !GROUND.test(label));
  const isSharpening = others.length < files.length;
  const labels = largest(others, isSharpening ? 1 : MOST_LABELS).join(', ');
  return [isSharpening && t('Sharpening the map…'), labels].filter(Boolean).join(' · ');
}

function detailedHead(files: readonly Download[], terrain: number | null | undefined): string {
  const lead =
    terrain === undefined
      ? null
      : terrainNote({ loading: true, loadingRes: terrain }, t, (value) => number(value));
  const labels = largest(files, terrain === undefined ? MOST_LABELS : 1).join(', ');
  return [lead, labels].filter(Boolean).join(' · ');
}

/** Null hides the pill. */
export function pillView(facts: PillFacts): PillView | null {
  const { files, note, shot, bitsPerSecond, isSnowMissing, isDetailed } = facts;
  if (shot?.status === 'ready') return { text: t('Sharpest view ready'), look: 'ready' };
  const busy = (...parts: string[]): PillView => ({
    text: parts.filter(Boolean).join(' · '),
    look: 'busy',
  });
  if (shot) return busy(t('Sharpening view…'), leftText(files));
  // Without its snow, a mountain looks as if none had fallen.
  if (isSnowMissing && files.length) return busy(t('Reading the snow…'), leftText(files));
  const terrain = terrainLoadingRes(files);
  // News of the ground outranks what loads in the background, but not the ground itself.
  if (note && terrain === undefined) return { text: note, look: 'note' };
  if (!files.length) return null;
  const head = (isDetailed ? detailedHead : plainHead)(files, terrain) || t('loading');
  return busy(head, leftText(files), isDetailed ? linkSpeed(bitsPerSecond) : '');
}
