// Shows the tour in the page's profile strip, in edit and in view alike.
import { asText } from '../../core/foreign-json.ts';
import { joined } from '../../core/joined.ts';
import { t } from '../../core/language/i18n.ts';
import { legs } from '../../route/document/read.ts';
import type { Brush, TourDocument, TourLeg, TourVariant } from '../../route/document/types.ts';
import { type NoteDrawing, noteMarks } from '../../route/profile/notes-along.ts';
import type { LegStatsRecord } from '../../route/stats/leg-stats.ts';
import type { StripOptions, VariantChoice } from '../../tour/strip/strip-options.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import type { EditorContext } from '../rooms.ts';
import { brushColour } from './brushes.ts';
import { skinChanges } from './skin-changes.ts';
import { tourSections } from './tour-sections.ts';

/** Who holds the strip. */
export const OWNER = 'tour';
const GO_M = 2600;

function wordsOf(doc: TourDocument, { id, kind }: TourVariant): string {
  const name = legs(doc, id).find(({ properties }) => properties.ref?.name)?.properties.ref?.name;
  const isAscent = kind === 'approach';
  if (!name) return t(isAscent ? 'alternative ascent' : 'alternative descent');
  return t(isAscent ? 'alternative ascent via {name}' : 'alternative descent via {name}', { name });
}

export function variantChoices(doc: TourDocument, vid: string): readonly VariantChoice[] {
  return doc.velmora.variants.flatMap((each, i) => {
    const letter: Brush | undefined = i ? each.brush : 'A';
    if (!letter || (i && !legs(doc, each.id).length)) return [];
    // Its numbers lack the way back, which those of the main route have.
    const isOneWay = i > 0 && !each.to;
    const about = i ? wordsOf(doc, each) : t('main route');
    const text = joined(about, isOneWay && t('ends on its own'));
    const condition = asText(each.condition).trim();
    const [colour, on] = [brushColour(letter), each.id === vid];
    return [{ id: letter, letter, text, condition, colour, on }];
  });
}

export interface StripContents {
  readonly way: readonly TourLeg[];
  readonly sampled: readonly SampledRoute[];
  readonly notes: readonly NoteDrawing[];
  colourOf(leg: TourLeg): string;
}

export interface TourStrip {
  /** Only what is new is drawn. */
  render(contents: StripContents): void;
  release(): void;
}

export function createTourStrip(
  { host, rooms, state }: EditorContext,
  {
    resized,
    variantWords,
  }: {
    /** The strip needs another height. */
    resized(): void;
    /** Of the selected one. */
    variantWords(): string;
  },
): TourStrip {
  const { strip } = host;
  let shown: readonly SampledRoute[] = [];
  const half = () => host.danger.levelsAlong(shown).half;
  /** On a phone, what else tells why a painted variant has no route lies out of sight. */
  const empty = () =>
    state.vid === 'main'
      ? t('The profile of your route appears here as you draw it.')
      : variantWords();
  const options: StripOptions = {
    solo: true,
    dock: true,
    modes: true,
    empty,
    fmtSnow: host.fmtSnow,
    since: host.since,
    pending: host.linePending,
    half,
    mayDangerRise: () => Boolean(half()) || host.danger.bulletinState() !== 'held',
    time: host.time,
    cover: host.danger.coverAt,
    onHover: host.cursor,
    onGo: (at) => host.show(at, GO_M),
    onFollow(at) {
      host.follow(at);
      host.cursor(at);
    },
    temp: host.sun && rooms.sun.show,
    variants: () => variantChoices(state.doc, state.vid),
    onVariant: (id) => rooms.panel.selectBrush(id as Brush),
    onLayout: resized,
  };
  let written = '';
  let read: readonly LegStatsRecord[] = [];

  return {
    render({ way, sampled, notes, colourOf }) {
      shown = sampled;
      if (!strip.holds(OWNER)) {
        written = '';
        strip.claim(OWNER, options);
      }
      const sections = tourSections(state.doc, way, sampled, colourOf);
      // Made anew with all that is read of a leg.
      const stats = sampled.map((leg) => leg.stats);
      const now = JSON.stringify([
        way.length ? '' : empty(),
        variantChoices(state.doc, state.vid),
        host.danger.revision,
        notes,
        sections.map(({ color, name, danger, summit, hut, stop, stopFrom }) => [
          color,
          name,
          danger,
          summit,
          hut,
          stop,
          stopFrom,
        ]),
      ]);
      const isSame = stats.length === read.length && stats.every((each, i) => each === read[i]);
      if (now === written && isSame) return;
      written = now;
      read = stats;
      strip.set(OWNER, sections, skinChanges(way), noteMarks(sections, notes));
    },

    release() {
      strip.release(OWNER);
      host.cursor(null);
    },
  };
}
