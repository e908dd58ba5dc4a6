// What the trust sheet says of the models and layers on the map.
import type { Rows } from './row.ts';

/**
 * Explains the map's models, imagery and risk colours in four translations per English key:
 * German, French, Italian, Spanish. Whole paragraphs serve as keys, so correcting even a comma in
 * the English detaches its translations unless the caller's text changes too. Figures are typed
 * into all five texts and must change together; only {host} and {wall} are filled in. {wall}
 * occurs twice in the risk paragraph, so both places need the value. The block size follows from
 * the grid: 4 arc seconds are about 123 m north-south, and at 47° latitude 123 × 0.68 gives 84 m
 * east-west.
 */
export const trust: Rows = {
  'Imagery © Microsoft': [
    'Bilder © Microsoft',
    'Images © Microsoft',
    'Immagini © Microsoft',
    'Imágenes © Microsoft',
  ],
  'Imagery © swisstopo': [
    'Bilder © swisstopo',
    'Images © swisstopo',
    'Immagini © swisstopo',
    'Imágenes © swisstopo',
  ],
  'Winter imagery © RealityMaps': [
    'Winterbilder © RealityMaps',
    'Images d’hiver © RealityMaps',
    'Immagini invernali © RealityMaps',
    'Imágenes de invierno © RealityMaps',
  ],
  'Unofficial data from {host}': [
    'Inoffizielle Daten von {host}',
    'Données non officielles d’{host}',
    'Dati non ufficiali da {host}',
    'Datos no oficiales de {host}',
  ],
  "Model: FIXTURE — the archival 2025-26 render re-dated, not this season's model.": [
    'Modell: BEISPIELDATEN — die Archivdaten von 2025/26 mit neuem Datum, nicht das Modell dieser Saison.',
    'Modèle : EXEMPLE — les données d’archives 2025-26 redatées, pas le modèle de cette saison.',
    'Modello: ESEMPIO — i dati d’archivio 2025-26 con nuova data, non il modello di questa stagione.',
    'Modelo: EJEMPLO — los datos de archivo de 2025-26 con otra fecha, no el modelo de esta temporada.',
  ],
  'Model, 30 m (Alps and Pyrenees):': [
    'Modell, 30 m (Alpen und Pyrenäen):',
    'Modèle, 30 m (Alpes et Pyrénées) :',
    'Modello, 30 m (Alpi e Pirenei):',
    'Modelo, 30 m (Alpes y Pirineos):',
  ],
  '– (no 30 m render for this day)': [
    '– (für diesen Tag nicht in 30 m)',
    '– (pas de données à 30 m pour ce jour)',
    '– (nessun dato a 30 m per questo giorno)',
    '– (sin datos a 30 m para este día)',
  ],
  '120 m zoomed-out view:': [
    '120 m, aus der Ferne:',
    '120 m, vue d’ensemble :',
    '120 m, vista da lontano:',
    '120 m, vista de lejos:',
  ],
  '– (none for this day)': [
    '– (keines für diesen Tag)',
    '– (aucun pour ce jour)',
    '– (nessuno per questo giorno)',
    '– (ninguno para este día)',
  ],

  'Alps and Pyrenees, 30 m': [
    'Alpen und Pyrenäen, 30 m',
    'Alpes et Pyrénées, 30 m',
    'Alpi e Pirenei, 30 m',
    'Alpes y Pirineos, 30 m',
  ],
  'The forecast at 30 m is the production student model of 14 M parameters on the GLO-30 arc-second grid, in every forecast cell. The terrain is DGM Tirol 5 m with the Land Tirol orthophotos where those were prepared, GLO-30 elsewhere.':
    [
      'Die Prognose in 30 m kommt in jeder Zelle von unserem Schülermodell mit 14 Mio. Parametern, auf dem GLO-30-Raster von einer Bogensekunde. Das Gelände ist das DGM Tirol 5 m mit den Orthofotos des Landes Tirol, wo diese aufbereitet wurden, sonst GLO-30.',
      'La prévision à 30 m vient partout de notre modèle élève de 14 M de paramètres, sur la grille GLO-30 d’une seconde d’arc. Le relief est le DGM Tirol 5 m avec les orthophotos du Land du Tyrol là où elles ont été préparées, GLO-30 ailleurs.',
      'La previsione a 30 m viene ovunque dal nostro modello allievo con 14 M di parametri, sulla griglia GLO-30 di un secondo d’arco. Il terreno è il DGM Tirol 5 m con le ortofoto del Land Tirolo dove sono state preparate, altrove GLO-30.',
      'El pronóstico a 30 m sale en todas partes de nuestro modelo alumno de 14 M de parámetros, en la malla GLO-30 de un segundo de arco. El terreno es el DGM Tirol 5 m con las ortofotos del Land Tirol donde se han preparado, y GLO-30 en el resto.',
    ],
  '120 m, zoomed out': [
    '120 m, aus der Ferne',
    '120 m, vue de loin',
    '120 m, vista da lontano',
    '120 m, vista de lejos',
  ],
  'The 120 m field is only the zoomed-out picture: the same 30 m forecast averaged over blocks of 4 by 4 arc seconds (123 m north-south by 84 m east-west), no separate model. Archived days before 2 December 2026 used a distilled 120 m pilot model outside West Tirol.':
    [
      'Das ist nur das Bild aus der Ferne: dieselbe 30-m-Prognose, gemittelt über Blöcke von 4 mal 4 Bogensekunden (123 m von Nord nach Süd, 84 m von Ost nach West), kein eigenes Modell. Archivtage vor dem 2. Dezember 2026 verwenden außerhalb von Westtirol ein vereinfachtes 120-m-Pilotmodell.',
      'Ce n’est que l’image vue de loin : la même prévision à 30 m, moyennée sur des blocs de 4 secondes d’arc sur 4 (123 m du nord au sud, 84 m d’est en ouest), pas un autre modèle. Les jours d’archives avant le 2 décembre 2026 utilisent, hors du Tyrol occidental, un modèle pilote simplifié à 120 m.',
      'È solo l’immagine vista da lontano: la stessa previsione a 30 m, mediata su blocchi di 4 per 4 secondi d’arco (123 m da nord a sud, 84 m da est a ovest), non un altro modello. I giorni d’archivio prima del 2 dicembre 2026 usano, fuori dal Tirolo occidentale, un modello pilota semplificato a 120 m.',
      'Es solo la imagen vista de lejos: el mismo pronóstico a 30 m, promediado en bloques de 4 por 4 segundos de arco (123 m de norte a sur, 84 m de este a oeste), no otro modelo. Los días de archivo anteriores al 2 de diciembre de 2026 usan, fuera del Tirol occidental, un modelo piloto simplificado a 120 m.',
    ],
  'Day semantics': [
    'Was ein Tag bedeutet',
    'Ce que signifie un jour',
    'Che cosa significa un giorno',
    'Qué significa un día',
  ],
  "A day's depth is the snowpack at the end of that day. Zuvere = that depth minus the depth the chosen number of days earlier (1 to 5, the days ladder).":
    [
      'Die Schneehöhe eines Tages ist die Schneedecke am Ende dieses Tages. Zuwachs = diese Höhe minus die Höhe so viele Tage davor, wie gewählt sind (1 bis 5).',
      'La hauteur d’un jour est le manteau neigeux à la fin de ce jour. Évolution = cette hauteur moins celle du nombre de jours choisi auparavant (1 à 5).',
      'L’altezza di un giorno è il manto nevoso alla fine di quel giorno. Variazione = quell’altezza meno quella di tanti giorni prima quanti ne hai scelti (da 1 a 5).',
      'El espesor de un día es el manto de nieve al final de ese día. Variación = ese espesor menos el de tantos días antes como hayas elegido (de 1 a 5).',
    ],
  'Diamonds, coloured by the converted error on the day (red = model too shallow, blue = too deep, grey = not graded yet); tap one for its season.':
    [
      'Rauten, gefärbt nach dem umgerechneten Fehler des Tages (rot = Modell zu niedrig, blau = zu hoch, grau = noch nicht bewertet); tippe auf eine, um ihre Saison zu sehen.',
      'Des losanges, colorés selon l’erreur convertie du jour (rouge = modèle trop bas, bleu = trop haut, gris = pas encore évalué) ; touche-en un pour voir sa saison.',
      'Rombi, colorati secondo l’errore convertito del giorno (rosso = modello troppo basso, blu = troppo alto, grigio = non ancora valutato); toccane uno per vedere la sua stagione.',
      'Rombos, coloreados según el error convertido del día (rojo = modelo demasiado bajo, azul = demasiado alto, gris = aún sin evaluar); toca uno para ver su temporada.',
    ],

  'Avalanche risk (experimental)': [
    'Lawinenrisiko (experimentell)',
    'Risque d’avalanche (expérimental)',
    'Rischio valanghe (sperimentale)',
    'Riesgo de aludes (experimental)',
  ],
  "The published statistical model VUROR (2024), built on Swiss accidents with dry slab avalanches triggered by skiers, on the day's bulletin. Hatched regions have no bulletin and use the Velmora estimate from the forecast's 3-day new snow. It is drawn on 30 m terrain and finer (zoom in); on 30 m terrain steepness and risk are understated. Ridge crests and rounded humps take their own slope. The class comes from one 3 by 3 step of the model's grid of about 13 m (about 25 m across at every zoom level); the 0.8 m Stubai tiles are averaged onto that grid, never measured at their own 1.6 m. Ground steeper than {wall}° is left out of the colours because it does not hold a slab; a steeper line between 55° and 60° is drawn, the edge just below a crest and the ground under a wall are not. Inside the 25 m square the fine tiles keep their own heights, so a rock rib or crag steeper than {wall}° over its own couple of metres is left out too and reads as rock, while the snow face around it keeps its square's class; the readout quotes that finer slope beside the 40 m one. Thin dark-red stripes slanting like a backslash over orange and red ground mark where no operator claims mobile coverage (the operators' own outdoor forecasts of Austria, Germany, Switzerland, France and Italy). Slovenia, Liechtenstein, Spain and Andorra publish no such forecast and are not striped, because Velmora's line-of-sight model there is too rough (the tour drawer shows it, worded as a model); nothing is striped where no source speaks. It does not replace the avalanche bulletin or your own judgement on the slope.":
    [
      'Das veröffentlichte statistische Modell VUROR (2024), gebaut aus Schweizer Unfällen mit trockenen Schneebrettern, die Skifahrer ausgelöst haben, angewandt auf das Bulletin des Tages. Schraffierte Regionen haben kein Bulletin; dort gilt die Velmora-Schätzung aus dem prognostizierten Neuschnee von 3 Tagen. Gezeichnet wird es auf Gelände mit 30 m und feiner (zoom hinein); bei 30 m werden Steilheit und Risiko unterschätzt. Grate und runde Kuppen haben ihre eigene Neigung. Die Klasse stammt aus einem Schritt von 3 mal 3 Punkten des Modellrasters von etwa 13 m (in jeder Zoomstufe rund 25 m breit); die 0,8-m-Kacheln im Stubai werden auf dieses Raster gemittelt, nie in ihren eigenen 1,6 m gemessen. Gelände über {wall}° bleibt ohne Farbe, weil sich dort kein Schneebrett hält; eine steilere Linie zwischen 55° und 60° wird gezeichnet, die Kante knapp unter einem Grat und der Boden unter einer Wand nicht. Innerhalb des 25-m-Quadrats behalten die feinen Kacheln ihre eigenen Höhen: Eine Felsrippe über {wall}° von wenigen Metern bleibt ebenfalls frei und liest sich als Fels, während die Schneeflanke ringsum die Klasse ihres Quadrats behält; die Anzeige nennt diese feinere Neigung neben jener über 40 m. Dünne dunkelrote Streifen, geneigt wie ein umgekehrter Schrägstrich, zeigen auf orangem und rotem Gelände, wo kein Betreiber Handyempfang angibt (nach den Prognosen der Betreiber in Österreich, Deutschland, der Schweiz, Frankreich und Italien). Slowenien, Liechtenstein, Spanien und Andorra veröffentlichen keine solche Prognose und haben keine Streifen, weil Velmoras Sichtlinienmodell dort zu grob ist (die Tourenansicht zeigt es, als Modell bezeichnet); ohne Quelle gibt es keine Streifen. Es ersetzt weder das Lawinenbulletin noch dein eigenes Urteil am Hang.',
      'Le modèle statistique publié VUROR (2024), construit sur des accidents suisses de plaques sèches déclenchées par des skieurs, appliqué au bulletin du jour. Les régions hachurées n’ont pas de bulletin et utilisent l’estimation Velmora, tirée de la neige fraîche prévue sur 3 jours. Il est dessiné sur un relief de 30 m ou plus fin (zoome) ; à 30 m, la raideur et le risque sont sous-estimés. Les crêtes et les bosses arrondies gardent leur propre pente. La classe vient d’un pas de 3 points sur 3 de la grille du modèle, d’environ 13 m (environ 25 m de large à tous les zooms) ; les tuiles de 0,8 m du Stubai sont moyennées sur cette grille, jamais mesurées à leurs propres 1,6 m. Le terrain de plus de {wall}° reste sans couleur, car une plaque n’y tient pas ; une ligne plus raide entre 55° et 60° est dessinée, le bord juste sous une crête et le sol au pied d’une paroi ne le sont pas. Dans le carré de 25 m, les tuiles fines gardent leurs propres altitudes : une nervure rocheuse de plus de {wall}° sur quelques mètres est aussi laissée de côté et se lit comme du rocher, tandis que la pente de neige autour garde la classe de son carré ; l’affichage donne cette pente plus fine à côté de celle sur 40 m. De fines rayures rouge sombre, inclinées comme une barre oblique inversée, marquent sur le terrain orange et rouge les endroits où aucun opérateur n’annonce de réseau mobile (prévisions des opérateurs d’Autriche, d’Allemagne, de Suisse, de France et d’Italie). La Slovénie, le Liechtenstein, l’Espagne et l’Andorre n’en publient pas et n’ont pas de rayures, car le modèle de visibilité de Velmora y est trop grossier (le volet des randos le montre, présenté comme un modèle) ; sans source, pas de rayures. Il ne remplace ni le bulletin d’avalanche ni ton propre jugement sur la pente.',
      'Il modello statistico pubblicato VUROR (2024), costruito su incidenti svizzeri con lastroni asciutti provocati da sciatori, applicato al bollettino del giorno. Le regioni tratteggiate non hanno bollettino e usano la stima Velmora, ricavata dalla neve fresca prevista in 3 giorni. È disegnato su terreno a 30 m o più fine (ingrandisci); a 30 m la ripidità e il rischio sono sottostimati. Creste e dossi arrotondati hanno la propria pendenza. La classe viene da un passo di 3 per 3 punti della griglia del modello, di circa 13 m (circa 25 m di larghezza a ogni zoom); i riquadri da 0,8 m dello Stubai sono mediati su quella griglia, mai misurati ai loro 1,6 m. Il terreno oltre i {wall}° resta senza colore perché non regge un lastrone; una linea più ripida tra 55° e 60° è disegnata, il bordo appena sotto una cresta e il terreno sotto una parete no. Dentro il quadrato di 25 m i riquadri fini mantengono le proprie quote: una costola di roccia oltre i {wall}° lunga pochi metri è esclusa anch’essa e si legge come roccia, mentre il pendio innevato intorno mantiene la classe del suo quadrato; la lettura indica questa pendenza più fine accanto a quella su 40 m. Sottili strisce rosso scuro, inclinate come una barra rovesciata, segnano sul terreno arancione e rosso dove nessun operatore dichiara copertura mobile (previsioni degli operatori di Austria, Germania, Svizzera, Francia e Italia). Slovenia, Liechtenstein, Spagna e Andorra non ne pubblicano e non hanno strisce, perché lì il modello di visibilità di Velmora è troppo approssimativo (il pannello delle gite lo mostra, indicato come modello); senza fonte non ci sono strisce. Non sostituisce il bollettino valanghe né il tuo giudizio sul pendio.',
      'El modelo estadístico publicado VUROR (2024), construido con accidentes suizos de placas secas desencadenadas por esquiadores, aplicado al boletín del día. Las regiones rayadas no tienen boletín y usan la estimación de Velmora, sacada de la nieve nueva prevista en 3 días. Se dibuja sobre terreno de 30 m o más fino (acércate); a 30 m la inclinación y el riesgo quedan subestimados. Las crestas y las lomas redondeadas tienen su propia pendiente. La clase sale de un paso de 3 por 3 puntos de la malla del modelo, de unos 13 m (unos 25 m de ancho en cualquier zoom); las teselas de 0,8 m del Stubai se promedian en esa malla, nunca se miden a sus propios 1,6 m. El terreno de más de {wall}° queda sin color porque no sostiene una placa; una línea más inclinada entre 55° y 60° se dibuja, el borde justo bajo una cresta y el suelo al pie de una pared no. Dentro del cuadrado de 25 m las teselas finas conservan sus propias alturas: un resalte de roca de más de {wall}° en unos pocos metros también queda fuera y se lee como roca, mientras la ladera de nieve de alrededor conserva la clase de su cuadrado; la lectura da esa pendiente más fina junto a la de 40 m. Unas rayas finas de color rojo oscuro, inclinadas como una barra invertida, marcan en el terreno naranja y rojo dónde ningún operador declara cobertura móvil (pronósticos de los operadores de Austria, Alemania, Suiza, Francia e Italia). Eslovenia, Liechtenstein, España y Andorra no los publican y no llevan rayas, porque allí el modelo de visibilidad de Velmora es demasiado tosco (el panel de rutas lo muestra, descrito como modelo); sin fuente no hay rayas. No sustituye al boletín de aludes ni a tu propio criterio en la ladera.',
    ],
};
