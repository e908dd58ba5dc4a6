// The card of one mast: its error on a day, what the words mean, and the season's numbers.
import type { Rows } from './row.ts';

/**
 * Holds the texts that explain how a snow forecast compares with what one station measured, for a
 * single day and over a season. The rows define the error, its sign and colours, the correction
 * for the station's own spot, and the two averages, bias and MAE. They also cover the cases with
 * no grade or no correction, and say how many daily files the numbers rest on. As the wording
 * states rules of the calculation, a change to the calculation has to reach the English key and
 * all four translations.
 */
export const stationCard: Rows = {
  'The map shows the station-corrected forecast here. This card grades the plain one.': [
    'Die Karte zeigt hier die mit Stationen korrigierte Prognose. Diese Seite bewertet die normale.',
    'La carte montre ici la prévision corrigée par les stations. Cette fiche évalue la prévision simple.',
    'Qui la mappa mostra la previsione corretta con le stazioni. Questa scheda valuta quella semplice.',
    'Aquí el mapa muestra el pronóstico corregido con estaciones. Esta ficha evalúa el simple.',
  ],
  'the part of the gap between the mast and the 30 m cell around it that belongs to the mast (a drift, a scoured knoll, a hut), learned from this mast’s other winters.':
    [
      'der Teil des Unterschieds zwischen Station und umgebender 30-m-Zelle, der an der Station liegt (Triebschnee, abgeblasene Kuppe, Hütte), gelernt aus ihren anderen Wintern.',
      'la part de l’écart entre la station et la maille de 30 m autour d’elle qui tient à la station (congère, bosse soufflée, refuge), apprise sur ses autres hivers.',
      'la parte della differenza tra la stazione e la cella di 30 m attorno che dipende dalla stazione (accumulo, dosso eroso dal vento, rifugio), appresa dai suoi altri inverni.',
      'la parte de la diferencia entre la estación y la celda de 30 m que la rodea que se debe a la estación (ventisquero, loma barrida por el viento, refugio), aprendida de sus otros inviernos.',
    ],
  'Too deep / too shallow': [
    'Zu hoch / zu niedrig',
    'Trop haut / trop bas',
    'Troppo alto / troppo basso',
    'Demasiado alto / demasiado bajo',
  ],
  'positive means the model’s snow is deeper than the mast’s.': [
    'Plus heißt: Im Modell liegt mehr Schnee als an der Station.',
    'positif : le modèle a plus de neige que la station.',
    'positivo: il modello ha più neve della stazione.',
    'positivo: el modelo tiene más nieve que la estación.',
  ],
  Diamonds: ['Rauten', 'Losanges', 'Rombi', 'Rombos'],
  'the map shows this same converted error: red = too shallow, blue = too deep.': [
    'die Karte zeigt denselben umgerechneten Fehler: rot = zu niedrig, blau = zu hoch.',
    'la carte montre cette même erreur convertie : rouge = trop bas, bleu = trop haut.',
    'la mappa mostra lo stesso errore convertito: rosso = troppo basso, blu = troppo alto.',
    'el mapa muestra este mismo error convertido: rojo = demasiado bajo, azul = demasiado alto.',
  ],
  'no graded days (n 0)': [
    'keine bewerteten Tage (n 0)',
    'aucun jour évalué (n 0)',
    'nessun giorno valutato (n 0)',
    'ningún día evaluado (n 0)',
  ],
  bias: ['Bias', 'biais', 'bias', 'sesgo'],
  'MAE · typical miss': [
    'MAE · typischer Fehler',
    'MAE · erreur typique',
    'MAE · errore tipico',
    'MAE · error típico',
  ],
  '{n} day graded': [
    '{n} Tag bewertet',
    '{n} jour évalué',
    '{n} giorno valutato',
    '{n} día evaluado',
  ],
  '{n} days graded': [
    '{n} Tage bewertet',
    '{n} jours évalués',
    '{n} giorni valutati',
    '{n} días evaluados',
  ],
  'nothing graded': ['nichts bewertet', 'rien d’évalué', 'nulla di valutato', 'nada evaluado'],
  'Raw, without the point conversion: bias': [
    'Roh, ohne Punktumrechnung: Bias',
    'Brut, sans conversion ponctuelle : biais',
    'Grezzo, senza conversione puntuale: bias',
    'Bruto, sin conversión puntual: sesgo',
  ],
  'This mast has no point conversion: these numbers are raw.': [
    'Diese Station hat keine Punktumrechnung: Die Zahlen sind roh.',
    'Cette station n’a pas de conversion ponctuelle : ces chiffres sont bruts.',
    'Questa stazione non ha conversione puntuale: i numeri sono grezzi.',
    'Esta estación no tiene conversión puntual: los números son brutos.',
  ],
  'Bias is the average signed miss (+ model too deep); MAE is the average size of the miss.': [
    'Bias ist der mittlere Fehler mit Vorzeichen (+ Modell zu hoch), MAE seine mittlere Größe.',
    'Le biais est l’erreur moyenne signée (+ modèle trop haut) ; la MAE est sa taille moyenne.',
    'Il bias è l’errore medio con segno (+ modello troppo alto); il MAE è la sua grandezza media.',
    'El sesgo es el error medio con signo (+ modelo demasiado alto); el MAE es su tamaño medio.',
  ],
  '(model − point conversion) − observed': [
    '(Modell − Punktumrechnung) − gemessen',
    '(modèle − conversion ponctuelle) − mesuré',
    '(modello − conversione puntuale) − misurato',
    '(modelo − conversión puntual) − medido',
  ],
  'Point conversion of this mast:': [
    'Punktumrechnung dieser Station:',
    'Conversion ponctuelle de cette station :',
    'Conversione puntuale di questa stazione:',
    'Conversión puntual de esta estación:',
  ],
  'click: show on map': [
    'Klick: auf der Karte zeigen',
    'clic : afficher sur la carte',
    'clic: mostra sulla mappa',
    'clic: mostrar en el mapa',
  ],
  'tap: show on map': [
    'Tippen: auf der Karte zeigen',
    'toucher : afficher sur la carte',
    'tocca: mostra sulla mappa',
    'toca: mostrar en el mapa',
  ],
  'model at the mast': [
    'Modell an der Station',
    'modèle à la station',
    'modello alla stazione',
    'modelo en la estación',
  ],
  'forecast day: no station file yet': [
    'Prognosetag: noch keine Stationsdatei',
    'jour de prévision : pas encore de fichier de stations',
    'giorno di previsione: ancora nessun file stazioni',
    'día de pronóstico: aún no hay archivo de estaciones',
  ],
  'Here it is fitted to this mast from past winters.': [
    'Hier ist er an die vergangenen Winter dieser Station angepasst.',
    'Ici, elle est ajustée sur les hivers passés de cette station.',
    'Qui è adattata agli inverni passati di questa stazione.',
    'Aquí está ajustada a los inviernos pasados de esta estación.',
  ],
  'Here it is one fixed correction for this mast.': [
    'Hier ist er eine feste Korrektur für diese Station.',
    'Ici, c’est une correction fixe pour cette station.',
    'Qui è una correzione fissa per questa stazione.',
    'Aquí es una corrección fija para esta estación.',
  ],
  'This mast has fewer than two other usable winters, so none is applied.': [
    'Für diese Station gibt es weniger als zwei andere brauchbare Winter, darum wird nichts abgezogen.',
    'Cette station a moins de deux autres hivers exploitables : rien n’est retiré.',
    'Questa stazione ha meno di due altri inverni utilizzabili: non si toglie nulla.',
    'Esta estación tiene menos de dos otros inviernos utilizables: no se resta nada.',
  ],
  'This mast has none.': [
    'Diese Station hat keine.',
    'Cette station n’en a pas.',
    'Questa stazione non ne ha.',
    'Esta estación no tiene.',
  ],
  'The file says “{text}”.': [
    'In der Datei steht „{text}“.',
    'Le fichier indique « {text} ».',
    'Il file riporta «{text}».',
    'El archivo dice «{text}».',
  ],
  'Read from {loaded} of {all} daily station files; a day is graded the morning after, and blank days have no file.':
    [
      'Gelesen aus {loaded} von {all} Tagesdateien; bewertet wird am Morgen danach, leere Tage haben keine Datei.',
      'Lu dans {loaded} fichiers journaliers sur {all} ; un jour est évalué le lendemain matin, les jours vides n’ont pas de fichier.',
      'Letto da {loaded} file giornalieri su {all}; un giorno si valuta la mattina dopo, i giorni vuoti non hanno file.',
      'Leído de {loaded} de {all} archivos diarios; un día se evalúa a la mañana siguiente, los días vacíos no tienen archivo.',
    ],
  'Read from {loaded} of {all} daily station files (the rest did not load); a day is graded the morning after, and blank days have no file.':
    [
      'Gelesen aus {loaded} von {all} Tagesdateien (der Rest wurde nicht geladen); bewertet wird am Morgen danach, leere Tage haben keine Datei.',
      'Lu dans {loaded} fichiers journaliers sur {all} (les autres n’ont pas été chargés) ; un jour est évalué le lendemain matin, les jours vides n’ont pas de fichier.',
      'Letto da {loaded} file giornalieri su {all} (gli altri non sono stati caricati); un giorno si valuta la mattina dopo, i giorni vuoti non hanno file.',
      'Leído de {loaded} de {all} archivos diarios (los demás no se cargaron); un día se evalúa a la mañana siguiente, los días vacíos no tienen archivo.',
    ],
  'The day on the map: {run}.': [
    'Der Tag auf der Karte: {run}.',
    'Le jour sur la carte : {run}.',
    'Il giorno sulla mappa: {run}.',
    'El día del mapa: {run}.',
  ],
};
