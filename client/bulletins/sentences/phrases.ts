// The sentences that explain a statement at a place: what was measured here, and what somebody has to
// check on the spot because no device can tell.
import type { Missing } from '../statement.ts';
import type { SentenceLang } from '../words/sentence-language.ts';

export interface Phrases {
  /** Behind a statement that does not name its speaker. */
  bulletinSaysSo: string;
  /** `treeline` is its estimated height; empty where the range has none. */
  inRange(height: string, treeline: string): string;
  atTreeline(height: string, side: string, treeline: string): string;
  faces(aspects: string): string;
  sunny: string;
  shady: string;
  steep(deg: number): string;
  terrain(places: string): string;
  landcover(land: string): string;
  /** Where the statement applies by one kind of ground: what else it names. */
  otherTerrain(places: string): string;
  /** What to check, from the words of the statement that leave it open. */
  readonly check: Readonly<Record<Missing, (about: CheckWords) => string>>;
}

export interface CheckWords {
  /** The terrain or the altitude that the bulletin names. */
  readonly named: string;
  /** Empty where nobody knows its height. */
  readonly treeline: string;
}

export const SAY: Readonly<Record<SentenceLang, Phrases>> = {
  en: {
    bulletinSaysSo: 'So says the avalanche bulletin.',
    inRange: (height, treeline) =>
      `This place is at ${height}, inside that range${treeline && ` (treeline estimated at about ${treeline})`}.`,
    atTreeline: (height, side, treeline) =>
      `This place is at ${height}, ${side}, which is estimated at about ${treeline}.`,
    faces: (aspects) => `The slope here faces ${aspects}.`,
    sunny: 'By its aspect, the slope here is on the sunny side; shadows are not considered.',
    shady: 'By its aspect, the slope here is on the shady side; shadows are not considered.',
    steep: (deg) => `The slope here is about ${deg}°, steep enough for this.`,
    terrain: (places) => `The terrain model finds such ground here: ${places}.`,
    landcover: (land) => `The land-cover map shows ${land} here.`,
    otherTerrain: (places) =>
      `The bulletin also means places ${places}: check locally whether this is one too.`,
    check: {
      clock: () => 'The bulletin gives an order of events, not a time of day: read it there.',
      elevation: () => 'The elevation here is not known: check it locally.',
      treeline: ({ treeline }) =>
        treeline
          ? `The treeline here is only estimated, at about ${treeline}: check it locally.`
          : 'The treeline here is not known: check locally.',
      metres: ({ named }) =>
        `The bulletin says “${named}” without metres: judge locally whether that means this place.`,
      aspect: () => 'The aspect here was not measured: check it locally.',
      sunSide: () => 'The ground here is not clearly sunny or shady: check locally.',
      steepness: () => 'The steepness here is not known well enough: check it locally.',
      terrain: ({ named }) =>
        `The bulletin means places ${named}: check locally whether this is one.`,
    },
  },
  de: {
    bulletinSaysSo: 'So das Lawinenbulletin.',
    inRange: (height, treeline) =>
      `Diese Stelle liegt auf ${height} und damit in diesem Höhenbereich${treeline && ` (Waldgrenze auf etwa ${treeline} geschätzt)`}.`,
    atTreeline: (height, side, treeline) =>
      `Diese Stelle liegt auf ${height}, ${side}, die auf etwa ${treeline} geschätzt ist.`,
    faces: (aspects) => `Exposition hier: ${aspects}.`,
    sunny:
      'Nach seiner Ausrichtung liegt der Hang hier auf der Sonnenseite; Schatten sind nicht berücksichtigt.',
    shady:
      'Nach seiner Ausrichtung liegt der Hang hier auf der Schattenseite; Schatten sind nicht berücksichtigt.',
    steep: (deg) => `Der Hang hier ist etwa ${deg}° steil und damit steil genug.`,
    terrain: (places) => `Das Geländemodell findet hier solches Gelände: ${places}.`,
    landcover: (land) => `Die Landbedeckungskarte zeigt hier ${land}.`,
    otherTerrain: (places) =>
      `Das Bulletin meint auch Stellen ${places}: bitte vor Ort prüfen, ob das hier ebenfalls zutrifft.`,
    check: {
      clock: () => 'Das Bulletin nennt eine Reihenfolge, keine Tageszeit: bitte dort nachlesen.',
      elevation: () => 'Die Höhe hier ist nicht bekannt: bitte vor Ort prüfen.',
      treeline: ({ treeline }) =>
        treeline
          ? `Die Waldgrenze ist hier nur geschätzt, auf etwa ${treeline}: bitte vor Ort prüfen.`
          : 'Die Waldgrenze hier ist nicht bekannt: bitte vor Ort prüfen.',
      metres: ({ named }) =>
        `Das Bulletin sagt „${named}“ ohne Meterangabe: bitte vor Ort beurteilen, ob diese Stelle gemeint ist.`,
      aspect: () => 'Die Exposition hier wurde nicht gemessen: bitte vor Ort prüfen.',
      sunSide: () =>
        'Das Gelände hier ist weder klar sonnig noch klar schattig: bitte vor Ort prüfen.',
      steepness: () => 'Die Steilheit hier ist nicht genau genug bekannt: bitte vor Ort prüfen.',
      terrain: ({ named }) =>
        `Das Bulletin meint Stellen ${named}: bitte vor Ort prüfen, ob das hier zutrifft.`,
    },
  },
};
