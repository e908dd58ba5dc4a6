// What the finder's window says of its filters and its list, beside what other panels say too.
import type { Rows } from './row.ts';

/**
 * Translates filter names, explanations and list notices from English keys into German, French,
 * Italian and Spanish, in that order. Some rows are built to nest: 'near you' fits {here}, so the
 * wider-area notice becomes "in den Alpen und Pyrenäen (keine in deiner Nähe)", and a new place
 * phrase must also read well after "none". For the hidden and no-terrain counts, French, Italian
 * and Spanish put {n} after a colon, so 1 and 12 fit the same sentence. Total and partial read
 * failures have separate rows, as do a missing ranking and a missing avalanche check. Several
 * texts describe filter behaviour, such as "never filtered out", and hold only while the filter
 * behaves that way.
 */
export const finderPanel: Rows = {
  group: ['Gruppe', 'groupe', 'gruppo', 'grupo'],
  'Asking the router…': [
    'Frage den Routendienst …',
    'Demande au service d’itinéraires…',
    'Chiedo al servizio dei percorsi…',
    'Consultando el servicio de rutas…',
  ],
  'within {r} km': ['bis {r} km', 'à {r} km', 'entro {r} km', 'a {r} km'],
  'in the Alps and the Pyrenees': [
    'in den Alpen und Pyrenäen',
    'dans les Alpes et les Pyrénées',
    'nelle Alpi e nei Pirenei',
    'en los Alpes y los Pirineos',
  ],
  'distance from you': [
    'Entfernung von dir',
    'distance jusqu’à toi',
    'distanza da te',
    'distancia desde ti',
  ],
  'group the tours by': [
    'Touren gruppieren nach',
    'regrouper les randos par',
    'raggruppa le gite per',
    'agrupar las rutas por',
  ],
  order: ['Reihenfolge', 'ordre', 'ordine', 'orden'],
  'from {name}': ['ab {name}', 'depuis {name}', 'da {name}', 'desde {name}'],
  'near you': ['in deiner Nähe', 'près de toi', 'vicino a te', 'cerca de ti'],
  'in the Alps and the Pyrenees (none {here})': [
    'in den Alpen und Pyrenäen (keine {here})',
    'dans les Alpes et les Pyrénées (aucune {here})',
    'nelle Alpi e nei Pirenei (nessuna {here})',
    'en los Alpes y los Pirineos (ninguna {here})',
  ],
  'within {r} km of you': [
    'bis {r} km von dir',
    'à moins de {r} km de toi',
    'entro {r} km da te',
    'a menos de {r} km de ti',
  ],
  'no tour ranking for this day': [
    'keine Tourenwertung für diesen Tag',
    'pas de classement pour ce jour',
    'nessuna classifica per questo giorno',
    'sin clasificación para este día',
  ],
  'no avalanche check for this day': [
    'keine Lawinenprüfung für diesen Tag',
    'pas de vérification avalanche pour ce jour',
    'nessuna verifica valanghe per questo giorno',
    'sin comprobación de aludes para este día',
  ],
  '{n} hidden by the avalanche check': [
    '{n} von der Lawinenprüfung ausgeblendet',
    'masquées par la vérification avalanche : {n}',
    'nascoste dalla verifica valanghe: {n}',
    'ocultas por la comprobación de aludes: {n}',
  ],
  '{n} hidden, since their snow is not known': [
    '{n} ausgeblendet, da ihr Schnee nicht bekannt ist',
    'masquées, neige inconnue : {n}',
    'nascoste, neve non nota: {n}',
    'ocultas, nieve desconocida: {n}',
  ],
  'not all conditions of this day could be read': [
    'nicht alle Verhältnisse dieses Tages waren lesbar',
    'toutes les conditions de ce jour n’ont pas pu être lues',
    'non tutte le condizioni di questo giorno sono state lette',
    'no se pudieron leer todas las condiciones de este día',
  ],
  '{n} without terrain data (never filtered out)': [
    '{n} ohne Geländedaten (nie ausgefiltert)',
    'sans données de terrain (jamais écartées) : {n}',
    'senza dati del terreno (mai escluse): {n}',
    'sin datos del terreno (nunca descartadas): {n}',
  ],
  'The tours could not be read.': [
    'Die Touren waren nicht lesbar.',
    'Les randos n’ont pas pu être lues.',
    'Le gite non sono state lette.',
    'No se pudieron leer las rutas.',
  ],
  'some tours could not be read': [
    'einige Touren waren nicht lesbar',
    'certaines randos n’ont pas pu être lues',
    'alcune gite non sono state lette',
    'algunas rutas no se pudieron leer',
  ],
  'Aspect match': [
    'Anteil passender Expositionen',
    'part des expositions voulues',
    'quota delle esposizioni volute',
    'parte de las orientaciones elegidas',
  ],
  'avalanche bulletins from {n} services': [
    'Lawinenbulletins von {n} Warndiensten',
    'bulletins d’avalanche de {n} services',
    'bollettini valanghe di {n} servizi',
    'boletines de aludes de {n} servicios',
  ],
  'no official bulletin: Velmora estimates only': [
    'kein amtliches Bulletin: nur Schätzungen von Velmora',
    'pas de bulletin officiel : seulement des estimations de Velmora',
    'nessun bollettino ufficiale: solo stime di Velmora',
    'sin boletín oficial: solo estimaciones de Velmora',
  ],
  "Today's check is not published for this day.": [
    'Für diesen Tag gibt es keine Prüfung.',
    'Aucune vérification n’est publiée pour ce jour.',
    'Per questo giorno non c’è alcuna verifica.',
    'No hay ninguna comprobación para este día.',
  ],
  "A check of the line against the day's bulletin, not a judgment of the day. Tours it filters are hidden, marked or shown as you choose.":
    [
      'Vergleicht die Linie mit dem Lawinenbulletin des Tages und beurteilt nicht den Tag. Was dabei auffällt, wird ausgeblendet, markiert oder gezeigt, wie du willst.',
      'Compare le tracé au bulletin du jour, sans juger la journée. Les randos écartées sont masquées, signalées ou montrées, à ton choix.',
      'Confronta la traccia con il bollettino del giorno e non giudica la giornata. Le gite segnalate vengono nascoste, marcate o mostrate, come vuoi.',
      'Compara el trazado con el boletín del día y no juzga la jornada. Las rutas descartadas se ocultan, se marcan o se muestran, como elijas.',
    ],
  'no stretch on foot with skis on the pack': [
    'kein Stück zu Fuß mit den Skiern am Rucksack',
    'aucun passage à pied, skis sur le sac',
    'nessun tratto a piedi con gli sci sullo zaino',
    'ningún tramo a pie con los esquís en la mochila',
  ],
  'Hours at a mountaineer’s pace: climbing, the walk out, and the changes between skis and boots.':
    [
      'Stunden im Tempo eines Bergsteigers: Aufstieg, Wege im Flachen und das Umrüsten.',
      'Heures au rythme d’un alpiniste : montée, marche à plat et changements d’équipement.',
      'Ore al passo di un alpinista: salita, tratti in piano e cambi d’assetto.',
      'Horas al ritmo de un montañero: subida, tramos llanos y cambios de equipo.',
    ],
  'Steepest ground': [
    'Steilstes Gelände',
    'Terrain le plus raide',
    'Terreno più ripido',
    'Terreno más empinado',
  ],
  'Find a place': ['Ort suchen', 'Chercher un lieu', 'Cerca un luogo', 'Buscar un lugar'],
  'From a place': ['Ab einem Ort', 'Depuis un lieu', 'Da un luogo', 'Desde un lugar'],
  'No place of that name.': [
    'Kein Ort mit diesem Namen.',
    'Aucun lieu de ce nom.',
    'Nessun luogo con questo nome.',
    'Ningún lugar con ese nombre.',
  ],
  'Tours that start at a village or car park, or start at, pass or end at a hut, or end at a peak.':
    [
      'Touren ab einem Ort oder Parkplatz, über eine Hütte oder zu einem Gipfel.',
      'Randos au départ d’un village ou d’un parking, par un refuge ou vers un sommet.',
      'Gite da un paese o parcheggio, per un rifugio o verso una cima.',
      'Rutas desde un pueblo o aparcamiento, por un refugio o hacia una cima.',
    ],
  'Now showing tours from {name}.': [
    'Zeigt Touren ab {name}.',
    'Randos depuis {name}.',
    'Mostra le gite da {name}.',
    'Se muestran rutas desde {name}.',
  ],
  "The source's own label where it gives one, the steepest ground on the line where it does not (marked in the tour page).":
    [
      'Die Einstufung der Quelle; wo sie fehlt, zählt das steilste Gelände der Linie (auf der Tourenseite vermerkt).',
      'La cotation de la source ; à défaut, le terrain le plus raide du tracé (signalé sur la page).',
      'Il grado della fonte; dove manca, il terreno più ripido della traccia (segnalato nella pagina).',
      'El grado de la fuente; si falta, el terreno más empinado del trazado (indicado en la página).',
    ],
  maximum: ['Höchstwert', 'maximum', 'massimo', 'máximo'],
  minimum: ['Mindestwert', 'minimum', 'minimo', 'mínimo'],
  'Share inside the band': [
    'Anteil im Höhenband',
    'part dans la tranche',
    'quota nella fascia',
    'parte dentro de la franja',
  ],
  'Snow depth by height for the region in view (regional average).': [
    'Schneehöhe nach Seehöhe für die Region im Bild (Mittelwert).',
    'Hauteur de neige selon l’altitude pour la région affichée (moyenne).',
    'Altezza della neve per quota nella regione mostrata (media).',
    'Espesor de nieve por altitud en la región mostrada (media).',
  ],
  'regional snow depth (max {n} cm)': [
    'Schneehöhe der Region (höchstens {n} cm)',
    'neige de la région (max. {n} cm)',
    'neve della regione (max {n} cm)',
    'nieve de la región (máx. {n} cm)',
  ],
  'New snow on the descent': [
    'Neuschnee auf der Abfahrt',
    'Neige fraîche à la descente',
    'Neve fresca in discesa',
    'Nieve nueva en la bajada',
  ],
  'Carrying skis from the car': [
    'Skier tragen ab dem Auto',
    'Portage depuis la voiture',
    'Sci in spalla dall’auto',
    'Porteo desde el coche',
  ],
};
