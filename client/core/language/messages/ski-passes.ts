// Ski passes: what they cover, and how one is chosen.
import type { Rows } from './row.ts';

export const skiPasses: Rows = {
  'ski pass': ['Skipass', 'forfait de ski', 'skipass', 'forfait de esquí'],
  'ski passes': ['Skipässe', 'forfaits de ski', 'skipass', 'forfaits de esquí'],

  'Included with the {pass}': [
    'Im {pass} enthalten',
    'Inclus dans le forfait {pass}',
    'Compreso nello skipass {pass}',
    'Incluido en el forfait {pass}',
  ],
  '{pass}: 1 day per season': [
    '{pass}: 1 Tag pro Saison',
    '{pass} : 1 jour par saison',
    '{pass}: 1 giorno a stagione',
    '{pass}: 1 día por temporada',
  ],
  '{pass}: {n} days per season': [
    '{pass}: {n} Tage pro Saison',
    '{pass} : {n} jours par saison',
    '{pass}: {n} giorni a stagione',
    '{pass}: {n} días por temporada',
  ],
  '{pass}: day pass for €{price}': [
    '{pass}: Tageskarte um {price} €',
    '{pass} : forfait journée à {price} €',
    '{pass}: giornaliero a {price} €',
    '{pass}: forfait de día por {price} €',
  ],
  '{pass}: part of this area only': [
    '{pass}: nur ein Teil dieses Skigebiets',
    '{pass} : une partie de ce domaine seulement',
    '{pass}: solo una parte di questo comprensorio',
    '{pass}: solo una parte de esta estación',
  ],
  'Not part of the {pass}': [
    'Nicht im {pass}',
    'Hors du forfait {pass}',
    'Non compreso nello skipass {pass}',
    'No incluido en el forfait {pass}',
  ],
  'Not confirmed on the official list: check with the resort.': [
    'Nicht durch die offizielle Liste bestätigt: beim Skigebiet nachfragen.',
    'Non confirmé par la liste officielle : à vérifier auprès de la station.',
    'Non confermato dall’elenco ufficiale: chiedere alla stazione.',
    'Sin confirmar en la lista oficial: consulte a la estación.',
  ],

  'Not a ski-area pass: only the listed lifts are drawn normally': [
    'Kein Skipass: Nur die Lifte auf der Liste sind normal gezeichnet',
    'Pas un forfait : seules les remontées de la liste sont dessinées normalement',
    'Non è uno skipass: solo gli impianti in elenco sono disegnati normalmente',
    'No es un forfait: solo los remontes de la lista se dibujan con normalidad',
  ],
  'No pass scanner reported at this lift': [
    'An diesem Lift wurde keine Skipass-Kontrolle gemeldet',
    'Aucun contrôle de forfait signalé à cette remontée',
    'Nessun controllo skipass segnalato a questo impianto',
    'Ningún control de forfait comunicado en este remonte',
  ],
  'Reported by a volunteer, not checked with the lift operator: a lift can start scanning at any time.':
    [
      'Von Freiwilligen gemeldet, beim Betreiber nicht nachgefragt: Ein Lift kann jederzeit zu kontrollieren beginnen.',
      'Signalé par un bénévole, non vérifié auprès de l’exploitant : une remontée peut commencer à contrôler à tout moment.',
      'Segnalato da un volontario, non verificato con il gestore: un impianto può iniziare a controllare in qualsiasi momento.',
      'Comunicado por un voluntario, sin comprobar con el operador: un remonte puede empezar a controlar en cualquier momento.',
    ],
  'Not on the list of lifts without a scanner': [
    'Nicht auf der Liste der Lifte ohne Kontrolle',
    'Absente de la liste des remontées sans contrôle',
    'Non è nell’elenco degli impianti senza controllo',
    'No está en la lista de remontes sin control',
  ],
  'Not on the list: it lists lifts, not pistes': [
    'Nicht auf der Liste: Sie nennt Lifte, keine Pisten',
    'Absente de la liste : elle contient des remontées, pas des pistes',
    'Non è in elenco: contiene impianti, non piste',
    'No está en la lista: contiene remontes, no pistas',
  ],
  reported: ['gemeldet', 'signalé', 'segnalato', 'comunicado'],
  'reported by {name}': [
    'gemeldet von {name}',
    'signalé par {name}',
    'segnalato da {name}',
    'comunicado por {name}',
  ],
  'No lifts have been reported yet: nothing on the map is known to be ridable without a pass, so every lift, every piste and every ski-area name is drawn grey.':
    [
      'Noch sind keine Lifte gemeldet: Von nichts auf der Karte ist bekannt, dass man es ohne Skipass fahren kann. Darum sind alle Lifte, Pisten und Namen von Skigebieten grau.',
      'Aucune remontée signalée pour l’instant : rien sur la carte n’est connu comme accessible sans forfait. Toutes les remontées, toutes les pistes et tous les noms de domaines sont donc gris.',
      'Nessun impianto segnalato finora: di nulla sulla mappa si sa che è accessibile senza skipass. Perciò tutti gli impianti, le piste e i nomi dei comprensori sono grigi.',
      'Aún no se ha comunicado ningún remonte: de nada en el mapa se sabe que se pueda usar sin forfait. Por eso todos los remontes, pistas y nombres de estaciones aparecen en gris.',
    ],
  '1 lift reported without a scanner': [
    '1 Lift ohne Kontrolle gemeldet',
    '1 remontée signalée sans contrôle',
    '1 impianto segnalato senza controllo',
    '1 remonte comunicado sin control',
  ],
  '{n} lifts reported without a scanner': [
    '{n} Lifte ohne Kontrolle gemeldet',
    '{n} remontées signalées sans contrôle',
    '{n} impianti segnalati senza controllo',
    '{n} remontes comunicados sin control',
  ],
  'newest report {date}': [
    'neueste Meldung {date}',
    'dernier signalement {date}',
    'ultima segnalazione {date}',
    'último aviso {date}',
  ],
  'A lift on the list is drawn normally; every other lift, every piste and every ski-area name is not included.':
    [
      'Lifte auf der Liste sind normal gezeichnet; alle anderen Lifte, alle Pisten und Namen von Skigebieten gelten als nicht enthalten.',
      'Les remontées de la liste sont dessinées normalement ; toutes les autres, toutes les pistes et tous les noms de domaines ne sont pas inclus.',
      'Gli impianti in elenco sono disegnati normalmente; tutti gli altri, tutte le piste e i nomi dei comprensori non sono compresi.',
      'Los remontes de la lista se dibujan con normalidad; los demás, todas las pistas y los nombres de estaciones no están incluidos.',
    ],
};
