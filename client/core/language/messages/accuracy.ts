// How right the forecast was: the chip on the map and the card behind it.
import type { Rows } from './row.ts';

/**
 * Rows run German, French, Italian, Spanish, and position alone tells them apart. Some are
 * fragments to be joined: 'on {date}' can fill {when}, and a second row without {when} serves when
 * there is no date. '{text}; {more}' is a row because French puts a space before the semicolon.
 * ±{cm} wants a plain magnitude, but 'bias {cm} cm' has no sign of its own, so the value must
 * bring it. By the error formula here, model 120, conversion 10 and observed 100 give +10, which
 * ran deep; errors of +10 and −10 average to a bias of 0 but an absolute error of 10.
 */
export const accuracy: Rows = {
  season: ['Saison', 'saison', 'stagione', 'temporada'],
  'accuracy: no file yet': [
    'Genauigkeit: noch keine Datei',
    'fiabilité : pas encore de fichier',
    'accuratezza: ancora nessun file',
    'precisión: aún sin archivo',
  ],
  'Forecast accuracy: no file yet, nothing has been graded against a station.': [
    'Genauigkeit der Prognose: noch keine Datei, noch nichts mit einer Station verglichen.',
    'Fiabilité de la prévision : pas encore de fichier, rien n’a été comparé à une station.',
    'Accuratezza della previsione: ancora nessun file, nessun confronto con una stazione.',
    'Precisión del pronóstico: aún sin archivo, nada se ha comparado con una estación.',
  ],
  'accuracy: {reason}': [
    'Genauigkeit: {reason}',
    'fiabilité : {reason}',
    'accuratezza: {reason}',
    'precisión: {reason}',
  ],
  'The accuracy of the forecast could not be loaded ({reason}).': [
    'Die Genauigkeit der Prognose konnte nicht geladen werden ({reason}).',
    'La fiabilité de la prévision n’a pas pu être chargée ({reason}).',
    'L’accuratezza della previsione non è stata caricata ({reason}).',
    'No se pudo cargar la precisión del pronóstico ({reason}).',
  ],
  'Forecast accuracy: {text}.': [
    'Genauigkeit der Prognose: {text}.',
    'Fiabilité de la prévision : {text}.',
    'Accuratezza della previsione: {text}.',
    'Precisión del pronóstico: {text}.',
  ],
  'not graded against the stations yet': [
    'noch nicht mit den Stationen verglichen',
    'pas encore comparée aux stations',
    'non ancora confrontata con le stazioni',
    'aún sin comparar con las estaciones',
  ],
  "{when} the forecast's station error was typically ±{cm} cm": [
    '{when} wich die Prognose typisch um ±{cm} cm von der Messung ab',
    '{when}, l’écart typique entre prévision et mesure était de ±{cm} cm',
    '{when} lo scarto tipico tra previsione e misura era di ±{cm} cm',
    '{when} la diferencia típica entre pronóstico y medida fue de ±{cm} cm',
  ],
  "the forecast's station error was typically ±{cm} cm": [
    'die Prognose wich typisch um ±{cm} cm von der Messung ab',
    'l’écart typique entre prévision et mesure était de ±{cm} cm',
    'lo scarto tipico tra previsione e misura era di ±{cm} cm',
    'la diferencia típica entre pronóstico y medida fue de ±{cm} cm',
  ],
  'on {date}': ['am {date}', 'le {date}', 'l’{date}', 'el {date}'],
  'over {n} stations': [
    'an {n} Stationen',
    'sur {n} stations',
    'su {n} stazioni',
    'en {n} estaciones',
  ],
  'this season typically ±{cm} cm': [
    'in dieser Saison typisch um ±{cm} cm',
    'cette saison, ±{cm} cm en général',
    'in questa stagione di solito ±{cm} cm',
    'esta temporada, normalmente ±{cm} cm',
  ],
  'over {n} station-days': [
    'an {n} Stationstagen',
    'sur {n} jours-stations',
    'su {n} giorni-stazione',
    'en {n} días-estación',
  ],
  'Opens the freshness and trust sheet.': [
    'Öffnet „Aktualität und Verlässlichkeit“.',
    'Ouvre « Fraîcheur et fiabilité ».',
    'Apre «Aggiornamento e affidabilità».',
    'Abre «Actualidad y fiabilidad».',
  ],

  'Forecast accuracy': [
    'Genauigkeit der Prognose',
    'Fiabilité de la prévision',
    'Accuratezza della previsione',
    'Precisión del pronóstico',
  ],
  'accuracy.json is not published yet: nothing has been graded against a station.': [
    'accuracy.json ist noch nicht veröffentlicht: Es wurde noch nichts mit einer Station verglichen.',
    'accuracy.json n’est pas encore publié : rien n’a été comparé à une station.',
    'accuracy.json non è ancora pubblicato: nessun confronto con una stazione.',
    'accuracy.json aún no está publicado: nada se ha comparado con una estación.',
  ],
  'Forecast vs. stations': [
    'Prognose und Stationen',
    'Prévision et stations',
    'Previsione e stazioni',
    'Pronóstico y estaciones',
  ],
  'as of {date}': ['Stand {date}', 'état au {date}', 'dati all’{date}', 'datos del {date}'],
  'This season': ['Diese Saison', 'Cette saison', 'Questa stagione', 'Esta temporada'],
  'since {date}': ['seit {date}', 'depuis le {date}', 'dall’{date}', 'desde el {date}'],
  stations: ['Stationen', 'stations', 'stazioni', 'estaciones'],
  'station-days': ['Stationstage', 'jours-stations', 'giorni-stazione', 'días-estación'],
  'early season': ['Saisonbeginn', 'début de saison', 'inizio stagione', 'inicio de temporada'],
  'mostly bare ground': [
    'meist aper',
    'surtout sans neige',
    'per lo più senza neve',
    'casi todo sin nieve',
  ],
  'expected from the {winter} holdout': [
    'erwartet laut Testwinter {winter}',
    'attendu d’après l’hiver test {winter}',
    'atteso dall’inverno di prova {winter}',
    'esperado según el invierno de prueba {winter}',
  ],
  'cm off, typically': [
    'cm typische Abweichung',
    'cm d’écart typique',
    'cm di scarto tipico',
    'cm de error típico',
  ],
  'ran deep': ['zu hoch', 'trop haut', 'troppo alto', 'demasiado alto'],
  'ran shallow': ['zu niedrig', 'trop bas', 'troppo basso', 'demasiado bajo'],
  uncorrected: ['unkorrigiert', 'non corrigé', 'non corretto', 'sin corregir'],
  '{n} masts with a conversion': [
    '{n} Stationen mit Umrechnung',
    '{n} stations avec conversion',
    '{n} stazioni con conversione',
    '{n} estaciones con conversión',
  ],
  '{n} masts': ['{n} Stationen', '{n} stations', '{n} stazioni', '{n} estaciones'],
  'every live mast, uncorrected': [
    'alle Stationen, unkorrigiert',
    'toutes les stations, non corrigé',
    'tutte le stazioni, non corretto',
    'todas las estaciones, sin corregir',
  ],
  '{title}, masts with snow': [
    '{title}, Stationen mit Schnee',
    '{title}, stations enneigées',
    '{title}, stazioni con neve',
    '{title}, estaciones con nieve',
  ],
  'mast read ≥ {cm} cm': [
    'gemessen ≥ {cm} cm',
    'mesuré ≥ {cm} cm',
    'misurato ≥ {cm} cm',
    'medido ≥ {cm} cm',
  ],
  'every snowy mast, uncorrected': [
    'alle mit Schnee, unkorrigiert',
    'toutes les enneigées, non corrigé',
    'tutte quelle con neve, non corretto',
    'todas las que tienen nieve, sin corregir',
  ],
  'not in this accuracy.json yet (graded from the next morning run on)': [
    'noch nicht in dieser accuracy.json (ab dem nächsten Morgenlauf)',
    'pas encore dans cet accuracy.json (dès le prochain calcul du matin)',
    'non ancora in questo accuracy.json (dalla prossima corsa del mattino)',
    'aún no está en este accuracy.json (desde la próxima pasada de la mañana)',
  ],
  'These numbers grade the plain forecast, into which no station goes, and not the depths marked as station-corrected.':
    [
      'Diese Zahlen bewerten die normale Prognose, in die keine Station einfließt, und nicht die mit Stationen korrigierten Schneehöhen.',
      'Ces chiffres évaluent la prévision simple, sans aucune station, et non les hauteurs corrigées par les stations.',
      'Questi numeri valutano la previsione semplice, in cui non entra nessuna stazione, e non le altezze corrette con le stazioni.',
      'Estas cifras evalúan el pronóstico simple, en el que no entra ninguna estación, y no los espesores corregidos con estaciones.',
    ],
  'No station goes into this snow model.': [
    'In dieses Schneemodell fließt keine Station ein.',
    'Aucune station n’entre dans ce modèle de neige.',
    'Nessuna stazione entra in questo modello della neve.',
    'Ninguna estación entra en este modelo de nieve.',
  ],
  "Typical snow maps interpolate between station readings, so a mast near one of them is partly graded against itself. This model's depths come from weather forecasts and terrain alone, so every mast here is an independent check. The corrected number subtracts the mast's own point conversion, learned from that mast's other winters (it also reads how long ago the mast last saw new snow); the uncorrected number uses nothing from the station.":
    [
      'Übliche Schneekarten interpolieren zwischen Messwerten; eine Station wird dort zum Teil mit sich selbst verglichen. Dieses Modell kennt nur Wetterprognosen und Gelände, darum ist jede Station eine unabhängige Prüfung. Beim korrigierten Wert ist die Punktumrechnung der Station abgezogen, gelernt aus ihren anderen Wintern (und daraus, wann es dort zuletzt geschneit hat); der unkorrigierte verwendet nichts von der Station.',
      'Les cartes de neige habituelles interpolent entre les mesures : une station y est en partie comparée à elle-même. Ce modèle ne connaît que les prévisions météo et le relief, chaque station est donc un contrôle indépendant. La valeur corrigée retire la conversion ponctuelle de la station, apprise sur ses autres hivers (et sur la date de sa dernière neige fraîche) ; la valeur non corrigée n’utilise rien de la station.',
      'Le solite mappe della neve interpolano tra le misure: una stazione vi è in parte confrontata con sé stessa. Questo modello conosce solo previsioni meteo e terreno, quindi ogni stazione è una verifica indipendente. Il valore corretto toglie la conversione puntuale della stazione, appresa dai suoi altri inverni (e da quando vi è caduta l’ultima neve fresca); quello non corretto non usa nulla della stazione.',
      'Los mapas de nieve habituales interpolan entre medidas: una estación se compara allí en parte consigo misma. Este modelo solo conoce pronósticos meteorológicos y terreno, así que cada estación es una comprobación independiente. El valor corregido resta la conversión puntual de la estación, aprendida de sus otros inviernos (y de cuándo cayó allí la última nieve nueva); el valor sin corregir no usa nada de la estación.',
    ],
  'Early-season numbers are dominated by bare ground.': [
    'Zu Saisonbeginn prägt aperer Boden die Zahlen.',
    'En début de saison, le sol nu domine les chiffres.',
    'A inizio stagione i numeri sono dominati dal terreno senza neve.',
    'Al inicio de la temporada, el suelo sin nieve domina las cifras.',
  ],
  '{n} % of the graded station-days are below 1,500 m, where almost every mast still reads zero, and a bare mast that the forecast also calls bare scores a perfect 0 cm.':
    [
      '{n} % der bewerteten Stationstage liegen unter 1500 m, wo fast jede Station noch null misst; sagt die Prognose dort auch null, zählt das als perfekte 0 cm Abweichung.',
      '{n} % des jours-stations évalués sont sous 1 500 m, où presque toutes les stations mesurent encore zéro ; si la prévision dit zéro aussi, cela compte comme un écart parfait de 0 cm.',
      'L’{n} % dei giorni-stazione valutati è sotto i 1500 m, dove quasi tutte le stazioni misurano ancora zero; se anche la previsione dice zero, conta come uno scarto perfetto di 0 cm.',
      'El {n} % de los días-estación evaluados está por debajo de 1500 m, donde casi todas las estaciones aún miden cero; si el pronóstico también dice cero, cuenta como un error perfecto de 0 cm.',
    ],
  'Most masts still read zero, and a bare mast that the forecast also calls bare scores a perfect 0 cm.':
    [
      'Die meisten Stationen messen noch null; sagt die Prognose dort auch null, zählt das als perfekte 0 cm Abweichung.',
      'La plupart des stations mesurent encore zéro ; si la prévision dit zéro aussi, cela compte comme un écart parfait de 0 cm.',
      'Quasi tutte le stazioni misurano ancora zero; se anche la previsione dice zero, conta come uno scarto perfetto di 0 cm.',
      'La mayoría de las estaciones aún miden cero; si el pronóstico también dice cero, cuenta como un error perfecto de 0 cm.',
    ],
  'The pooled average therefore says little about the forecast yet; read the bands, and the highest one first.':
    [
      'Das Gesamtmittel sagt darum noch wenig über die Prognose; lies die Höhenstufen, die oberste zuerst.',
      'La moyenne globale dit donc encore peu de la prévision ; lis les tranches d’altitude, la plus haute d’abord.',
      'La media complessiva dice quindi ancora poco sulla previsione; leggi le fasce di quota, partendo dalla più alta.',
      'Por eso la media global aún dice poco del pronóstico; lee las franjas de altitud, empezando por la más alta.',
    ],

  '{text}; {more}': ['{text}; {more}', '{text} ; {more}', '{text}; {more}', '{text}; {more}'],
  '"{term}" {meaning}': [
    '„{term}“ {meaning}',
    '« {term} » {meaning}',
    '«{term}» {meaning}',
    '«{term}» {meaning}',
  ],
  'is the mean absolute error of the forecast snow depth against the masts': [
    'ist der mittlere absolute Fehler der prognostizierten Schneehöhe an den Stationen',
    'est l’erreur absolue moyenne de la hauteur de neige prévue aux stations',
    'è l’errore assoluto medio dell’altezza neve prevista alle stazioni',
    'es el error absoluto medio del espesor previsto en las estaciones',
  ],
  'ran deep / shallow': [
    'zu hoch / zu niedrig',
    'trop haut / trop bas',
    'troppo alto / troppo basso',
    'demasiado alto / demasiado bajo',
  ],
  'its mean bias': [
    'der mittlere Fehler mit Vorzeichen',
    'l’erreur moyenne signée',
    'l’errore medio con segno',
    'el error medio con signo',
  ],
  "the same error before the mast's own point conversion is removed, over the same masts": [
    'derselbe Fehler ohne Abzug der Punktumrechnung, an denselben Stationen',
    'la même erreur sans retirer la conversion ponctuelle, aux mêmes stations',
    'lo stesso errore senza togliere la conversione puntuale, alle stesse stazioni',
    'el mismo error sin restar la conversión puntual, en las mismas estaciones',
  ],
  'every live mast': [
    'alle Stationen',
    'toutes les stations',
    'tutte le stazioni',
    'todas las estaciones',
  ],
  'the uncorrected error over all masts, including those without a conversion': [
    'der unkorrigierte Fehler auch an Stationen ohne Umrechnung',
    'l’erreur non corrigée, y compris aux stations sans conversion',
    'l’errore non corretto, comprese le stazioni senza conversione',
    'el error sin corregir, incluidas las estaciones sin conversión',
  ],
  'Error = (model − point conversion) − observed depth at the mast': [
    'Fehler = (Modell − Punktumrechnung) − gemessene Schneehöhe an der Station',
    'Erreur = (modèle − conversion ponctuelle) − hauteur mesurée à la station',
    'Errore = (modello − conversione puntuale) − altezza misurata alla stazione',
    'Error = (modelo − conversión puntual) − espesor medido en la estación',
  ],
  'Graded the morning after against the live stations in the forecast area; MAE and bias in centimetres of snow depth.':
    [
      'Bewertet am Morgen danach an den Stationen im Prognosegebiet; MAE und Bias in Zentimetern Schneehöhe.',
      'Évalué le lendemain matin aux stations de la zone de prévision ; MAE et biais en centimètres de neige.',
      'Valutato la mattina dopo alle stazioni dell’area di previsione; MAE e bias in centimetri di neve.',
      'Evaluado a la mañana siguiente en las estaciones de la zona del pronóstico; MAE y sesgo en centímetros de nieve.',
    ],
  'Model: {model}.': [
    'Modell: {model}.',
    'Modèle : {model}.',
    'Modello: {model}.',
    'Modelo: {model}.',
  ],
  'The season value is what the {winter} holdout predicts for this model until enough of this season is graded.':
    [
      'Der Saisonwert stammt aus dem Testwinter {winter}, bis genug von dieser Saison bewertet ist.',
      'La valeur de la saison vient de l’hiver test {winter}, tant que trop peu de jours sont évalués.',
      'Il valore della stagione viene dall’inverno di prova {winter}, finché i giorni valutati sono pochi.',
      'El valor de la temporada sale del invierno de prueba {winter} hasta que haya suficientes días evaluados.',
    ],
  'Expected from held-out winters': [
    'Erwartet laut Testwintern',
    'Attendu d’après les hivers test',
    'Atteso dagli inverni di prova',
    'Esperado según los inviernos de prueba',
  ],
  'uncorrected, bias {cm} cm, over a whole winter.': [
    'unkorrigiert, Bias {cm} cm, über einen ganzen Winter.',
    'non corrigé, biais {cm} cm, sur un hiver entier.',
    'non corretto, bias {cm} cm, su un inverno intero.',
    'sin corregir, sesgo {cm} cm, en un invierno entero.',
  ],
};
