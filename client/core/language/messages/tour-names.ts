// The titles that tours get from their routes. Places follow without an article, which nobody can guess.
import type { Rows } from './row.ts';

/**
 * Holds the pieces from which a tour title is put together, each keyed by its English wording with
 * German, French, Italian and Spanish in that order. A kind of tour such as 'Ski tour loop' stands
 * beside lower-case fragments such as 'via {place}' that continue a title. Word order differs
 * between languages, so values go in by brace name and not by position: '{stop} station' becomes
 * 'Bahnhof {stop}'. Two areas are named through {one} and {two}, while the other wording gives
 * only a {count}.
 */
export const tourNames: Rows = {
  'Ski tour loop': ['Skirundtour', 'Boucle à ski', 'Giro scialpinistico', 'Vuelta con esquís'],
  'Freeride loop': ['Freeriderunde', 'Boucle freeride', 'Giro freeride', 'Vuelta freeride'],
  'Piste day': ['Pistentag', 'Journée de pistes', 'Giornata in pista', 'Día de pistas'],
  'Piste loop': ['Pistenrunde', 'Boucle de pistes', 'Giro di piste', 'Vuelta por pistas'],
  'Walk loop': ['Rundgang', 'Boucle à pied', 'Giro a piedi', 'Vuelta a pie'],
  'Route loop': ['Rundweg', 'Boucle', 'Giro', 'Vuelta'],
  'to {place}': ['bis {place}', 'jusqu’à {place}', 'fino a {place}', 'hasta {place}'],
  'to {place} and back': [
    'bis {place} und zurück',
    'jusqu’à {place} et retour',
    'fino a {place} e ritorno',
    'hasta {place} y vuelta',
  ],
  'and back': ['und zurück', 'et retour', 'e ritorno', 'y vuelta'],
  'via {place}': ['über {place}', 'par {place}', 'via {place}', 'por {place}'],
  'across {one} and {two}': [
    'in {one} und {two}',
    'entre {one} et {two}',
    'tra {one} e {two}',
    'entre {one} y {two}',
  ],
  'across {count} ski areas': [
    'in {count} Skigebieten',
    'dans {count} domaines skiables',
    'in {count} comprensori',
    'en {count} estaciones',
  ],
  '{stop} bus stop': ['Haltestelle {stop}', 'arrêt {stop}', 'fermata {stop}', 'parada {stop}'],
  '{stop} station': ['Bahnhof {stop}', 'gare {stop}', 'stazione {stop}', 'estación {stop}'],
  extreme: ['extrem', 'extrême', 'estrema', 'extrema'],
};
