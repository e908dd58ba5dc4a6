// What is said of a line on the map: in its card, in the bubble beside the pointer, and under its switch.
import type { Rows } from './row.ts';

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
  'height range': ['Höhenunterschied', 'dénivelé', 'dislivello', 'desnivel'],
  length: ['Länge', 'longueur', 'lunghezza', 'longitud'],
  'height gain': ['Aufstieg', 'dénivelé positif', 'dislivello in salita', 'desnivel de subida'],
  aspect: ['Exposition', 'exposition', 'esposizione', 'orientación'],
  'ski area': ['Skigebiet', 'domaine skiable', 'comprensorio', 'estación de esquí'],
  easy: ['leicht', 'facile', 'facile', 'fácil'],
  moderate: ['mäßig schwierig', 'peu difficile', 'moderata', 'moderada'],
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
  'Mapped routes, not a hazard rating.': [
    'Kartierte Routen, keine Gefahrenbeurteilung.',
    'Itinéraires cartographiés, pas une évaluation du danger.',
    'Percorsi mappati, non una valutazione del pericolo.',
    'Rutas cartografiadas, no una valoración del peligro.',
  ],
  'They say nothing about avalanche danger: read the bulletin and judge the slope on the day. Terrain model: about 30 m, which smooths short steep pitches.':
    [
      'Sie sagen nichts über die Lawinengefahr: Lies den Lagebericht und beurteile den Hang am Tag selbst. Geländemodell: etwa 30 m, das kurze Steilstufen glättet.',
      'Ils ne disent rien du danger d’avalanche : lis le bulletin et juge la pente le jour même. Modèle de terrain : environ 30 m, ce qui lisse les courts passages raides.',
      'Non dicono nulla del pericolo di valanghe: leggi il bollettino e valuta il pendio il giorno stesso. Modello del terreno: circa 30 m, che smussa i brevi tratti ripidi.',
      'No dicen nada del peligro de aludes: lee el boletín y juzga la ladera ese mismo día. Modelo del terreno: unos 30 m, que suaviza los tramos cortos y empinados.',
    ],
  'The terrain along this route is not loaded yet; zoom in and open it again.': [
    'Das Gelände entlang dieser Route ist noch nicht geladen; zoome hinein und öffne sie noch einmal.',
    'Le terrain le long de cet itinéraire n’est pas encore chargé ; zoome et ouvre-le à nouveau.',
    'Il terreno lungo questo percorso non è ancora caricato; ingrandisci e aprilo di nuovo.',
    'El terreno a lo largo de esta ruta aún no está cargado; acércate y ábrela de nuevo.',
  ],
  'The terrain on the mapped route is steeper than 30° along about {p} % of it (steepest {s}).': [
    'Das Gelände auf der kartierten Route ist auf etwa {p} % ihrer Länge steiler als 30° (steilste Stelle {s}).',
    'Le terrain sur l’itinéraire cartographié dépasse 30° sur environ {p} % de sa longueur (maximum {s}).',
    'Il terreno sul percorso mappato supera i 30° per circa l’{p} % della lunghezza (massimo {s}).',
    'El terreno de la ruta cartografiada supera los 30° en un {p} % de su longitud (máximo {s}).',
  ],
  'No slope over 30° on the mapped route itself (steepest {s}); the nearest is about {d} m away.': [
    'Kein Hang über 30° auf der kartierten Route selbst (steilste Stelle {s}); der nächste liegt etwa {d} m daneben.',
    'Aucune pente de plus de 30° sur l’itinéraire lui-même (maximum {s}) ; la plus proche est à environ {d} m.',
    'Nessun pendio oltre i 30° sul percorso stesso (massimo {s}); il più vicino è a circa {d} m.',
    'Ninguna ladera de más de 30° en la propia ruta (máximo {s}); la más cercana está a unos {d} m.',
  ],
  'No slope over 30° on the mapped route or within 120 m of it (steepest on it {s}).': [
    'Kein Hang über 30° auf der kartierten Route oder im Umkreis von 120 m (steilste Stelle auf ihr {s}).',
    'Aucune pente de plus de 30° sur l’itinéraire ni à moins de 120 m (maximum sur le tracé {s}).',
    'Nessun pendio oltre i 30° sul percorso né entro 120 m (massimo sul percorso {s}).',
    'Ninguna ladera de más de 30° en la ruta ni a menos de 120 m (máximo en ella {s}).',
  ],

  'not in the network yet': [
    'noch nicht im Netz',
    'pas encore dans le réseau',
    'non ancora nella rete',
    'aún no está en la red',
  ],
  'forest road': ['Forststraße', 'route forestière', 'strada forestale', 'pista forestal'],
  'rough track': ['holpriger Fahrweg', 'mauvais chemin', 'pista dissestata', 'pista en mal estado'],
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
  'Ski-area names, outlines, pistes and lifts together. From OpenSkiData and OpenStreetMap.': [
    'Namen, Umrisse, Pisten und Lifte der Skigebiete zusammen. Aus OpenSkiData und OpenStreetMap.',
    'Noms, contours, pistes et remontées des domaines skiables ensemble. D’OpenSkiData et OpenStreetMap.',
    'Nomi, contorni, piste e impianti dei comprensori insieme. Da OpenSkiData e OpenStreetMap.',
    'Nombres, contornos, pistas y remontes de las estaciones juntos. De OpenSkiData y OpenStreetMap.',
  ],
  'Multi-day ski traverses (Haute Routes, Transalps) from the same sources as Ski tours: every mapped route longer than 50 km. Not a hazard rating.':
    [
      'Mehrtägige Skidurchquerungen (Haute Routes, Transalp) aus denselben Quellen wie die Skitouren: jede kartierte Route über 50 km. Keine Gefahrenbeurteilung.',
      'Traversées à ski de plusieurs jours (hautes routes, transalpes), des mêmes sources que les randos à ski : tout itinéraire de plus de 50 km. Pas une évaluation du danger.',
      'Traversate sci di più giorni (haute route, transalp) dalle stesse fonti dello scialpinismo: ogni percorso mappato oltre i 50 km. Non è una valutazione del pericolo.',
      'Travesías de esquí de varios días (altas rutas, transalpes) de las mismas fuentes que el esquí de montaña: toda ruta de más de 50 km. No es una valoración del peligro.',
    ],
  'Shown when zoomed in. From OpenStreetMap: a forest road may be closed or private.': [
    'Von nahem zu sehen. Aus OpenStreetMap: Eine Forststraße kann gesperrt oder privat sein.',
    'Visibles de près. D’OpenStreetMap : une route forestière peut être fermée ou privée.',
    'Visibili da vicino. Da OpenStreetMap: una strada forestale può essere chiusa o privata.',
    'Visibles de cerca. De OpenStreetMap: una pista forestal puede estar cerrada o ser privada.',
  ],
  'Signed hiking paths (with a difficulty grade) from OpenStreetMap, shown when zoomed in. Not every trail is mapped: check the route before you go.':
    [
      'Markierte Wanderwege (mit Schwierigkeit) aus OpenStreetMap, von nahem zu sehen. Nicht jeder Weg ist erfasst: Prüfe die Route, bevor du gehst.',
      'Sentiers balisés (avec leur difficulté) d’OpenStreetMap, visibles de près. Tous ne sont pas cartographiés : vérifie l’itinéraire avant de partir.',
      'Sentieri segnalati (con la difficoltà) da OpenStreetMap, visibili da vicino. Non tutti sono mappati: verifica il percorso prima di partire.',
      'Senderos señalizados (con su dificultad) de OpenStreetMap, visibles de cerca. No todos están cartografiados: comprueba la ruta antes de salir.',
    ],

  'Hiking path': ['Wanderweg', 'Sentier', 'Sentiero', 'Sendero'],
  Track: ['Fahrweg', 'Chemin carrossable', 'Strada sterrata', 'Pista'],
  'Road or path': ['Straße oder Weg', 'Route ou chemin', 'Strada o sentiero', 'Camino o sendero'],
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
