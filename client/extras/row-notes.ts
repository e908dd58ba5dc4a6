// What stands under a row of the map's extras while it is on: samples of what it draws, and where they come from.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import type { ExtraId } from '../map/ports/extras.ts';
import type { DrawnBy, RowId } from './all.ts';
import type { Note } from './extra.ts';
import { HUTS_NOTE } from './huts/huts.ts';
import type { LineStyle } from './lines/line-style.ts';
import { PISTES_NOTE, TOURS_NOTE, TRAVERSES_NOTE } from './lines/notes.ts';
import type { Pass } from './passes/pass.ts';
import { PATHS_NOTE, ROADS_NOTE } from './roads/notes.ts';
import { signPicture } from './signs/sign-face.ts';
import { STOPS_NOTE } from './stops/stops.ts';
import { swatch } from './swatch.ts';
import { WEBCAMS_NOTE } from './webcams/webcams.ts';

/** Own signs bring theirs along, and names need none. */
export const NOTES: Readonly<Record<ExtraId & DrawnBy<'page' | 'lines' | 'signs'>, Note>> = {
  pistes: PISTES_NOTE,
  tours: TOURS_NOTE,
  traverses: TRAVERSES_NOTE,
  roads: ROADS_NOTE,
  paths: PATHS_NOTE,
  huts: HUTS_NOTE,
  webcams: WEBCAMS_NOTE,
  transit: STOPS_NOTE,
  winter: {
    short: 'Winter pictures where they exist.',
    more: [
      'The winter orthophotos over the satellite picture where they exist, the summer picture with snow painted on it elsewhere, and the winter colours of the Topo map.',
    ],
  },
  suggest: {
    short: 'The best-scoring tours nearby, not a recommendation.',
    more: [
      'The best-scoring ski tours within 30 km of the view for the chosen day, from the forecast snow, melt and weather and, once the day is checked, filtered by the avalanche bulletin. Not a recommendation and not a hazard rating. Beta.',
    ],
  },
  shadows: {
    short: "The mountains' shadows for the selected day.",
    more: [
      'Drag the sun round the date to change the time of day (that also turns this on); turn this off to go back to now.',
    ],
  },
  stations: {
    short: "Weather-station masts, coloured by the model's error there.",
    more: ['Tap one for its error and season.'],
  },
};

/** Of what the chosen pass does not cover. */
function uncovered({ perLift, short }: Pass): readonly [name: string, style: LineStyle] {
  // The pass's short name is filled in here, because `noteOf` hands `t` nothing but the sample's
  // name.
  const name = perLift
    ? t('not on the list of lifts without a scanner')
    : t('not on the {pass}', { pass: short });
  // Without a `symbol` in it, `noteOf` draws this as a line swatch and not as a sign.
  return [name, { color: 0x8b93a1, wmul: 0.8 }];
}

/** `own`: of signs that brought one along. */
export function noteOf(id: RowId, own?: Note, pass: Pass | null = null): readonly Node[] {
  // A note brought along wins over the table. The cast admits ids that `NOTES` has no entry for,
  // such as rows of signs with their own note, so the result may be undefined.
  const note = own ?? (NOTES as Partial<Record<RowId, Note>>)[id];
  // With no nodes the row's note stays empty, and `paint` in the rows keeps an empty note hidden
  // even while the row is on.
  if (!note) return [];
  // Only the pistes are drawn by the pass. Without one, or before it has been read, `pass` is null
  // and the legend keeps to the note's own samples.
  const extra = id === 'pistes' && pass ? [uncovered(pass)] : [];
  // A look is either a sign or a line style, and only signs have a `symbol`. The sample for
  // uncovered pistes comes last.
  const samples = [...(note.samples ?? []), ...extra].map(([name, look]) =>
    h('span', 'ln-sample', 'symbol' in look ? signPicture(look) : swatch(look), t(name)),
  );
  // A note without samples, like that of `winter`, gets no legend paragraph at all instead of an
  // empty one.
  const legend = samples.length ? [h('p', 'ln-samples', ...samples)] : [];
  const { short, more } = note;
  // With `more`, the short text becomes the summary that is always visible, and each longer text
  // is a paragraph that shows once it is opened. Without it, the short text stands alone with
  // nothing to open.
  const about = more
    ? h(
        'details',
        '',
        h('summary', '', t(short), ' ', h('span', 'link', t('More'))),
        ...more.map((text) => h('p', '', t(text))),
      )
    : h('p', '', t(short));
  // The nodes are made anew on each call, so a caller may put them straight into the page in place
  // of the earlier ones.
  return [...legend, about];
}
