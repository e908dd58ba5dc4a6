// What is said of a line on the map: in its card, in the bubble beside the pointer, and under its switch.
import type { Rows } from './row.ts';

/**
 * Holds the wording for runs, lifts, roads and paths, keyed by the English text with German,
 * French, Italian and Spanish in that order. Keys differ by case and full stop, so 'access
 * restricted' and 'Access restricted.' are two rows. Rows that look alike can't simply be merged:
 * 'difficult' and 'hard' agree in French, Italian and Spanish, but German has 'schwierig' and
 * 'schwer'. Some entries are fragments that agree with another row: 'interdits', 'vietati' and
 * 'prohibidos' are masculine plural to suit the words for 'motor vehicles'. The 50 km in the
 * traverse text is plain text, repeated in the key and its four translations.
 */
export const lineCards: Rows = {
  Run: ['Piste', 'Piste', 'Pista', 'Pista'],
  'Unnamed run': ['Piste ohne Namen', 'Piste sans nom', 'Pista senza nome', 'Pista sin nombre'],
  'Unnamed ski tour route': [
    'Skitour ohne Namen',
    'Rando à ski sans nom',
    'Itinerario senza nome',
    'Ruta sin nombre',
  ],
  'Beginner run': [
    'Anfängerpiste',
    'Piste pour débutants',
    'Pista per principianti',
    'Pista para principiantes',
  ],
  'Easy run': ['Leichte Piste', 'Piste facile', 'Pista facile', 'Pista fácil'],
  'Intermediate run': ['Mittlere Piste', 'Piste intermédiaire', 'Pista media', 'Pista intermedia'],
  'Advanced run': ['Schwere Piste', 'Piste difficile', 'Pista difficile', 'Pista difícil'],
  'Expert run': [
    'Sehr schwere Piste',
    'Piste très difficile',
    'Pista molto difficile',
    'Pista muy difícil',
  ],
  'Extreme run': ['Extreme Abfahrt', 'Descente extrême', 'Discesa estrema', 'Descenso extremo'],
  'Freeride run': [
    'Freeride-Abfahrt',
    'Descente freeride',
    'Discesa freeride',
    'Descenso de freeride',
  ],
  'Run, difficulty not mapped': [
    'Piste, Schwierigkeit nicht erfasst',
    'Piste, difficulté non renseignée',
    'Pista, difficoltà non rilevata',
    'Pista, dificultad no registrada',
  ],

  top: ['oberster Punkt', 'haut', 'punto più alto', 'inicio'],
  bottom: ['unterster Punkt', 'bas', 'punto più basso', 'final'],
  'vertical drop': ['Höhenunterschied', 'dénivelé', 'dislivello', 'desnivel'],
  'top station': ['Bergstation', 'gare amont', 'stazione a monte', 'estación superior'],
  'bottom station': ['Talstation', 'gare aval', 'stazione a valle', 'estación inferior'],
  rise: ['Höhenunterschied', 'dénivelé', 'dislivello', 'desnivel'],
  'highest point': ['höchster Punkt', 'point le plus haut', 'punto più alto', 'punto más alto'],
  'lowest point': ['tiefster Punkt', 'point le plus bas', 'punto più basso', 'punto más bajo'],
  length: ['Länge', 'longueur', 'lunghezza', 'longitud'],
  'ski area': ['Skigebiet', 'domaine skiable', 'comprensorio', 'estación de esquí'],
  easy: ['leicht', 'facile', 'facile', 'fácil'],
  moderate: ['mäßig schwierig', 'peu difficile', 'media', 'moderada'],
  difficult: ['schwierig', 'difficile', 'difficile', 'difícil'],
  'very difficult': ['sehr schwierig', 'très difficile', 'molto difficile', 'muy difícil'],

  'Heights are read from the terrain model under the line.': [
    'Die Höhen stammen aus dem Geländemodell unter der Linie.',
    'Les altitudes sont lues dans le modèle de terrain sous le tracé.',
    'Le quote sono lette dal modello del terreno sotto la linea.',
    'Las alturas se leen del modelo del terreno bajo la línea.',
  ],
  'Runs in a tunnel: drawn as a straight dashed line between its two ends, seen through the ground. Heights are those of the stations, read from the terrain model.':
    [
      'Fährt im Tunnel: als gerade, gestrichelte Linie zwischen den beiden Enden gezeichnet, durch den Boden sichtbar. Die Höhen sind die der Stationen aus dem Geländemodell.',
      'Passe en tunnel : dessiné en ligne droite tiretée entre ses deux extrémités, visible à travers le sol. Les altitudes sont celles des gares, lues dans le modèle de terrain.',
      'Corre in galleria: disegnato come linea retta tratteggiata fra i due estremi, visibile attraverso il terreno. Le quote sono quelle delle stazioni, lette dal modello del terreno.',
      'Va por un túnel: dibujado como línea recta discontinua entre sus dos extremos, visible a través del suelo. Las alturas son las de las estaciones, leídas del modelo del terreno.',
    ],

  'not in the network yet': [
    'noch nicht im Netz',
    'pas encore dans le réseau',
    'non ancora nella rete',
    'aún no está en la red',
  ],
  'forest road': ['Forststraße', 'route forestière', 'strada forestale', 'pista forestal'],
  'rough track': [
    'holpriger Fahrweg',
    'mauvais chemin',
    'strada dissestata',
    'camino en mal estado',
  ],
  'minor road': ['Nebenstraße', 'petite route', 'strada secondaria', 'carretera secundaria'],
  'marked path': ['markierter Weg', 'sentier balisé', 'sentiero segnato', 'sendero señalizado'],
  medium: ['mittel', 'moyenne', 'media', 'media'],
  hard: ['schwer', 'difficile', 'difficile', 'difícil'],
  route: ['Route', 'itinéraire', 'percorso', 'ruta'],
  'ski route / freeride': [
    'Skiroute / Freeride',
    'itinéraire / freeride',
    'itinerario / freeride',
    'itinerario / freeride',
  ],
  'Ski-area names, outlines, pistes and lifts together.': [
    'Namen, Umrisse, Pisten und Lifte der Skigebiete zusammen.',
    'Noms, contours, pistes et remontées des domaines skiables ensemble.',
    'Nomi, contorni, piste e impianti dei comprensori insieme.',
    'Nombres, contornos, pistas y remontes de las estaciones juntos.',
  ],
  'With names and outlines.': [
    'Mit Namen und Umrissen.',
    'Avec noms et contours.',
    'Con nomi e contorni.',
    'Con nombres y contornos.',
  ],
  'From OpenSkiData and OpenStreetMap.': [
    'Aus OpenSkiData und OpenStreetMap.',
    'D’OpenSkiData et OpenStreetMap.',
    'Da OpenSkiData e OpenStreetMap.',
    'De OpenSkiData y OpenStreetMap.',
  ],
  'Multi-day ski traverses (Haute Routes, Transalps) from the same sources as Ski tours: every mapped route longer than 50 km. Not a hazard rating.':
    [
      'Mehrtägige Skidurchquerungen (Haute Routes, Transalp) aus denselben Quellen wie die Skitouren: jede kartierte Route über 50 km. Keine Gefahrenbeurteilung.',
      'Traversées à ski de plusieurs jours (hautes routes, transalpes), des mêmes sources que les randos à ski : tout itinéraire de plus de 50 km. Pas une évaluation du danger.',
      'Traversate sci di più giorni (haute route, transalp) dalle stesse fonti dello scialpinismo: ogni percorso mappato oltre i 50 km. Non è una valutazione del pericolo.',
      'Travesías de esquí de varios días (altas rutas, transalpes) de las mismas fuentes que el esquí de montaña: toda ruta de más de 50 km. No es una valoración del peligro.',
    ],
  'A forest road may be closed or private.': [
    'Eine Forststraße kann gesperrt oder privat sein.',
    'Une route forestière peut être fermée ou privée.',
    'Una strada forestale può essere chiusa o privata.',
    'Una pista forestal puede estar cerrada o ser privada.',
  ],
  'From OpenStreetMap, shown when zoomed in.': [
    'Aus OpenStreetMap, von nahem zu sehen.',
    'D’OpenStreetMap, visibles de près.',
    'Da OpenStreetMap, visibili da vicino.',
    'De OpenStreetMap, visibles de cerca.',
  ],
  'Not every trail is mapped: check the route before you go.': [
    'Nicht jeder Weg ist erfasst: Prüfe die Route, bevor du gehst.',
    'Tous ne sont pas cartographiés : vérifie l’itinéraire avant de partir.',
    'Non tutti sono mappati: verifica il percorso prima di partire.',
    'No todos están cartografiados: comprueba la ruta antes de salir.',
  ],
  'Signed hiking paths (with a difficulty grade) from OpenStreetMap, shown when zoomed in.': [
    'Markierte Wanderwege (mit Schwierigkeit) aus OpenStreetMap, von nahem zu sehen.',
    'Sentiers balisés (avec leur difficulté) d’OpenStreetMap, visibles de près.',
    'Sentieri segnalati (con la difficoltà) da OpenStreetMap, visibili da vicino.',
    'Senderos señalizados (con su dificultad) de OpenStreetMap, visibles de cerca.',
  ],

  'Hiking path': ['Wanderweg', 'Sentier', 'Sentiero', 'Sendero'],
  Track: ['Fahrweg', 'Chemin carrossable', 'Strada sterrata', 'Camino de tierra'],
  'Road or path': [
    'Straße oder Weg',
    'Route ou chemin',
    'Strada o sentiero',
    'Carretera o sendero',
  ],
  'access restricted': [
    'Zugang beschränkt',
    'accès restreint',
    'accesso limitato',
    'acceso restringido',
  ],
  'no motor vehicles': [
    'keine Kraftfahrzeuge',
    'interdit aux véhicules à moteur',
    'vietato ai veicoli a motore',
    'sin vehículos a motor',
  ],
  'motor vehicles': [
    'Kraftfahrzeuge',
    'véhicules à moteur',
    'veicoli a motore',
    'vehículos a motor',
  ],
  'not allowed (or forestry / residents only)': [
    'verboten (oder nur Forst / Anrainer)',
    'interdits (ou forestiers / riverains seulement)',
    'vietati (o solo forestali / residenti)',
    'prohibidos (o solo forestales / residentes)',
  ],
  'Access restricted.': [
    'Zugang beschränkt.',
    'Accès restreint.',
    'Accesso limitato.',
    'Acceso restringido.',
  ],
  'OpenStreetMap marks this way as private or closed to the public on foot. Respect signs on the ground.':
    [
      'In OpenStreetMap ist dieser Weg als privat oder für Fußgänger gesperrt eingetragen. Beachte die Schilder vor Ort.',
      'OpenStreetMap indique que cette voie est privée ou fermée au public à pied. Respecte les panneaux sur place.',
      'OpenStreetMap indica questa via come privata o chiusa al pubblico a piedi. Rispetta i cartelli sul posto.',
      'OpenStreetMap marca este camino como privado o cerrado al público a pie. Respeta las señales sobre el terreno.',
    ],
  'Mapped by OpenStreetMap volunteers: a forest road may be closed, gated or unploughed in winter. Heights are read from the terrain model under the line.':
    [
      'Kartiert von Freiwilligen bei OpenStreetMap: Eine Forststraße kann gesperrt, abgeschrankt oder im Winter nicht geräumt sein. Die Höhen stammen aus dem Geländemodell unter der Linie.',
      'Cartographié par les bénévoles d’OpenStreetMap : une route forestière peut être fermée, barrée ou non déneigée en hiver. Les altitudes sont lues dans le modèle de terrain sous le tracé.',
      'Mappato dai volontari di OpenStreetMap: una strada forestale può essere chiusa, sbarrata o non sgombrata in inverno. Le quote sono lette dal modello del terreno sotto la linea.',
      'Cartografiado por voluntarios de OpenStreetMap: una pista forestal puede estar cerrada, con barrera o sin limpiar en invierno. Las alturas se leen del modelo del terreno bajo la línea.',
    ],
};
