// What bulletins, terrain and mobile coverage say of a tour.
import type { Rows } from './row.ts';

/**
 * Provides sentences and the fragments that fill them, in German, French, Italian and Spanish
 * order under English keys. With share "20 %", 'of the route' as {ofLine} and length "3 km", the
 * outside-coverage row reads "Rund 20 % der Route (3 km) liegen außerhalb …"; Spanish puts the
 * length first: "Unos 3 km (20 % de la ruta)". Placeholders like {heights}, {facing}, {note} and
 * {source} touch the preceding text, so a filler must bring its own space or comma, and an empty
 * one leaves no gap. Official bulletins and operator forecasts are worded apart from Velmora's
 * estimates, a distinction translations must keep.
 */
export const hazards: Rows = {
  Hazards: ['Gefahren', 'Dangers', 'Pericoli', 'Peligros'],
  'of the ascent': ['des Aufstiegs', 'de la montée', 'della salita', 'de la subida'],
  'of the route': ['der Route', 'de l’itinéraire', 'dell’itinerario', 'de la ruta'],
  'under 1 %': ['unter 1 %', 'moins de 1 %', 'meno dell’1 %', 'menos del 1 %'],
  '{share} {ofLine} is in level {level} ({name}) terrain{heights}': [
    '{share} {ofLine} liegen in Gelände der Stufe {level} ({name}){heights}',
    '{share} {ofLine} se trouvent en terrain de niveau {level} ({name}){heights}',
    'L’{share} {ofLine} è in terreno di grado {level} ({name}){heights}',
    'El {share} {ofLine} está en terreno de nivel {level} ({name}){heights}',
  ],
  "{rated}; {share} is in the bulletin's core zone{facing}": [
    '{rated}; {share} liegen im Kernbereich des Bulletins{facing}',
    '{rated} ; {share} se trouvent dans la zone principale du bulletin{facing}',
    '{rated}; l’{share} è nella zona principale del bollettino{facing}',
    '{rated}; el {share} está en la zona principal del boletín{facing}',
  ],
  '{rated}; it touches level {level} ({name})': [
    '{rated}; die Tour berührt Stufe {level} ({name})',
    '{rated} ; le tour touche le niveau {level} ({name})',
    '{rated}; il percorso tocca il grado {level} ({name})',
    '{rated}; la ruta toca el nivel {level} ({name})',
  ],
  '{aspects}-facing': [
    'Exposition {aspects}',
    'exposition {aspects}',
    'esposizione {aspects}',
    'orientación {aspects}',
  ],
  'around {metres} m': [
    'um {metres} m',
    'vers {metres} m',
    'intorno a {metres} m',
    'alrededor de {metres} m',
  ],
  'Bulletin of {day}{note}; the level is for the whole region, not this slope.': [
    'Bulletin vom {day}{note}; die Stufe gilt für die ganze Region, nicht für diesen Hang.',
    'Bulletin du {day}{note} ; le niveau vaut pour toute la région, pas pour cette pente.',
    'Bollettino dell’{day}{note}; il grado vale per tutta la regione, non per questo pendio.',
    'Boletín del {day}{note}; el nivel vale para toda la región, no para esta ladera.',
  ],
  '(the copy saved on this device: no connection)': [
    '(die auf diesem Gerät gespeicherte Kopie: keine Verbindung)',
    '(la copie enregistrée sur cet appareil : pas de connexion)',
    '(la copia salvata su questo dispositivo: nessuna connessione)',
    '(la copia guardada en este dispositivo: sin conexión)',
  ],
  ', an earlier issue still valid now (1 day old)': [
    ', eine frühere Ausgabe, die noch gilt (1 Tag alt)',
    ', une édition précédente encore valable (vieille d’un jour)',
    ', un’edizione precedente ancora valida (di 1 giorno fa)',
    ', una edición anterior aún vigente (de hace 1 día)',
  ],
  ', an earlier issue still valid now ({age} days old)': [
    ', eine frühere Ausgabe, die noch gilt ({age} Tage alt)',
    ', une édition précédente encore valable (vieille de {age} jours)',
    ', un’edizione precedente ancora valida (di {age} giorni fa)',
    ', una edición anterior aún vigente (de hace {age} días)',
  ],
  '(from the Velmora estimate, not an official bulletin)': [
    '(nach der Schätzung von Velmora, nicht nach einem amtlichen Bulletin)',
    '(d’après l’estimation de Velmora, pas d’après un bulletin officiel)',
    '(secondo la stima di Velmora, non secondo un bollettino ufficiale)',
    '(según la estimación de Velmora, no según un boletín oficial)',
  ],
  '{length} of the route crosses slopes the VUROR model rates high today{source}.': [
    '{length} der Route queren Hänge, die das Modell VUROR heute hoch einstuft{source}.',
    '{length} de l’itinéraire traversent des pentes à risque élevé aujourd’hui selon le modèle VUROR{source}.',
    '{length} dell’itinerario attraversano pendii oggi ad alto rischio secondo il modello VUROR{source}.',
    '{length} de la ruta cruzan laderas hoy de riesgo alto según el modelo VUROR{source}.',
  ],
  '{length} of the route lies under slopes rated high today (nearest about {metres} m above){source}.':
    [
      '{length} der Route liegen unter Hängen, die heute hoch eingestuft sind (der nächste rund {metres} m darüber){source}.',
      '{length} de l’itinéraire passent sous des pentes à risque élevé aujourd’hui (la plus proche environ {metres} m au-dessus){source}.',
      '{length} dell’itinerario passano sotto pendii oggi ad alto rischio (il più vicino circa {metres} m sopra){source}.',
      '{length} de la ruta pasan bajo laderas hoy de riesgo alto (la más cercana unos {metres} m por encima){source}.',
    ],
  '{length} of the route lies under slopes rated elevated today{source}.': [
    '{length} der Route liegen unter Hängen, die heute erhöht eingestuft sind{source}.',
    '{length} de l’itinéraire passent sous des pentes à risque accru aujourd’hui{source}.',
    '{length} dell’itinerario passano sotto pendii oggi a rischio aumentato{source}.',
    '{length} de la ruta pasan bajo laderas hoy de riesgo aumentado{source}.',
  ],
  'On {length} of the route a slide would go over a cliff (largest drop about {metres} m).': [
    'Auf {length} der Route ginge ein Rutsch über eine Felsstufe (bis zu rund {metres} m hoch).',
    'Sur {length} de l’itinéraire, une glissade passerait par-dessus une barre rocheuse (jusqu’à environ {metres} m).',
    'Su {length} dell’itinerario una scivolata finirebbe oltre un salto di roccia (fino a circa {metres} m).',
    'En {length} de la ruta un deslizamiento caería por un cortado (de hasta unos {metres} m).',
  ],
  'Part of the route could not be searched for avalanche terrain.': [
    'Ein Teil der Route konnte nicht auf Lawinengelände geprüft werden.',
    'Une partie de l’itinéraire n’a pas pu être examinée quant au terrain avalancheux.',
    'Per una parte del percorso non è stato possibile verificare il terreno valanghivo.',
    'No se pudo comprobar el terreno de aludes en una parte de la ruta.',
  ],
  'Only heights {metres} m apart were at hand here: the danger may be greater than shown.': [
    'Hier lagen nur Höhen im Abstand von {metres} m vor: Die Gefahr kann größer sein als angezeigt.',
    'Seules des altitudes espacées de {metres} m étaient disponibles ici : le danger peut être plus grand qu’indiqué.',
    'Qui erano disponibili solo quote a {metres} m l’una dall’altra: il pericolo può essere maggiore di quanto indicato.',
    'Aquí solo había alturas cada {metres} m: el peligro puede ser mayor de lo que se muestra.',
  ],
  'Cliffs under about 30 m are not visible in the 30 m terrain model used here.': [
    'Felsstufen unter rund 30 m sind im hier verwendeten 30-m-Geländemodell nicht zu sehen.',
    'Les barres de moins de 30 m environ ne se voient pas dans le modèle de terrain à 30 m utilisé ici.',
    'I salti sotto i 30 m circa non si vedono nel modello del terreno a 30 m usato qui.',
    'Los cortados de menos de unos 30 m no se ven en el modelo del terreno de 30 m que se usa aquí.',
  ],
  'About the coverage line': [
    'Zur Zeile über das Mobilnetz',
    'À propos de la ligne sur le réseau',
    'Sulla riga della copertura',
    'Sobre la línea de cobertura',
  ],
  'Reading coverage data …': [
    'Daten zum Mobilnetz werden gelesen …',
    'Lecture des données de couverture …',
    'Lettura dei dati di copertura …',
    'Leyendo los datos de cobertura …',
  ],
  'Part of the coverage data could not be read.': [
    'Ein Teil der Daten zum Mobilnetz ließ sich nicht lesen.',
    'Une partie des données de couverture n’a pas pu être lue.',
    'Una parte dei dati di copertura non è stata letta.',
    'No se pudo leer una parte de los datos de cobertura.',
  ],
  'No mobile coverage data for this part of the map.': [
    'Für diesen Teil der Karte gibt es keine Daten zum Mobilnetz.',
    'Pas de données de couverture mobile pour cette partie de la carte.',
    'Nessun dato di copertura mobile per questa parte della mappa.',
    'No hay datos de cobertura móvil para esta parte del mapa.',
  ],
  "About {share} {ofLine} ({length}) is outside every operator's coverage forecast.": [
    'Rund {share} {ofLine} ({length}) liegen außerhalb der Netzprognosen aller Anbieter.',
    'Environ {share} {ofLine} ({length}) sont hors des prévisions de couverture de tous les opérateurs.',
    'Circa {share} {ofLine} ({length}) è fuori dalle previsioni di copertura di tutti gli operatori.',
    'Unos {length} ({share} {ofLine}) quedan fuera de las previsiones de cobertura de todos los operadores.',
  ],
  'Only one operator claims coverage for {share} {ofLine} ({length}).': [
    'Nur ein Anbieter gibt für {share} {ofLine} ({length}) ein Netz an.',
    'Un seul opérateur annonce une couverture pour {share} {ofLine} ({length}).',
    'Copertura dichiarata da un solo operatore: {share} {ofLine} ({length}).',
    'Cobertura declarada por un solo operador: {share} {ofLine} ({length}).',
  ],
  'Only 2G is forecast for {share} {ofLine} (2G is being switched off).': [
    'Für {share} {ofLine} ist nur 2G vorhergesagt (2G wird abgeschaltet).',
    'Seule la 2G est prévue pour {share} {ofLine} (la 2G est en cours d’arrêt).',
    'Previsto solo il 2G: {share} {ofLine} (in via di spegnimento).',
    'Solo se prevé 2G: {share} {ofLine} (que se está apagando).',
  ],
  "A rough model predicts no network for about {share} {ofLine} ({length}). No operator publishes a forecast there; this is Velmora's line-of-sight estimate from crowd-sourced mast positions.":
    [
      'Ein grobes Modell erwartet für rund {share} {ofLine} ({length}) kein Netz. Dort veröffentlicht kein Anbieter eine Prognose; dies ist die Schätzung von Velmora nach der Sichtverbindung zu Masten, deren Standorte Freiwillige gesammelt haben.',
      'Un modèle grossier ne prévoit aucun réseau pour environ {share} {ofLine} ({length}). Aucun opérateur n’y publie de prévision ; c’est l’estimation de Velmora, par ligne de vue vers des antennes localisées par des bénévoles.',
      'Un modello approssimativo non prevede rete per circa {length} ({share} {ofLine}). Lì nessun operatore pubblica una previsione; è la stima di Velmora in base alla linea di vista verso antenne localizzate da volontari.',
      'Un modelo aproximado no prevé red para unos {length} ({share} {ofLine}). Allí ningún operador publica una previsión; es la estimación de Velmora por línea de visión hasta antenas localizadas por voluntarios.',
    ],
  'A rough model predicts only one network for {share} {ofLine} ({length}).': [
    'Ein grobes Modell erwartet für {share} {ofLine} ({length}) nur ein Netz.',
    'Un modèle grossier ne prévoit qu’un seul réseau pour {share} {ofLine} ({length}).',
    'Un modello approssimativo prevede una sola rete per {length} ({share} {ofLine}).',
    'Un modelo aproximado prevé una sola red para {length} ({share} {ofLine}).',
  ],
  'No coverage data for {share} {ofLine} (outside the countries included so far).': [
    'Für {share} {ofLine} gibt es keine Daten zum Mobilnetz (außerhalb der bisher erfassten Länder).',
    'Pas de données de couverture pour {share} {ofLine} (hors des pays couverts jusqu’ici).',
    'Nessun dato di copertura: {share} {ofLine} (fuori dai paesi inclusi finora).',
    'Sin datos de cobertura: {share} {ofLine} (fuera de los países incluidos hasta ahora).',
  ],
  'No gap {source}{where}. That does not mean you will have a signal everywhere.': [
    'Keine Lücke {source}{where}. Das heißt nicht, dass du überall Empfang hast.',
    'Aucun trou {source}{where}. Cela ne veut pas dire que tu auras du réseau partout.',
    'Nessun buco {source}{where}. Non significa che avrai segnale ovunque.',
    'Sin huecos {source}{where}. Eso no significa que vayas a tener señal en todas partes.',
  ],
  "in the operators' coverage forecast": [
    'in der Netzprognose der Anbieter',
    'dans les prévisions de couverture des opérateurs',
    'nelle previsioni di copertura degli operatori',
    'en las previsiones de cobertura de los operadores',
  ],
  "in the model's prediction (no operator forecast is published here)": [
    'in der Vorhersage des Modells (hier veröffentlicht kein Anbieter eine Prognose)',
    'dans la prévision du modèle (aucun opérateur n’en publie ici)',
    'nella previsione del modello (qui nessun operatore ne pubblica una)',
    'en la predicción del modelo (aquí ningún operador publica una previsión)',
  ],
  "in the operators' coverage forecast or the model's prediction": [
    'in der Netzprognose der Anbieter oder der Vorhersage des Modells',
    'dans les prévisions des opérateurs ou celles du modèle',
    'nelle previsioni degli operatori o del modello',
    'en las previsiones de los operadores o la predicción del modelo',
  ],
  'where it has data': [
    'in den vorhandenen Daten',
    'là où il y a des données',
    'dove ci sono dati',
    'donde hay datos',
  ],
  'Data: {dates}.': [
    'Stand der Daten: {dates}.',
    'Données : {dates}.',
    'Dati: {dates}.',
    'Datos: {dates}.',
  ],
  "From the operators' own outdoor coverage forecasts, not measured (in Slovenia, Liechtenstein, Spain and Andorra, where none is published, from Velmora's much rougher line-of-sight model). Real reception in valleys, gullies and on glaciers is often worse. 112 works on any network, but only where one reaches you, and a signal does not guarantee the call connects. Do not plan a tour around it.":
    [
      'Aus den Prognosen der Anbieter für den Empfang im Freien, nicht gemessen (in Slowenien, Liechtenstein, Spanien und Andorra, wo es keine gibt, aus Velmoras viel gröberem Modell der Sichtverbindung). In Tälern, Rinnen und auf Gletschern ist der Empfang oft schlechter. 112 geht in jedem Netz, aber nur, wo eines hinreicht, und ein Signal heißt nicht, dass der Anruf durchkommt. Plane keine Tour danach.',
      'D’après les prévisions de couverture extérieure des opérateurs, sans mesure (en Slovénie, au Liechtenstein, en Espagne et en Andorre, où il n’y en a pas, d’après le modèle de ligne de vue bien plus grossier de Velmora). La réception est souvent moins bonne dans les vallées, les couloirs et sur les glaciers. Le 112 passe sur tous les réseaux, mais seulement là où l’un d’eux arrive, et un signal ne garantit pas que l’appel aboutisse. Ne compte pas dessus pour préparer une sortie.',
      'Dalle previsioni di copertura all’aperto degli operatori, non misurata (in Slovenia, Liechtenstein, Spagna e Andorra, dove non ce ne sono, dal modello di linea di vista di Velmora, molto più approssimativo). In valli, canali e sui ghiacciai la ricezione è spesso peggiore. Il 112 funziona su ogni rete, ma solo dove una arriva, e un segnale non garantisce che la chiamata riesca. Non pianificare una gita su questo.',
      'De las previsiones de cobertura exterior de los operadores, sin medir (en Eslovenia, Liechtenstein, España y Andorra, donde no se publican, del modelo de línea de visión de Velmora, mucho más aproximado). La recepción en valles, canales y glaciares suele ser peor. El 112 funciona en cualquier red, pero solo donde llega alguna, y tener señal no garantiza que la llamada entre. No planifiques una salida contando con ello.',
    ],
  "Operators' forecasts as published by RTR (Austria), Bundesnetzagentur (Germany), BAKOM (Switzerland), ARCEP (France) and AGCOM BroadbandMap (Italy, CC BY 4.0). Slovenia, Liechtenstein, Spain and Andorra: a model, not a forecast: line of sight over the terrain to mast positions estimated by OpenCelliD (CC BY-SA 4.0), no antenna, power or forest in it.":
    [
      'Prognosen der Anbieter, veröffentlicht von RTR (Österreich), Bundesnetzagentur (Deutschland), BAKOM (Schweiz), ARCEP (Frankreich) und AGCOM BroadbandMap (Italien, CC BY 4.0). Slowenien, Liechtenstein, Spanien und Andorra: ein Modell, keine Prognose: Sichtverbindung über das Gelände zu Masten, deren Standorte OpenCelliD schätzt (CC BY-SA 4.0), ohne Antennen, Leistung und Wald.',
      'Prévisions des opérateurs publiées par RTR (Autriche), Bundesnetzagentur (Allemagne), BAKOM (Suisse), ARCEP (France) et AGCOM BroadbandMap (Italie, CC BY 4.0). Slovénie, Liechtenstein, Espagne et Andorre : un modèle, pas une prévision : ligne de vue au-dessus du terrain vers des antennes localisées par OpenCelliD (CC BY-SA 4.0), sans antenne, puissance ni forêt.',
      'Previsioni degli operatori pubblicate da RTR (Austria), Bundesnetzagentur (Germania), BAKOM (Svizzera), ARCEP (Francia) e AGCOM BroadbandMap (Italia, CC BY 4.0). Slovenia, Liechtenstein, Spagna e Andorra: un modello, non una previsione: linea di vista sul terreno verso antenne stimate da OpenCelliD (CC BY-SA 4.0), senza antenne, potenza o bosco.',
      'Previsiones de los operadores publicadas por RTR (Austria), Bundesnetzagentur (Alemania), BAKOM (Suiza), ARCEP (Francia) y AGCOM BroadbandMap (Italia, CC BY 4.0). Eslovenia, Liechtenstein, España y Andorra: un modelo, no una previsión: línea de visión sobre el terreno hasta antenas estimadas por OpenCelliD (CC BY-SA 4.0), sin antenas, potencia ni bosque.',
    ],
};
