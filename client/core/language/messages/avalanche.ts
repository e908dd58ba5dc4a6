// The avalanche card: how steep a slope is, what the bulletin says of it, and what lies below.
import type { Rows } from './row.ts';

/**
 * Also holds the mobile coverage texts, whose wording keeps apart what is known from what is not.
 * 'no mobile coverage data' means nothing is known, 'no operator claims mobile coverage' is an
 * answer, and a model "predicts" where an operator "claims"; merging such rows would overstate the
 * source. 'morning' and 'in the morning' are separate keys because the second cannot be built from
 * the first: Italian has 'mattina' but 'al mattino'. {reason} follows a colon, so it should be a
 * phrase that reads on in lower case, already in the page's language, since only the sentence
 * around it is translated here.
 */
export const avalanche: Rows = {
  'in the morning': ['am Vormittag', 'le matin', 'al mattino', 'por la mañana'],
  'in the afternoon': ['am Nachmittag', 'l’après-midi', 'nel pomeriggio', 'por la tarde'],
  morning: ['Vormittag', 'matin', 'mattina', 'mañana'],
  afternoon: ['Nachmittag', 'après-midi', 'pomeriggio', 'tarde'],
  'The warning regions could not be loaded: {reason}': [
    'Die Warnregionen konnten nicht geladen werden: {reason}',
    'Les régions d’alerte n’ont pas pu être chargées : {reason}',
    'Non è stato possibile caricare le regioni di allerta: {reason}',
    'No se pudieron cargar las regiones de aviso: {reason}',
  ],
  'Grey means unknown, not safe.': [
    'Grau heißt unbekannt, nicht sicher.',
    'Gris veut dire inconnu, pas sans danger.',
    'Grigio significa sconosciuto, non sicuro.',
    'Gris significa desconocido, no seguro.',
  ],
  '{day}: not today’s danger': [
    '{day}: nicht die heutige Gefahr',
    '{day} : ce n’est pas le danger d’aujourd’hui',
    '{day}: non è il pericolo di oggi',
    '{day}: no es el peligro de hoy',
  ],
  'No longer valid': [
    'Nicht mehr gültig',
    'N’est plus valable',
    'Non più valido',
    'Ya no es válido',
  ],
  'no longer valid since {to}': [
    'seit {to} nicht mehr gültig',
    'n’est plus valable depuis le {to}',
    'non più valido dall’{to}',
    'ya no es válido desde el {to}',
  ],
  'No bulletin': ['Kein Bulletin', 'Aucun bulletin', 'Nessun bollettino', 'Ningún boletín'],
  '{n}° on the finest terrain': [
    '{n}° auf dem feinsten Gelände',
    '{n}° sur le terrain le plus fin',
    '{n}° sul terreno più dettagliato',
    '{n}° en el terreno más detallado',
  ],
  'Rock wall': ['Felswand', 'Paroi rocheuse', 'Parete rocciosa', 'Pared rocosa'],
  'text read by a language model, check the bulletin': [
    'Text von einem Sprachmodell gelesen, bitte im Bulletin prüfen',
    'texte lu par un modèle de langue, vérifie le bulletin',
    'testo letto da un modello linguistico, verifica il bollettino',
    'texto leído por un modelo de lenguaje, comprueba el boletín',
  ],
  'No valid bulletin: {reason}': [
    'Kein gültiges Bulletin: {reason}',
    'Aucun bulletin valable : {reason}',
    'Nessun bollettino valido: {reason}',
    'Ningún boletín válido: {reason}',
  ],
  'Activity · {text}': [
    'Aktivität · {text}',
    'Activité · {text}',
    'Attività · {text}',
    'Actividad · {text}',
  ],
  'no mobile coverage data': [
    'keine Daten zum Handynetz',
    'aucune donnée de couverture mobile',
    'nessun dato sulla rete mobile',
    'sin datos de cobertura móvil',
  ],
  'a rough model predicts no network': [
    'ein grobes Modell sagt kein Netz voraus',
    'un modèle grossier ne prévoit aucun réseau',
    'un modello approssimativo non prevede rete',
    'un modelo aproximado no prevé red',
  ],
  'a rough model predicts one network': [
    'ein grobes Modell sagt ein Netz voraus',
    'un modèle grossier prévoit un réseau',
    'un modello approssimativo prevede una rete',
    'un modelo aproximado prevé una red',
  ],
  'a rough model predicts 2+ networks': [
    'ein grobes Modell sagt zwei oder mehr Netze voraus',
    'un modèle grossier prévoit au moins deux réseaux',
    'un modello approssimativo prevede due o più reti',
    'un modelo aproximado prevé dos o más redes',
  ],
  'no operator claims mobile coverage': [
    'kein Betreiber gibt hier Handynetz an',
    'aucun opérateur n’annonce de couverture mobile',
    'nessun operatore dichiara copertura mobile',
    'ningún operador declara cobertura móvil',
  ],
  'one operator claims 4G': [
    'ein Betreiber gibt 4G an',
    'un opérateur annonce la 4G',
    'un operatore dichiara il 4G',
    'un operador declara 4G',
  ],
  '2+ operators claim 4G': [
    'zwei oder mehr Betreiber geben 4G an',
    'au moins deux opérateurs annoncent la 4G',
    'due o più operatori dichiarano il 4G',
    'dos o más operadores declaran 4G',
  ],
  'at least one operator claims 4G': [
    'mindestens ein Betreiber gibt 4G an',
    'au moins un opérateur annonce la 4G',
    'almeno un operatore dichiara il 4G',
    'al menos un operador declara 4G',
  ],
  'only 2G claimed': [
    'nur 2G angegeben',
    'seule la 2G est annoncée',
    'dichiarato solo il 2G',
    'solo se declara 2G',
  ],
};
