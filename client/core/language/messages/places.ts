// Places and the search for them.
import type { Rows } from './row.ts';

/**
 * Translates compass points, kinds of place and search messages from English keys into German,
 * French, Italian and Spanish, in that order. The compass letters can't be read without their
 * language: 'O' is east in German but west in the other three, 'NO' is NE in German and NW
 * elsewhere, and 'SO' is SE in German and SW elsewhere. Turning a translation back into a
 * direction therefore needs the language too. Two Wikipedia rows keep an article that was not
 * found apart from a summary that could not be loaded. {what} opens its sentence in all the
 * languages, so its text needs to suit that position.
 */
export const places: Rows = {
  // Compass points, as the avalanche bulletins of each language write them.
  N: ['N', 'N', 'N', 'N'],
  NE: ['NO', 'NE', 'NE', 'NE'],
  E: ['O', 'E', 'E', 'E'],
  SE: ['SO', 'SE', 'SE', 'SE'],
  S: ['S', 'S', 'S', 'S'],
  SW: ['SW', 'SO', 'SO', 'SO'],
  W: ['W', 'O', 'O', 'O'],
  NW: ['NW', 'NO', 'NO', 'NO'],

  Peak: ['Gipfel', 'Sommet', 'Cima', 'Cumbre'],
  'Ski area': ['Skigebiet', 'Station de ski', 'Comprensorio', 'Estación de esquí'],
  Town: ['Stadt', 'Ville', 'Città', 'Ciudad'],
  Village: ['Dorf', 'Village', 'Paese', 'Pueblo'],
  Glacier: ['Gletscher', 'Glacier', 'Ghiacciaio', 'Glaciar'],
  Valley: ['Tal', 'Vallée', 'Valle', 'Valle'],
  Lake: ['See', 'Lac', 'Lago', 'Lago'],
  'Ski tour': ['Skitour', 'Rando à ski', 'Gita', 'Ruta'],
  Traverse: ['Durchquerung', 'Traversée', 'Traversata', 'Travesía'],
  'Your tour': ['Deine Tour', 'Ta rando', 'La tua gita', 'Tu ruta'],
  'Published tour': ['Veröffentlichte Tour', 'Rando publiée', 'Gita pubblicata', 'Ruta publicada'],
  'Published tours': [
    'Veröffentlichte Touren',
    'Randos publiées',
    'Gite pubblicate',
    'Rutas publicadas',
  ],
  'No Wikipedia article found for this place.': [
    'Kein Wikipedia-Artikel zu diesem Ort gefunden.',
    'Aucun article Wikipédia trouvé pour ce lieu.',
    'Nessuna voce di Wikipedia trovata per questo luogo.',
    'No se encontró ningún artículo de Wikipedia sobre este lugar.',
  ],
  'The Wikipedia summary could not be loaded right now.': [
    'Der Wikipedia-Text konnte gerade nicht geladen werden.',
    'Le résumé de Wikipédia n’a pas pu être chargé pour le moment.',
    'Il riassunto di Wikipedia non si è potuto caricare in questo momento.',
    'El resumen de Wikipedia no se pudo cargar en este momento.',
  ],
  Text: ['Text', 'Texte', 'Testo', 'Texto'],
  Image: ['Bild', 'Image', 'Immagine', 'Imagen'],
  'file page and licence': [
    'Dateiseite und Lizenz',
    'page du fichier et licence',
    'pagina del file e licenza',
    'página del archivo y licencia',
  ],
  'Loading places…': [
    'Lade Orte…',
    'Chargement des lieux…',
    'Carico i luoghi…',
    'Cargando lugares…',
  ],
  'Some places could not be loaded ({reason}).': [
    'Manche Orte konnten nicht geladen werden ({reason}).',
    'Certains lieux n’ont pas pu être chargés ({reason}).',
    'Alcuni luoghi non sono stati caricati ({reason}).',
    'No se pudieron cargar algunos lugares ({reason}).',
  ],
  'Peaks, ski areas, ski tours, huts, towns, glaciers, valleys, passes and lakes': [
    'Gipfel, Skigebiete, Skitouren, Hütten, Orte, Gletscher, Täler, Pässe und Seen',
    'Sommets, stations, randos à ski, refuges, villes, glaciers, vallées, cols et lacs',
    'Cime, comprensori, gite, rifugi, paesi, ghiacciai, valli, passi e laghi',
    'Cumbres, estaciones, rutas, refugios, pueblos, glaciares, valles, collados y lagos',
  ],
  '{what} in the Alps and the Pyrenees': [
    '{what} in den Alpen und Pyrenäen',
    '{what} dans les Alpes et les Pyrénées',
    '{what} nelle Alpi e nei Pirenei',
    '{what} en los Alpes y los Pirineos',
  ],
};
