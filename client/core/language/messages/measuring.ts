// The numbers of a measured line, and of a track from a file.
import type { Rows } from './row.ts';

/**
 * Supplies the labels, hints and error texts for measured lines and GPX tours, keyed by English
 * with German, French, Italian and Spanish in that order. {share} has opposite senses in two rows:
 * with 30, the line's text says 30 % is not loaded yet, while the tour's says 30 % is loaded.
 * Paired labels keep the order of their key, so 'average · steepest' starts with the mean but
 * 'deepest · average' ends with it; turning one round would mislabel two numbers. The 30 MB limit
 * is literal text in the key and its translations, not a placeholder, so a new limit means editing
 * all five strings.
 */
export const measuring: Rows = {
  'Move the map: the line ends at the crosshair.': [
    'Verschieb die Karte: Die Linie endet am Fadenkreuz.',
    'Déplace la carte : la ligne finit au réticule.',
    'Sposta la mappa: la linea finisce al mirino.',
    'Mueve el mapa: la línea acaba en la cruz.',
  ],
  'Aim the crosshair at the terrain.': [
    'Richte das Fadenkreuz auf das Gelände.',
    'Vise le terrain avec le réticule.',
    'Punta il mirino sul terreno.',
    'Apunta la cruz al terreno.',
  ],
  'Tap the end point on the map.': [
    'Tippe auf der Karte auf den Endpunkt.',
    'Touche le point d’arrivée sur la carte.',
    'Tocca il punto finale sulla mappa.',
    'Toca el punto final en el mapa.',
  ],
  'Click the end point on the map. Esc ends.': [
    'Klicke auf der Karte auf den Endpunkt. Esc beendet.',
    'Clique sur le point d’arrivée. Échap arrête.',
    'Clicca il punto finale sulla mappa. Esc termina.',
    'Haz clic en el punto final. Esc termina.',
  ],
  'The crosshair is over the sky: showing the last point on the terrain.': [
    'Das Fadenkreuz steht am Himmel: gezeigt wird der letzte Punkt im Gelände.',
    'Le réticule est dans le ciel : dernier point sur le terrain.',
    'Il mirino è nel cielo: vale l’ultimo punto sul terreno.',
    'La cruz está en el cielo: se muestra el último punto del terreno.',
  ],
  'The terrain is not loaded along {share} % of the line yet; zoom in and the numbers fill in.': [
    'Auf {share} % der Linie ist das Gelände noch nicht geladen; zoome hin, dann füllen sich die Zahlen.',
    'Le terrain n’est pas encore chargé sur {share} % de la ligne ; zoome et les chiffres se complètent.',
    'Il terreno non è ancora caricato sull’{share} % della linea; ingrandisci e i numeri si completano.',
    'El terreno aún no está cargado en el {share} % de la línea; acércate y los números se completan.',
  ],
  'Straight line over the terrain as loaded, a sample about every {metres} m.': [
    'Gerade über das geladene Gelände, etwa alle {metres} m ein Messpunkt.',
    'Ligne droite sur le terrain chargé, un point tous les {metres} m environ.',
    'Linea retta sul terreno caricato, un punto ogni {metres} m circa.',
    'Línea recta sobre el terreno cargado, un punto cada {metres} m aproximadamente.',
  ],
  '(crow flies)': ['(Luftlinie)', '(à vol d’oiseau)', '(in linea d’aria)', '(en línea recta)'],
  'height difference': ['Höhenunterschied', 'dénivelé', 'dislivello', 'desnivel'],
  'from → to': ['von → bis', 'de → à', 'da → a', 'de → a'],
  'along the line': ['entlang der Linie', 'le long de la ligne', 'lungo la linea', 'a lo largo'],
  'mean slope': ['mittlere Neigung', 'pente moyenne', 'pendenza media', 'pendiente media'],
  'end to end': ['von Ende zu Ende', 'd’un bout à l’autre', 'da capo a capo', 'de punta a punta'],
  'steepest slope': ['steilste Stelle', 'pente maximale', 'pendenza massima', 'pendiente máxima'],
  'over {metres} m': ['über {metres} m', 'sur {metres} m', 'su {metres} m', 'en {metres} m'],
  'average · steepest': [
    'im Mittel · am steilsten',
    'moyenne · maximum',
    'media · massima',
    'media · máxima',
  ],
  'deepest · average': [
    'am tiefsten · im Mittel',
    'maximum · moyenne',
    'massima · media',
    'máxima · media',
  ],
  'highest · lowest': [
    'höchster · tiefster Punkt',
    'plus haut · plus bas',
    'più alto · più basso',
    'más alto · más bajo',
  ],
  'GPX elevation gain': [
    'Höhenmeter laut GPX',
    'dénivelé selon le GPX',
    'dislivello secondo il GPX',
    'desnivel según el GPX',
  ],
  'GPX tour': ['GPX-Tour', 'Trace GPX', 'Traccia GPX', 'Ruta GPX'],
  'The terrain along the tour is not loaded yet.': [
    'Das Gelände entlang der Tour ist noch nicht geladen.',
    'Le terrain le long de la trace n’est pas encore chargé.',
    'Il terreno lungo la traccia non è ancora caricato.',
    'El terreno a lo largo de la ruta aún no está cargado.',
  ],
  'The terrain is loaded under {share} % of the tour; fly along it and the numbers fill in.': [
    'Auf {share} % der Tour ist das Gelände geladen; flieg sie entlang, dann füllen sich die Zahlen.',
    'Le terrain est chargé sur {share} % de la trace ; survole-la et les chiffres se complètent.',
    'Il terreno è caricato sull’{share} % della traccia; sorvolala e i numeri si completano.',
    'El terreno está cargado en el {share} % de la ruta; sobrevuélala y los números se completan.',
  ],
  "From the terrain under the tour, a sample about every {metres} m; the file's own elevations are only shown for comparison.":
    [
      'Aus dem Gelände unter der Tour, etwa alle {metres} m ein Messpunkt; die Höhen der Datei stehen nur zum Vergleich da.',
      'D’après le terrain sous la trace, un point tous les {metres} m environ ; les altitudes du fichier ne servent que de comparaison.',
      'Dal terreno sotto la traccia, un punto ogni {metres} m circa; le quote del file servono solo da confronto.',
      'Del terreno bajo la ruta, un punto cada {metres} m aproximadamente; las alturas del archivo solo se muestran para comparar.',
    ],
  'that tour is outside the Alps and Pyrenees maps': [
    'diese Tour liegt außerhalb der Karten der Alpen und Pyrenäen',
    'cette trace est hors des cartes des Alpes et des Pyrénées',
    'questa traccia è fuori dalle mappe di Alpi e Pirenei',
    'esa ruta está fuera de los mapas de los Alpes y los Pirineos',
  ],
  'partly outside the map': [
    'zum Teil außerhalb der Karte',
    'en partie hors de la carte',
    'in parte fuori dalla mappa',
    'en parte fuera del mapa',
  ],
  'that file is too large for a tour (30 MB limit)': [
    'diese Datei ist für eine Tour zu groß (höchstens 30 MB)',
    'ce fichier est trop gros pour une trace (30 Mo au plus)',
    'questo file è troppo grande per una traccia (massimo 30 MB)',
    'ese archivo es demasiado grande para una ruta (30 MB como máximo)',
  ],
  'that file is not a GPX file': [
    'das ist keine GPX-Datei',
    'ce fichier n’est pas un fichier GPX',
    'questo non è un file GPX',
    'ese archivo no es GPX',
  ],
  'no tour in that file': [
    'in dieser Datei ist keine Tour',
    'aucune trace dans ce fichier',
    'nessuna traccia in questo file',
    'no hay ninguna ruta en ese archivo',
  ],
};
