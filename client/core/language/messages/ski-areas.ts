// The panel of a ski area.
import type { Rows } from './row.ts';

/**
 * Holds the texts for a ski area's details: counts, live lift status, snow depth, weather, passes,
 * nearby webcams and stations, and data credits. A text is found by its exact English key, and the
 * language then selects one of four positions. Names in braces, such as {n} or {day}, stand for
 * values that have to be put in after the row is chosen. Since Rows accepts any string as a key, a
 * changed key still compiles here while a caller using the old spelling no longer finds its row.
 */
export const skiAreas: Rows = {
  'The ski areas could not be loaded': [
    'Die Skigebiete konnten nicht geladen werden',
    'Les domaines skiables n’ont pas pu être chargés',
    'Non è stato possibile caricare i comprensori',
    'No se pudieron cargar las estaciones de esquí',
  ],
  '1 piste': ['1 Piste', '1 piste', '1 pista', '1 pista'],
  '{n} pistes': ['{n} Pisten', '{n} pistes', '{n} piste', '{n} pistas'],
  '1 lift': ['1 Lift', '1 remontée', '1 impianto', '1 remonte'],
  '{n} lifts': ['{n} Lifte', '{n} remontées', '{n} impianti', '{n} remontes'],

  'Live status': ['Aktueller Stand', 'État en direct', 'Situazione attuale', 'Estado actual'],
  'Feed out of date: not shown on the map.': [
    'Meldung veraltet: wird auf der Karte nicht gezeigt.',
    'Données périmées : elles n’apparaissent pas sur la carte.',
    'Dati non aggiornati: non compaiono sulla mappa.',
    'Datos desfasados: no se muestran en el mapa.',
  ],
  '{n} / {total} open (lifts)': [
    '{n} / {total} offen',
    '{n} / {total} ouvertes',
    'aperti: {n} / {total}',
    'abiertos: {n} / {total}',
  ],
  '{n} / {total} open (pistes)': [
    '{n} / {total} offen',
    '{n} / {total} ouvertes',
    'aperte: {n} / {total}',
    'abiertas: {n} / {total}',
  ],
  'the resort feed may cover more than this area': [
    'kann mehr als dieses Gebiet umfassen',
    'peut couvrir plus que ce domaine',
    'può riguardare più di questo comprensorio',
    'puede abarcar más que esta estación',
  ],
  'Closed lifts and runs are grey on the map while {row} is on.': [
    'Geschlossene Lifte und Pisten sind auf der Karte grau, solange „{row}“ eingeschaltet ist.',
    'Les remontées et pistes fermées sont grises sur la carte tant que « {row} » est activé.',
    'Impianti e piste chiusi sono grigi sulla mappa finché «{row}» è attivo.',
    'Los remontes y pistas cerrados salen en gris en el mapa mientras «{row}» está activado.',
  ],
  'Those of unknown state keep their colours.': [
    'Bei unbekanntem Zustand behalten sie ihre Farben.',
    'Ceux dont l’état est inconnu gardent leurs couleurs.',
    'Quelli di stato sconosciuto mantengono i colori.',
    'Los de estado desconocido conservan sus colores.',
  ],
  'Resort website': [
    'Website des Skigebiets',
    'Site de la station',
    'Sito del comprensorio',
    'Web de la estación',
  ],

  '{depth} deep': [
    '{depth} tief',
    '{depth} de hauteur',
    '{depth} di altezza',
    '{depth} de espesor',
  ],
  'No forecast field loaded here yet: zoom in with Snow on, or pick a day.': [
    'Hier ist noch keine Prognose geladen: mit eingeschaltetem Schnee näher heranzoomen oder einen Tag wählen.',
    'Aucune prévision chargée ici pour l’instant : zoome avec la neige activée, ou choisis un jour.',
    'Qui non è ancora caricata nessuna previsione: avvicinati con la neve attiva, o scegli un giorno.',
    'Aquí aún no hay ningún pronóstico cargado: acércate con la nieve activada o elige un día.',
  ],
  'Median over the ski area ({n} points), {day}. The model’s cells are 30–120 m: a quick number, not the snow on a piste.':
    [
      'Median über das Skigebiet ({n} Punkte), {day}. Die Zellen des Modells sind 30–120 m groß: eine schnelle Zahl, nicht der Schnee auf einer Piste.',
      'Médiane sur le domaine ({n} points), {day}. Les cellules du modèle font 30 à 120 m : un chiffre rapide, pas la neige sur une piste.',
      'Mediana sul comprensorio ({n} punti), {day}. Le celle del modello misurano 30–120 m: un numero rapido, non la neve su una pista.',
      'Mediana en la estación ({n} puntos), {day}. Las celdas del modelo miden 30–120 m: una cifra rápida, no la nieve de una pista.',
    ],
  'Median over the pistes ({n} cells), {day}. The model’s cells are 30–120 m: a quick number, not the snow on a piste.':
    [
      'Median über die Pisten ({n} Zellen), {day}. Die Zellen des Modells sind 30–120 m groß: eine schnelle Zahl, nicht der Schnee auf einer Piste.',
      'Médiane sur les pistes ({n} cellules), {day}. Les cellules du modèle font 30 à 120 m : un chiffre rapide, pas la neige sur une piste.',
      'Mediana sulle piste ({n} celle), {day}. Le celle del modello misurano 30–120 m: un numero rapido, non la neve su una pista.',
      'Mediana en las pistas ({n} celdas), {day}. Las celdas del modelo miden 30–120 m: una cifra rápida, no la nieve de una pista.',
    ],
  Weather: ['Wetter', 'Météo', 'Meteo', 'Tiempo'],
  Middle: ['Mitte', 'Milieu', 'Metà', 'Mitad'],
  Base: ['Tal', 'Point bas', 'Valle', 'Base'],
  'median over the pistes ({n} cells)': [
    'Median über die Pisten ({n} Zellen)',
    'médiane sur les pistes ({n} cellules)',
    'mediana sulle piste ({n} celle)',
    'mediana en las pistas ({n} celdas)',
  ],
  'median over the pistes near {z} ({n} cells)': [
    'Median über die Pisten um {z} ({n} Zellen)',
    'médiane sur les pistes vers {z} ({n} cellules)',
    'mediana sulle piste intorno a {z} ({n} celle)',
    'mediana en las pistas hacia {z} ({n} celdas)',
  ],
  'median inside the outline near {z}': [
    'Median im Umriss um {z}',
    'médiane à l’intérieur du contour vers {z}',
    'mediana dentro il contorno intorno a {z}',
    'mediana dentro del contorno hacia {z}',
  ],
  'median inside the outline': [
    'Median im Umriss',
    'médiane à l’intérieur du contour',
    'mediana dentro il contorno',
    'mediana dentro del contorno',
  ],

  Pistes: ['Pisten', 'Pistes', 'Piste', 'Pistas'],
  'No pistes mapped.': [
    'Keine Pisten erfasst.',
    'Aucune piste cartographiée.',
    'Nessuna pista mappata.',
    'No hay pistas cartografiadas.',
  ],
  Lifts: ['Lifte', 'Remontées', 'Impianti', 'Remontes'],
  'No lifts mapped.': [
    'Keine Lifte erfasst.',
    'Aucune remontée cartographiée.',
    'Nessun impianto mappato.',
    'No hay remontes cartografiados.',
  ],

  'Ski passes': ['Skipässe', 'Forfaits', 'Skipass', 'Forfaits'],
  Included: ['Enthalten', 'Inclus', 'Compreso', 'Incluido'],
  'None of the {n} passes in the app’s list covers it (Tirol, Allgäu, South Tyrol, Dolomites, Salzburg).':
    [
      'Keiner der {n} Pässe in der Liste der App gilt hier (Tirol, Allgäu, Südtirol, Dolomiten, Salzburg).',
      'Aucun des {n} forfaits de la liste de l’appli ne le couvre (Tyrol, Allgäu, Tyrol du Sud, Dolomites, Salzbourg).',
      'Nessuno dei {n} skipass nell’elenco dell’app vale qui (Tirolo, Algovia, Alto Adige, Dolomiti, Salisburghese).',
      'Ninguno de los {n} forfaits de la lista de la app la cubre (Tirol, Algovia, Tirol del Sur, Dolomitas, Salzburgo).',
    ],
  'Some ski passes could not be loaded.': [
    'Einige Skipässe konnten nicht geladen werden.',
    'Certains forfaits n’ont pas pu être chargés.',
    'Alcuni skipass non sono stati caricati.',
    'Algunos forfaits no se han podido cargar.',
  ],
  'The pass list is unavailable.': [
    'Die Liste der Skipässe ist nicht verfügbar.',
    'La liste des forfaits est indisponible.',
    'L’elenco degli skipass non è disponibile.',
    'La lista de forfaits no está disponible.',
  ],

  'Webcams nearby': [
    'Webcams in der Nähe',
    'Webcams à proximité',
    'Webcam nelle vicinanze',
    'Webcams cercanas',
  ],
  'Weather stations nearby': [
    'Wetterstationen in der Nähe',
    'Stations météo à proximité',
    'Stazioni meteo nelle vicinanze',
    'Estaciones meteorológicas cercanas',
  ],
  inside: ['im Skigebiet', 'dans le domaine', 'nel comprensorio', 'dentro de la estación'],

  'Fly to the ski area': [
    'Zum Skigebiet fliegen',
    'Voler vers le domaine',
    'Vola al comprensorio',
    'Volar a la estación',
  ],
  'Show pistes & lifts on the map': [
    'Pisten & Lifte auf der Karte zeigen',
    'Afficher pistes et remontées',
    'Mostra piste e impianti sulla mappa',
    'Mostrar pistas y remontes en el mapa',
  ],
  'Copy link': ['Link kopieren', 'Copier le lien', 'Copia link', 'Copiar enlace'],
  'Pistes, lifts and the outline: OpenSkiData and © OpenStreetMap contributors, ODbL (the outline is the resort’s OpenStreetMap ski-area polygon). Forecast: this app’s own snow fields.':
    [
      'Pisten, Lifte und Umriss: OpenSkiData und © OpenStreetMap-Mitwirkende, ODbL (der Umriss ist das Skigebiets-Polygon in OpenStreetMap). Prognose: eigene Schneefelder dieser App.',
      'Pistes, remontées et contour : OpenSkiData et © contributeurs d’OpenStreetMap, ODbL (le contour est le polygone du domaine dans OpenStreetMap). Prévision : champs de neige de cette appli.',
      'Piste, impianti e contorno: OpenSkiData e © contributori di OpenStreetMap, ODbL (il contorno è il poligono del comprensorio in OpenStreetMap). Previsione: campi di neve di questa app.',
      'Pistas, remontes y contorno: OpenSkiData y © colaboradores de OpenStreetMap, ODbL (el contorno es el polígono de la estación en OpenStreetMap). Pronóstico: campos de nieve propios de esta app.',
    ],
};
