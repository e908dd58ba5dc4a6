// How to read the weather panel.
import type { Rows } from './row.ts';

export const weatherReading: Rows = {
  "Solid: our neural network's forecast (the days beyond our own forecast continued from IFS's precipitation), coloured by what the snow did (blue new snow, orange settling and melt, grey steady); in each model's colour the same forecast as if that model's precipitation had been ingested instead of IFS's (an estimate, not a separate run). Dotted: each model's own raw snow depth (Open-Meteo), not our forecast.":
    [
      'Durchgezogen: die Prognose unseres neuronalen Netzes (danach mit dem IFS-Niederschlag fortgesetzt), gefärbt nach der Änderung (blau Neuschnee, orange Setzung und Schmelze, grau gleichbleibend); in den Modellfarben dieselbe Prognose mit dem Niederschlag des jeweiligen Modells (Schätzung, kein eigener Lauf). Gepunktet: die rohe Schneehöhe der Modelle (Open-Meteo), nicht unsere Prognose.',
      'Trait plein : la prévision de notre réseau neuronal (prolongée avec les précipitations d’IFS), colorée selon l’évolution (bleu neige fraîche, orange tassement et fonte, gris stable) ; aux couleurs des modèles, la même prévision avec leurs précipitations (estimation, pas un calcul à part). Pointillé : la hauteur de neige brute des modèles (Open-Meteo), pas notre prévision.',
      'Linea continua: la previsione della nostra rete neurale (proseguita con le precipitazioni di IFS), colorata secondo l’andamento (blu neve fresca, arancione assestamento e fusione, grigio stabile); nei colori dei modelli la stessa previsione con le loro precipitazioni (una stima, non un calcolo a parte). Punteggiata: l’altezza neve grezza dei modelli (Open-Meteo), non la nostra previsione.',
      'Línea continua: la previsión de nuestra red neuronal (prolongada con la precipitación de IFS), coloreada según la evolución (azul nieve nueva, naranja asentamiento y fusión, gris estable); en los colores de los modelos, la misma previsión con su precipitación (una estimación, no un cálculo aparte). Punteada: el espesor bruto de los modelos (Open-Meteo), no nuestra previsión.',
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
      'la previsión principal de cada modelo, un color por modelo (leyenda abajo; toca un nombre para ocultarlo). La cifra de nieve de arriba es la mediana de los modelos.',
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
      'l’intervallo probabile. Ogni modello è ricalcolato da 30 a 50 volte con piccole variazioni (il suo ensemble); 8 calcoli su 10 vi rientrano. Più è ampio, meno è sicuro.',
      'el intervalo probable. Cada modelo se recalcula de 30 a 50 veces con pequeños cambios (su conjunto); 8 de cada 10 caen dentro. Cuanto más ancho, menos seguro.',
    ],
};
