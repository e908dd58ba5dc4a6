// How to read the weather panel.
import type { Rows } from './row.ts';

/**
 * Gives the legend of the weather charts as short headings and the explanations that follow them,
 * keyed by English text with German, French, Italian and Spanish values. Some pairs form one
 * sentence: 'Columns' runs on into 'are days: ...', so neither half can be reworded alone. Keys
 * mix apostrophes: "each model's main forecast" has the straight one, 'each model’s own raw snow
 * depth' the curly one, and swapping them misses the entry. The ensemble message exists with and
 * without {reason}, which avoids empty brackets when no reason is known. Eight in ten means 40 of
 * 50 runs lie inside the band.
 */
export const weatherReading: Rows = {
  "Solid: our neural network's forecast (the days beyond our own forecast continued from IFS's precipitation), coloured by what the snow did (blue new snow, orange settling and melt, grey steady); in each model's colour the same forecast as if that model's precipitation had been ingested instead of IFS's (an estimate, not a separate run). Dotted: each model's own raw snow depth (Open-Meteo), not our forecast.":
    [
      'Durchgezogen: die Prognose unseres neuronalen Netzes (danach mit dem IFS-Niederschlag fortgesetzt), gefärbt nach der Änderung (blau Neuschnee, orange Setzung und Schmelze, grau gleichbleibend); in den Modellfarben dieselbe Prognose mit dem Niederschlag des jeweiligen Modells (Schätzung, kein eigener Lauf). Gepunktet: die rohe Schneehöhe der Modelle (Open-Meteo), nicht unsere Prognose.',
      'Trait plein : la prévision de notre réseau neuronal (prolongée avec les précipitations d’IFS), colorée selon l’évolution (bleu neige fraîche, orange tassement et fonte, gris stable) ; aux couleurs des modèles, la même prévision avec leurs précipitations (estimation, pas un calcul à part). Pointillé : la hauteur de neige brute des modèles (Open-Meteo), pas notre prévision.',
      'Linea continua: la previsione della nostra rete neurale (proseguita con le precipitazioni di IFS), colorata secondo l’andamento (blu neve fresca, arancione assestamento e fusione, grigio stabile); nei colori dei modelli la stessa previsione con le loro precipitazioni (una stima, non una corsa a parte). Punteggiata: l’altezza neve grezza dei modelli (Open-Meteo), non la nostra previsione.',
      'Línea continua: el pronóstico de nuestra red neuronal (prolongado con la precipitación de IFS), coloreado según la evolución (azul nieve nueva, naranja asentamiento y fusión, gris estable); en los colores de los modelos, el mismo pronóstico con su precipitación (una estimación, no una pasada aparte). Punteada: el espesor bruto de los modelos (Open-Meteo), no nuestro pronóstico.',
    ],
  Columns: ['Spalten', 'Colonnes', 'Colonne', 'Columnas'],
  'are days: today ringed, the two days before shaded (as they were forecast, not measured). The strip on top: sky in the skiing hours, new snow, hours of sun, high and low, and the strongest wind of the day in km/h from where it blows (green calm, yellow breezy, orange windy, red stormy).':
    [
      'sind Tage: heute umrandet, die zwei Tage davor schattiert (Prognose, nicht Messung). Oben: Himmel tagsüber, Neuschnee, Sonnenstunden, Höchst- und Tiefstwert und der stärkste Wind in km/h mit Herkunft (grün ruhig, gelb leicht windig, orange windig, rot stürmisch).',
      '= jours : aujourd’hui encadré, les deux jours précédents ombrés (prévus, non mesurés). En haut : ciel en journée, neige fraîche, heures de soleil, maximum et minimum, vent le plus fort en km/h et son origine (vert calme, jaune brise, orange venteux, rouge tempétueux).',
      '= giorni: oggi cerchiato, i due giorni prima ombreggiati (previsti, non misurati). In alto: cielo di giorno, neve fresca, ore di sole, massima e minima, vento più forte in km/h e provenienza (verde calmo, giallo ventilato, arancione ventoso, rosso burrascoso).',
      '= días: hoy con borde, los dos anteriores sombreados (previstos, no medidos). Arriba: cielo durante el día, nieve nueva, horas de sol, máxima y mínima, viento más fuerte en km/h y su origen (verde calma, amarillo brisa, naranja ventoso, rojo tempestuoso).',
    ],
  'Bars and lines:': [
    'Balken und Linien:',
    'Barres et lignes :',
    'Barre e linee:',
    'Barras y líneas:',
  ],
  "each model's main forecast, one colour per model (the key at the bottom; tap a name to hide it). The snow number in the strip: the middle of the models.":
    [
      'der Hauptlauf jedes Modells, eine Farbe je Modell (Legende unten; Namen antippen zum Ausblenden). Die Schneezahl oben ist die Mitte der Modelle.',
      'la prévision principale de chaque modèle, une couleur par modèle (légende en bas ; toucher un nom pour le masquer). Le chiffre de neige en haut est la médiane des modèles.',
      'la previsione principale di ogni modello, un colore per modello (legenda in basso; tocca un nome per nasconderlo). Il numero della neve in alto è la mediana dei modelli.',
      'el pronóstico principal de cada modelo, un color por modelo (leyenda abajo; toca un nombre para ocultarlo). La cifra de nieve de arriba es la mediana de los modelos.',
    ],
  'Whiskers and pale bands:': [
    'Striche und blasse Bänder:',
    'Moustaches et bandes pâles :',
    'Baffi e fasce chiare:',
    'Bigotes y bandas claras:',
  ],
  'the likely range. Each model is also run 30 to 50 times with small changes (its ensemble); 8 in 10 of those runs land inside, so a long whisker or a wide band means an unsure forecast.':
    [
      'die wahrscheinliche Spanne. Jedes Modell rechnet 30- bis 50-mal mit kleinen Änderungen (Ensemble); 8 von 10 Läufen liegen darin. Je breiter, desto unsicherer.',
      'la fourchette probable. Chaque modèle est recalculé 30 à 50 fois avec de petits écarts (son ensemble) ; 8 calculs sur 10 y tombent. Plus c’est large, moins c’est sûr.',
      'l’intervallo probabile. Ogni modello è ricalcolato da 30 a 50 volte con piccole variazioni (il suo ensemble); 8 corse su 10 vi rientrano. Più è ampio, meno è sicuro.',
      'el intervalo probable. Cada modelo se recalcula de 30 a 50 veces con pequeños cambios (su conjunto); 8 de cada 10 caen dentro. Cuanto más ancho, menos seguro.',
    ],
  'The likely ranges (ensembles) did not load ({reason}): main runs only.': [
    'Die wahrscheinlichen Spannen (Ensembles) wurden nicht geladen ({reason}): nur Hauptläufe.',
    'Les fourchettes probables (ensembles) n’ont pas été chargées ({reason}) : calculs principaux seulement.',
    'Gli intervalli probabili (ensemble) non sono stati caricati ({reason}): solo corse principali.',
    'Los intervalos probables (conjuntos) no se cargaron ({reason}): solo pasadas principales.',
  ],
  'The likely ranges (ensembles) did not load: main runs only.': [
    'Die wahrscheinlichen Spannen (Ensembles) wurden nicht geladen: nur Hauptläufe.',
    'Les fourchettes probables (ensembles) n’ont pas été chargées : calculs principaux seulement.',
    'Gli intervalli probabili (ensemble) non sono stati caricati: solo corse principali.',
    'Los intervalos probables (conjuntos) no se cargaron: solo pasadas principales.',
  ],
  'Snow depth evolution:': [
    'Schneehöhenverlauf:',
    'Évolution de la hauteur de neige :',
    'Andamento dell’altezza neve:',
    'Evolución del espesor de nieve:',
  ],
  'the thick solid line is our own forecast (our neural network), coloured by what the snow did between two days: blue to pink new snow, yellow to red settling and melt, grey steady of the snow depth (for a ski area, the middle value over the cells its pistes cross); each coloured solid line is that forecast with the model’s precipitation in place of the IFS precipitation our network ingests: only the fresh snow changes, settling and melt stay ours.':
    [
      'Die dicke Linie ist unsere eigene Prognose (neuronales Netz), gefärbt nach der Änderung von Tag zu Tag: blau bis rosa Neuschnee, gelb bis rot Setzung und Schmelze, grau gleichbleibend (im Skigebiet: Mitte der Zellen mit Pisten). Die dünnen Linien in den Modellfarben sind dieselbe Prognose mit dem Niederschlag des jeweiligen Modells statt jenem von IFS: Nur der Neuschnee ändert sich.',
      'la ligne épaisse est notre propre prévision (réseau neuronal), colorée selon l’évolution d’un jour à l’autre : bleu à rose neige fraîche, jaune à rouge tassement et fonte, gris stable (pour un domaine skiable : médiane des mailles traversées par les pistes). Les lignes aux couleurs des modèles sont la même prévision avec leurs précipitations au lieu de celles d’IFS : seule la neige fraîche change.',
      'la linea spessa è la nostra previsione (rete neurale), colorata secondo la variazione da un giorno all’altro: da blu a rosa neve fresca, da giallo a rosso assestamento e fusione, grigio stabile (per un comprensorio: mediana delle celle attraversate dalle piste). Le linee nei colori dei modelli sono la stessa previsione con le loro precipitazioni al posto di quelle di IFS: cambia solo la neve fresca.',
      'la línea gruesa es nuestro propio pronóstico (red neuronal), coloreado según el cambio de un día a otro: de azul a rosa nieve nueva, de amarillo a rojo asentamiento y fusión, gris estable (en una estación de esquí: mediana de las celdas que cruzan las pistas). Las líneas con los colores de los modelos son el mismo pronóstico con su precipitación en lugar de la de IFS: solo cambia la nieve nueva.',
    ],
  'Dotted:': ['Gepunktet:', 'Pointillé :', 'Punteggiato:', 'Punteado:'],
  'each model’s own raw snow depth from Open-Meteo, not our forecast.': [
    'rohe Schneehöhe der Modelle von Open-Meteo, nicht unsere Prognose.',
    'hauteur de neige brute des modèles (Open-Meteo), pas notre prévision.',
    'altezza neve grezza dei modelli (Open-Meteo), non la nostra previsione.',
    'espesor bruto de los modelos (Open-Meteo), no nuestro pronóstico.',
  ],
  'Blue drop:': ['Blauer Tropfen:', 'Goutte bleue :', 'Goccia blu:', 'Gota azul:'],
  'that model also has rain there that day.': [
    'Dieses Modell sieht an dem Tag auch Regen.',
    'ce modèle prévoit aussi de la pluie ce jour-là.',
    'quel giorno il modello prevede anche pioggia.',
    'ese día el modelo prevé también lluvia.',
  ],
  'Wind arrows:': ['Windpfeile:', 'Flèches de vent :', 'Frecce del vento:', 'Flechas de viento:'],
  'where the wind blows to (every 6 or 12 hours).': [
    'wohin der Wind weht (alle 6 oder 12 Stunden).',
    'où va le vent (toutes les 6 ou 12 heures).',
    'dove va il vento (ogni 6 o 12 ore).',
    'hacia dónde sopla el viento (cada 6 o 12 horas).',
  ],
  '0 °C line:': ['Nullgradgrenze:', 'Isotherme 0 °C :', 'Zero termico:', 'Isoterma de 0 °C:'],
  'above the dotted "here" line it rains or thaws at this height.': [
    'Liegt sie über der gepunkteten Linie „hier“, regnet oder taut es auf dieser Höhe.',
    'au-dessus de la ligne pointillée « ici », il pleut ou ça fond à cette altitude.',
    'se è sopra la linea punteggiata «qui», a questa quota piove o la neve fonde.',
    'si está por encima de la línea punteada «aquí», a esta altitud llueve o hay deshielo.',
  ],
  "the model's own terrain": [
    'das Gelände des Modells',
    'l’altitude du modèle',
    'la quota del modello',
    'la altitud del modelo',
  ],
  "Hover, or touch and slide, for the values with the models' names. All values are corrected to {height}. Models: ECMWF IFS (European centre), ICON (German weather service; ICON-D2 at 2 km for the first two days), GFS (US weather service), Météo-France (AROME where it reaches, else ARPEGE).":
    [
      'Fahr mit Maus oder Finger über die Diagramme, um die Werte je Modell zu lesen. Alle Werte sind auf {height} umgerechnet. Modelle: ECMWF IFS (Europäisches Zentrum), ICON (Deutscher Wetterdienst; in den ersten zwei Tagen ICON-D2 mit 2 km), GFS (US-Wetterdienst), Météo-France (AROME, wo es reicht, sonst ARPEGE).',
      'Survole les graphiques ou glisse le doigt pour lire les valeurs par modèle. Toutes sont ramenées à {height}. Modèles : ECMWF IFS (centre européen), ICON (service météo allemand ; ICON-D2 à 2 km les deux premiers jours), GFS (service météo américain), Météo-France (AROME là où il existe, sinon ARPEGE).',
      'Passa sui grafici con il mouse o il dito per leggere i valori di ogni modello. Tutti i valori sono corretti per {height}. Modelli: ECMWF IFS (centro europeo), ICON (servizio meteo tedesco; ICON-D2 a 2 km nei primi due giorni), GFS (servizio meteo statunitense), Météo-France (AROME dove arriva, altrimenti ARPEGE).',
      'Pasa el ratón o el dedo por los gráficos para leer los valores de cada modelo. Todos están corregidos a {height}. Modelos: ECMWF IFS (centro europeo), ICON (servicio meteorológico alemán; ICON-D2 a 2 km los dos primeros días), GFS (servicio meteorológico de EE. UU.), Météo-France (AROME donde llega; si no, ARPEGE).',
    ],
};
