// The suggested tours.
import type { Rows } from './row.ts';

/**
 * Maps English wording from the tour suggestions to four translations, held by position: German,
 * French, Italian, Spanish. Nothing labels the columns, so two swapped strings would still compile
 * and show the wrong language. The English text is itself the key and has to be repeated character
 * for character: the loading message ends in three full stops, while 'Find more tours…' ends in
 * the single ellipsis character. Names in braces stay untranslated. With n = 20, 'Show all ({n})'
 * reads 'Alle zeigen (20)' in German, and a renamed brace in one column would break that language
 * alone.
 */
export const suggestions: Rows = {
  'Conditions look best on': [
    'Die besten Bedingungen haben',
    'Les meilleures conditions',
    'Le condizioni migliori',
    'Las mejores condiciones',
  ],
  '{km} km from the view': [
    '{km} km von der Bildmitte',
    'à {km} km du centre de la vue',
    'a {km} km dal centro della vista',
    'a {km} km del centro de la vista',
  ],
  'Show all ({n})': [
    'Alle zeigen ({n})',
    'Tout afficher ({n})',
    'Mostra tutte ({n})',
    'Mostrar todas ({n})',
  ],
  'within {n} km of the view': [
    'bis {n} km um die Ansicht',
    'à moins de {n} km de la vue',
    'entro {n} km dalla vista',
    'a menos de {n} km de la vista',
  ],
  'Loading the tour ranking...': [
    'Tourenwertung lädt ...',
    'Chargement du classement ...',
    'Carico la classifica ...',
    'Cargando la clasificación ...',
  ],
  'No tour within {n} km of the view can be suggested for this day.': [
    'Im Umkreis von {n} km der Ansicht gibt es für diesen Tag keinen Tourentipp.',
    'Aucune rando à suggérer pour ce jour à moins de {n} km de la vue.',
    'Nessuna gita da consigliare per questo giorno entro {n} km dalla vista.',
    'No hay rutas que sugerir para este día a menos de {n} km de la vista.',
  ],
  'No tours are suggested for this area.': [
    'Für diese Gegend gibt es keine Tourentipps.',
    'Pas de randos suggérées pour ce secteur.',
    'Per questa zona non ci sono gite consigliate.',
    'Para esta zona no hay rutas sugeridas.',
  ],
  'The tours could not be read right now.': [
    'Die Touren konnten gerade nicht gelesen werden.',
    'Les randos n’ont pas pu être lues pour le moment.',
    'Al momento non è possibile leggere le gite.',
    'Ahora mismo no se pueden leer las rutas.',
  ],
  'Find more tours…': [
    'Mehr Touren finden …',
    'Trouver d’autres randos…',
    'Trova altre gite…',
    'Buscar más rutas…',
  ],
  'Unnamed tour': ['Tour ohne Namen', 'Rando sans nom', 'Gita senza nome', 'Ruta sin nombre'],
};
