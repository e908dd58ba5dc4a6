// Pages of the places that tours lead to, and a tour's day in a few words.
import type { Rows } from './row.ts';

/**
 * Pairs English wording about a tour's score, snow, avalanche level and source licence with its
 * German, French, Italian and Spanish forms, in that order. One English word can need two
 * translations, and then the key carries the difference: 'score (after its number)' gives
 * 'Punkte', as in '70 Punkte', while plain 'score' gives the heading 'Wertung'. The remark in
 * brackets is part of the key, so dropping it would select the other entry. {n} stands for a level
 * in two entries and stays as it is in each column. Three separate messages say that today's
 * score, the new snow or the snow on a way is not there yet, so a change to one usually concerns
 * its neighbours.
 */
export const tourPlaces: Rows = {
  'score (after its number)': ['Punkte', 'points', 'punti', 'puntos'],
  score: ['Wertung', 'score', 'punteggio', 'puntuación'],
  'up to level {n} in the region': [
    'in der Region bis Stufe {n}',
    'jusqu’au niveau {n} dans la région',
    'fino al grado {n} nella regione',
    'hasta nivel {n} en la región',
  ],
  'avalanche {n}': [
    'Lawinengefahr {n}',
    'danger d’avalanche {n}',
    'pericolo valanghe {n}',
    'peligro de aludes {n}',
  ],
  "Today's score is not available for this tour yet": [
    'Die heutige Wertung dieser Tour ist noch nicht da',
    'La note du jour de cette rando n’est pas encore disponible',
    'Il punteggio di oggi di questa gita non è ancora disponibile',
    'La puntuación de hoy de esta ruta aún no está disponible',
  ],
  'New snow for this tour is not in the daily table yet': [
    'Der Neuschnee dieser Tour steht noch nicht in der Tagestabelle',
    'La neige fraîche de cette rando n’est pas encore dans le tableau du jour',
    'La neve fresca di questa gita non è ancora nella tabella del giorno',
    'La nieve nueva de esta ruta aún no está en la tabla del día',
  ],
  "Today's snow on this way is not in the daily table yet": [
    'Der heutige Schnee auf diesem Weg steht noch nicht in der Tagestabelle',
    'La neige du jour sur cet accès n’est pas encore dans le tableau du jour',
    'La neve di oggi su questa via non è ancora nella tabella del giorno',
    'La nieve de hoy en este acceso aún no está en la tabla del día',
  ],
  place: ['Ort', 'lieu', 'luogo', 'lugar'],
  'This page could not be read right now.': [
    'Diese Seite ließ sich gerade nicht lesen.',
    'Cette page n’a pas pu être lue pour l’instant.',
    'Questa pagina non si può leggere in questo momento.',
    'Ahora no se pudo leer esta página.',
  ],
  conventional: ['üblich', 'habituelle', 'abituale', 'habitual'],
  retrace: ['wie der Aufstieg', 'par la montée', 'come la salita', 'por la subida'],
  'licence pending at the source': [
    'Lizenz bei der Quelle in Klärung',
    'licence en attente à la source',
    'licenza in attesa presso la fonte',
    'licencia pendiente en la fuente',
  ],
  'licence: see the source page': [
    'Lizenz: siehe Seite der Quelle',
    'licence : voir la page de la source',
    'licenza: vedi la pagina della fonte',
    'licencia: véase la página de la fuente',
  ],
};
