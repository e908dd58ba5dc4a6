// Painting a tour.
import type { Rows } from './row.ts';

/**
 * Maps English interface text to its German, French, Italian and Spanish wording, always in that
 * order; the key is the only place the English stands, so rewording it changes the key too. Names
 * in braces must survive unchanged in the translations, though they may move within the sentence,
 * as {lift} does in Italian. One lost waypoint and several have separate rows because verbs and
 * pronouns change with the number: with n = 3 the German reads "3 Wegpunkte hatten … und wurden
 * entfernt", against "wurde" for one. 'that lift' is worded to fit where {lift} stands. The VUROR
 * rows pair a short label with a full sentence, so their ratings must agree.
 */
export const editor: Rows = {
  'could not route that': [
    'dorthin fand sich kein Weg',
    'aucun itinéraire trouvé jusque-là',
    'nessun percorso trovato fin lì',
    'no se encontró un camino hasta allí',
  ],
  'to the top: {name}': [
    'auf den Gipfel: {name}',
    'jusqu’au sommet : {name}',
    'fino in cima: {name}',
    'hasta la cima: {name}',
  ],
  'to the hut: {name}': [
    'zur Hütte: {name}',
    'jusqu’au refuge : {name}',
    'fino al rifugio: {name}',
    'hasta el refugio: {name}',
  ],
  'to the train stop: {name}': [
    'zum Bahnhof: {name}',
    'jusqu’à la gare : {name}',
    'fino alla stazione: {name}',
    'hasta la estación: {name}',
  ],
  'to the bus stop: {name}': [
    'zur Haltestelle: {name}',
    'jusqu’à l’arrêt de bus : {name}',
    'fino alla fermata: {name}',
    'hasta la parada: {name}',
  ],
  'train station': ['Bahnhof', 'gare', 'stazione', 'estación'],
  'bus stop': ['Bushaltestelle', 'arrêt de bus', 'fermata del bus', 'parada de autobús'],
  hut: ['Hütte', 'refuge', 'rifugio', 'refugio'],
  'a waypoint lost the paint under it and was removed': [
    'ein Wegpunkt hatte keine Farbe mehr unter sich und wurde entfernt',
    'un point de passage n’avait plus de tracé sous lui et a été supprimé',
    'un punto di passaggio non aveva più colore sotto di sé ed è stato tolto',
    'un punto de paso se quedó sin trazo debajo y se ha quitado',
  ],
  '{n} waypoints lost the paint under them and were removed': [
    '{n} Wegpunkte hatten keine Farbe mehr unter sich und wurden entfernt',
    '{n} points de passage n’avaient plus de tracé sous eux et ont été supprimés',
    '{n} punti di passaggio non avevano più colore sotto di sé e sono stati tolti',
    '{n} puntos de paso se quedaron sin trazo debajo y se han quitado',
  ],
  'that lift': ['dieser Lift', 'cette remontée', 'quell’impianto', 'ese remonte'],
  '{lift} does not go the way the route does there': [
    '{lift} fährt dort nicht in die Richtung der Route',
    '{lift} ne va pas dans le sens de l’itinéraire à cet endroit',
    'lì {lift} non va nella direzione del percorso',
    '{lift} no va allí en el sentido de la ruta',
  ],
  "{name}'s paint lies on route A: paint where it should differ": [
    'Die Farbe von {name} liegt auf Route A: male dort, wo sie abweichen soll',
    'Le tracé de {name} suit l’itinéraire A : peignez là où il doit s’en écarter',
    'Il colore di {name} è sul percorso A: dipingi dove deve scostarsene',
    'El trazo de {name} está sobre la ruta A: pinta donde deba apartarse',
  ],
  'that did not work': [
    'das hat nicht geklappt',
    'cela n’a pas fonctionné',
    'non ha funzionato',
    'eso no ha funcionado',
  ],
  'No connection: the route was found on the terrain the map has loaded (coarser where the map is). It is read again when the signal is back.':
    [
      'Keine Verbindung: Die Route liegt auf dem Gelände, das die Karte geladen hat, und ist dort gröber. Sobald wieder Empfang ist, wird sie neu gesucht.',
      'Pas de connexion : l’itinéraire suit le terrain déjà chargé par la carte, parfois plus grossier. Il sera recalculé dès que le réseau reviendra.',
      'Nessuna connessione: il percorso segue il terreno già caricato dalla mappa, a tratti più grossolano. Sarà ricalcolato appena torna il segnale.',
      'Sin conexión: la ruta sigue el terreno que el mapa ha cargado, a veces más basto. Se buscará de nuevo cuando vuelva la señal.',
    ],
  'finding the way…': [
    'suche den Weg …',
    'recherche du chemin…',
    'cerco la via…',
    'buscando el camino…',
  ],
  'High VUROR ({length})': [
    'VUROR hoch ({length})',
    'VUROR élevé ({length})',
    'VUROR alto ({length})',
    'VUROR alto ({length})',
  ],
  '{length} crosses slopes rated high by VUROR': [
    '{length} führen über Hänge, die VUROR als hoch einstuft',
    '{length} traversent des pentes classées élevées par VUROR',
    '{length} attraversano pendii che VUROR valuta alti',
    '{length} cruzan laderas que VUROR valora como altas',
  ],
  'Under high VUROR ({length})': [
    'Unter hohem VUROR ({length})',
    'Sous VUROR élevé ({length})',
    'Sotto VUROR alto ({length})',
    'Bajo VUROR alto ({length})',
  ],
  '{length} lies under slopes rated high by VUROR': [
    '{length} liegen unter Hängen, die VUROR als hoch einstuft',
    '{length} passent sous des pentes classées élevées par VUROR',
    '{length} stanno sotto pendii che VUROR valuta alti',
    '{length} quedan bajo laderas que VUROR valora como altas',
  ],
  'Under elevated VUROR ({length})': [
    'Unter erhöhtem VUROR ({length})',
    'Sous VUROR accru ({length})',
    'Sotto VUROR elevato ({length})',
    'Bajo VUROR elevado ({length})',
  ],
  '{length} lies under slopes rated elevated by VUROR': [
    '{length} liegen unter Hängen, die VUROR als erhöht einstuft',
    '{length} passent sous des pentes au VUROR accru',
    '{length} stanno sotto pendii che VUROR valuta elevati',
    '{length} quedan bajo laderas que VUROR valora como elevadas',
  ],
  'Cliff below ({metres} m)': [
    'Absturz darunter ({metres} m)',
    'Barre en contrebas ({metres} m)',
    'Salto sottostante ({metres} m)',
    'Cortado debajo ({metres} m)',
  ],
  'Slide risk over cliff drop up to {metres} m': [
    'Eine Lawine würde bis zu {metres} m über Felsen mitreißen',
    'Une coulée entraînerait par-dessus une barre de {metres} m au plus',
    'Una slavina trascinerebbe oltre un salto fino a {metres} m',
    'Un alud arrastraría por un cortado de hasta {metres} m',
  ],
  'that file holds no route': [
    'in dieser Datei ist keine Route',
    'ce fichier ne contient aucun itinéraire',
    'questo file non contiene alcun percorso',
    'ese archivo no contiene ninguna ruta',
  ],
  'could not read that file': [
    'diese Datei ließ sich nicht lesen',
    'ce fichier n’a pas pu être lu',
    'impossibile leggere questo file',
    'no se pudo leer ese archivo',
  ],
  'nothing drawn yet': [
    'noch nichts gezeichnet',
    'rien n’est encore dessiné',
    'ancora niente di disegnato',
    'aún no hay nada dibujado',
  ],
};
