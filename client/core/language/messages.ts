// The page's one table of translations. Its keys are the English texts, exactly as code and markup
// have them. The build writes a file for each language, so that nobody loads the others.
import type { Language, Texts } from './i18n.ts';
import { accuracy } from './messages/accuracy.ts';
import { avalanche } from './messages/avalanche.ts';
import { bulletins } from './messages/bulletins.ts';
import { dayWords } from './messages/day-words.ts';
import { editor } from './messages/editor.ts';
import { finderControls } from './messages/finder-controls.ts';
import { finderDay } from './messages/finder-day.ts';
import { finderPanel } from './messages/finder-panel.ts';
import { finderRows } from './messages/finder-rows.ts';
import { finderTours } from './messages/finder-tours.ts';
import { follow } from './messages/follow.ts';
import { forecast } from './messages/forecast.ts';
import { hazards } from './messages/hazards.ts';
import { layers } from './messages/layers.ts';
import { liftStatus } from './messages/lift-status.ts';
import { lineCards } from './messages/line-cards.ts';
import { lines } from './messages/lines.ts';
import { measuring } from './messages/measuring.ts';
import { menu } from './messages/menu.ts';
import { phone } from './messages/phone.ts';
import { places } from './messages/places.ts';
import { profile } from './messages/profile.ts';
import { roads } from './messages/roads.ts';
import { type Rows, TRANSLATIONS } from './messages/row.ts';
import { signs } from './messages/signs.ts';
import { skiAreas } from './messages/ski-areas.ts';
import { skiPasses } from './messages/ski-passes.ts';
import { snowTemperature } from './messages/snow-temperature.ts';
import { spot } from './messages/spot.ts';
import { stationCard } from './messages/station-card.ts';
import { stations } from './messages/stations.ts';
import { stops } from './messages/stops.ts';
import { suggestions } from './messages/suggestions.ts';
import { tourNames } from './messages/tour-names.ts';
import { tourNotes } from './messages/tour-notes.ts';
import { tourPanel } from './messages/tour-panel.ts';
import { tourPlaces } from './messages/tour-places.ts';
import { tours } from './messages/tours.ts';
import { trust } from './messages/trust.ts';
import { weather } from './messages/weather.ts';
import { weatherReading } from './messages/weather-reading.ts';
import { webcams } from './messages/webcams.ts';

/**
 * Merges the topic tables into one flat lookup, which textsIn narrows to a single language. The
 * topics share one key space: if two tables hold the same English text, the one spread later
 * replaces the earlier row, and nothing reports it. A text that needs two translations therefore
 * needs two different keys. A new topic takes both an import and a spread here, or its rows never
 * reach textsIn.
 */
export const messages: Rows = {
  ...accuracy,
  ...avalanche,
  ...bulletins,
  ...dayWords,
  ...editor,
  ...finderControls,
  ...finderDay,
  ...finderTours,
  ...finderRows,
  ...finderPanel,
  ...follow,
  ...forecast,
  ...hazards,
  ...layers,
  ...liftStatus,
  ...lineCards,
  ...lines,
  ...measuring,
  ...menu,
  ...phone,
  ...places,
  ...profile,
  ...roads,
  ...skiAreas,
  ...skiPasses,
  ...signs,
  ...snowTemperature,
  ...spot,
  ...stationCard,
  ...stations,
  ...stops,
  ...suggestions,
  ...tourNames,
  ...tourNotes,
  ...tourPanel,
  ...tourPlaces,
  ...tours,
  ...trust,
  ...weather,
  ...weatherReading,
  ...webcams,
};

/** What French sets apart from the word before or after it, which stays on its line. */
const APART = /(?<=«) | (?=[:;?!»])/g;

/**
 * Turns the table of rows into a flat map from English text to translated text, by picking the
 * same position out of each row. The keys stay as they are, since callers look texts up by them;
 * only the values change. Placeholders such as {reason} pass through untouched, so whatever fills
 * them later does not go through the French spacing done here.
 */
export const textsIn = (language: Language['code']): Texts => {
  // A translation's place in TRANSLATIONS is also its place in a row, so reordering that list
  // without reordering the rows would hand out the wrong language. The cast widens the element
  // type, because indexOf would otherwise refuse a code that the list does not contain.
  const column = (TRANSLATIONS as readonly string[]).indexOf(language);
  // indexOf gives -1 for a language without a column. The empty map stops here, before row[-1]
  // could make the fallback below copy each key onto itself.
  if (column < 0) return {};
  // Only French has its spaces changed. 'Ouvre « Fraîcheur et fiabilité ».' gets two no-break
  // spaces, one after « and one before », while the space after "Ouvre" stays ordinary and may
  // still break the line. The rows can thus be written with plain spaces.
  const set = (text: string) => (language === 'fr' ? text.replace(APART, '\u00a0') : text);
  // A row too short for this column falls back to its English key. The test is for a missing
  // entry, so an empty string would be kept as the translation. In French the fallback also goes
  // through set.
  return Object.fromEntries(
    Object.entries(messages).map(([key, row]) => [key, set(row[column] ?? key)]),
  );
};
