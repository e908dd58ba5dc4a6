// What is said of a day that is not today.
import type { Rows } from './row.ts';

/**
 * These texts say "that day" or "the day's", so that a past or coming date is not read as today.
 * {source} touches the word before it and the full stop after it: it must be empty or bring its
 * own leading space, or the words run together. {length} needs its unit, as in '1.2 km', and the
 * translations use a plural verb after it ('queren', 'traversent'). Crossing a slope and lying
 * under one are separate sentences, and only the high rating below a slope gives {metres}. Keys
 * with an apostrophe use the straight one and the translations the curly one; a changed key no
 * longer matches its caller's text.
 */
export const dayWords: Rows = {
  'Snow that day': ['Tagesschnee', 'Neige du jour', 'Neve del giorno', 'Nieve ese día'],
  'Avalanche that day': [
    'Lawinenlage des Tages',
    'Danger d’avalanche ce jour-là',
    'Pericolo di valanghe quel giorno',
    'Peligro de aludes ese día',
  ],
  '{day}: score {n}': [
    '{day}: {n} Punkte',
    '{day} : {n} points',
    '{day}: {n} punti',
    '{day}: {n} puntos',
  ],
  "Not on the day's list": [
    'Nicht auf der Liste des Tages',
    'Pas dans la liste de ce jour',
    'Non nell’elenco del giorno',
    'No está en la lista del día',
  ],
  "filtered: steep slopes in the day's avalanche problem zones": [
    'ausgefiltert: Steilhänge in den Lawinenproblemzonen des Tages',
    'écartée : pentes raides dans les zones à problème avalancheux de ce jour',
    'esclusa: pendii ripidi nelle zone con problemi valanghivi del giorno',
    'descartada: laderas empinadas en las zonas del día con problemas de aludes',
  ],
  "The day's check against the avalanche bulletin: a check, not a judgment": [
    'Der Abgleich des Tages mit dem Lawinenbulletin: ein Abgleich, kein Urteil',
    'Le contrôle de ce jour avec le bulletin d’avalanche : un contrôle, pas un jugement',
    'Il controllo del giorno con il bollettino valanghe: un controllo, non un giudizio',
    'El control del día con el boletín de aludes: un control, no un juicio',
  ],
  'The check is not published for this day.': [
    'Für diesen Tag gibt es keinen Lawinenabgleich.',
    'Aucun contrôle avalanche n’est publié pour ce jour.',
    'Per questo giorno non c’è alcun controllo valanghe.',
    'No hay ningún control de aludes para este día.',
  ],
  "The day's avalanche check is not available for this tour yet": [
    'Für diese Tour gibt es noch keinen Lawinenabgleich des Tages',
    'Le contrôle avalanche de ce jour n’est pas encore disponible pour cette rando',
    'Il controllo valanghe del giorno non è ancora disponibile per questa gita',
    'El control de aludes del día aún no está disponible para esta ruta',
  ],
  "The day's score is not available for this tour yet": [
    'Die Wertung des Tages ist für diese Tour noch nicht da',
    'La note de ce jour n’est pas encore disponible pour cette rando',
    'Il punteggio del giorno di questa gita non è ancora disponibile',
    'La puntuación del día de esta ruta aún no está disponible',
  ],
  "New snow on the descent is not in the day's table": [
    'Neuschnee auf der Abfahrt steht nicht in der Tabelle des Tages',
    'La neige fraîche sur la descente n’est pas dans le tableau de ce jour',
    'La neve fresca sulla discesa non è nella tabella del giorno',
    'La nieve nueva en el descenso no está en la tabla del día',
  ],
  "The day's snow on this way is not in the daily table yet": [
    'Der Schnee des Tages auf diesem Weg steht noch nicht in der Tagestabelle',
    'La neige de ce jour sur cet accès n’est pas encore dans le tableau du jour',
    'La neve del giorno su questa via non è ancora nella tabella del giorno',
    'La nieve del día en este acceso aún no está en la tabla del día',
  ],
  '{length} of the route crosses slopes the VUROR model rates high that day{source}.': [
    '{length} der Route queren Hänge, die das Modell VUROR an diesem Tag hoch einstuft{source}.',
    '{length} de l’itinéraire traversent des pentes à risque élevé ce jour-là selon le modèle VUROR{source}.',
    '{length} dell’itinerario attraversano pendii quel giorno ad alto rischio secondo il modello VUROR{source}.',
    '{length} de la ruta cruzan laderas ese día de riesgo alto según el modelo VUROR{source}.',
  ],
  '{length} of the route lies under slopes rated high that day (nearest about {metres} m above){source}.':
    [
      '{length} der Route liegen unter Hängen, die an diesem Tag hoch eingestuft sind (der nächste rund {metres} m darüber){source}.',
      '{length} de l’itinéraire passent sous des pentes à risque élevé ce jour-là (la plus proche environ {metres} m au-dessus){source}.',
      '{length} dell’itinerario passano sotto pendii quel giorno ad alto rischio (il più vicino circa {metres} m sopra){source}.',
      '{length} de la ruta pasan bajo laderas ese día de riesgo alto (la más cercana unos {metres} m por encima){source}.',
    ],
  '{length} of the route lies under slopes rated elevated that day{source}.': [
    '{length} der Route liegen unter Hängen, die an diesem Tag erhöht eingestuft sind{source}.',
    '{length} de l’itinéraire passent sous des pentes à risque accru ce jour-là{source}.',
    '{length} dell’itinerario passano sotto pendii quel giorno a rischio aumentato{source}.',
    '{length} de la ruta pasan bajo laderas ese día de riesgo aumentado{source}.',
  ],
};
