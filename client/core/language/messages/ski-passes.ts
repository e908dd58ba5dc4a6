// Ski passes: what they cover, and how one is chosen.
import type { Rows } from './row.ts';

/**
 * Holds the texts for finding a ski pass, explaining what it covers and telling why a lift, piste
 * or area is drawn grey. Two kinds of list share the table: passes backed by an official list, and
 * a list of lifts without scanners kept from volunteers' reports. Their rows make different
 * promises, so the caller must know which kind is chosen before it takes a key. Rows are found by
 * the exact English text, and values such as {pass}, {date} and {n} are put into the chosen
 * translation.
 */
export const skiPasses: Rows = {
  'no ski pass': ['kein Skipass', 'sans forfait', 'nessuno skipass', 'sin forfait'],
  'Search ski passes': [
    'Skipässe suchen',
    'Chercher un forfait',
    'Cerca uno skipass',
    'Buscar un forfait',
  ],
  'Show the list of ski passes': [
    'Liste der Skipässe zeigen',
    'Afficher la liste des forfaits',
    'Mostra l’elenco degli skipass',
    'Mostrar la lista de forfaits',
  ],
  'No ski pass matches “{typed}”': [
    'Kein Skipass passt zu „{typed}“',
    'Aucun forfait ne correspond à « {typed} »',
    'Nessuno skipass corrisponde a «{typed}»',
    'Ningún forfait coincide con «{typed}»',
  ],
  '1 result': ['1 Treffer', '1 résultat', '1 risultato', '1 resultado'],
  '{n} results': ['{n} Treffer', '{n} résultats', '{n} risultati', '{n} resultados'],
  'lifts without scanners': [
    'Lifte ohne Kontrolle',
    'remontées sans contrôle',
    'impianti senza controllo',
    'remontes sin control',
  ],
  Other: ['Andere', 'Autres', 'Altri', 'Otros'],
  'needs Ski areas & pistes': [
    'braucht „Skigebiete & Pisten“',
    'nécessite « Domaines et pistes »',
    'richiede «Comprensori e piste»',
    'requiere «Estaciones y pistas»',
  ],
  'no lifts reported yet': [
    'noch keine Lifte gemeldet',
    'aucune remontée signalée',
    'nessun impianto segnalato',
    'ningún remonte comunicado',
  ],
  'Ski pass list unavailable': [
    'Die Liste der Skipässe ist nicht verfügbar',
    'Liste des forfaits indisponible',
    'Elenco degli skipass non disponibile',
    'Lista de forfaits no disponible',
  ],
  'Loading the pass…': [
    'Skipass wird geladen …',
    'Chargement du forfait…',
    'Caricamento dello skipass…',
    'Cargando el forfait…',
  ],
  'Switch on Ski areas & pistes to see which lifts are drawn normally.': [
    'Schalte „Skigebiete & Pisten“ ein, um zu sehen, welche Lifte normal gezeichnet sind.',
    'Active « Domaines et pistes » pour voir quelles remontées sont dessinées normalement.',
    'Attiva «Comprensori e piste» per vedere quali impianti sono disegnati normalmente.',
    'Activa «Estaciones y pistas» para ver qué remontes se dibujan con normalidad.',
  ],
  'Switch on Ski areas & pistes to see which ski areas the pass covers.': [
    'Schalte „Skigebiete & Pisten“ ein, um zu sehen, welche Skigebiete der Pass abdeckt.',
    'Active « Domaines et pistes » pour voir quels domaines le forfait couvre.',
    'Attiva «Comprensori e piste» per vedere quali comprensori copre lo skipass.',
    'Activa «Estaciones y pistas» para ver qué estaciones cubre el forfait.',
  ],
  'Official list': ['Offizielle Liste', 'Liste officielle', 'Elenco ufficiale', 'Lista oficial'],
  '{pass}: ski areas it does not cover are grey. Official list checked {date}; check with the resort before you buy.':
    [
      '{pass}: Skigebiete, die er nicht abdeckt, sind grau. Offizielle Liste geprüft am {date}; frag vor dem Kauf beim Skigebiet nach.',
      '{pass} : les domaines qu’il ne couvre pas sont gris. Liste officielle vérifiée le {date} ; renseigne-toi auprès de la station avant d’acheter.',
      '{pass}: i comprensori che non copre sono grigi. Elenco ufficiale verificato l’{date}; chiedi alla stazione prima di acquistare.',
      '{pass}: las estaciones que no cubre aparecen en gris. Lista oficial comprobada el {date}; consulta a la estación antes de comprar.',
    ],
  'Kept by hand from what volunteers report, list last reviewed {date}: not an official list, and a lift can start scanning at any time.':
    [
      'Von Hand gepflegt nach Meldungen von Freiwilligen, zuletzt durchgesehen am {date}: keine offizielle Liste, und ein Lift kann jederzeit zu kontrollieren beginnen.',
      'Tenue à la main d’après les signalements de bénévoles, relue le {date} : ce n’est pas une liste officielle, et une remontée peut commencer à contrôler à tout moment.',
      'Tenuto a mano in base alle segnalazioni di volontari, rivisto l’{date}: non è un elenco ufficiale, e un impianto può iniziare a controllare in qualsiasi momento.',
      'Mantenida a mano con lo que comunican voluntarios, revisada el {date}: no es una lista oficial, y un remonte puede empezar a controlar en cualquier momento.',
    ],
  'not on the {pass}': [
    'nicht mit {pass}',
    'hors du forfait {pass}',
    'non nello skipass {pass}',
    'fuera del forfait {pass}',
  ],
  'not on the list of lifts without a scanner': [
    'nicht auf der Liste der Lifte ohne Kontrolle',
    'absent de la liste des remontées sans contrôle',
    'non nell’elenco degli impianti senza controllo',
    'fuera de la lista de remontes sin control',
  ],

  '{pass}: ski area unknown': [
    '{pass}: Skigebiet unbekannt',
    '{pass} : domaine skiable inconnu',
    '{pass}: comprensorio sconosciuto',
    '{pass}: estación desconocida',
  ],
  'OpenStreetMap lists this lift under no ski area.': [
    'OpenStreetMap führt diesen Lift unter keinem Skigebiet.',
    'OpenStreetMap ne rattache cette remontée à aucun domaine skiable.',
    'OpenStreetMap non assegna questo impianto ad alcun comprensorio.',
    'OpenStreetMap no asigna este remonte a ninguna estación.',
  ],
  'OpenStreetMap lists this run under no ski area.': [
    'OpenStreetMap führt diese Piste unter keinem Skigebiet.',
    'OpenStreetMap ne rattache cette piste à aucun domaine skiable.',
    'OpenStreetMap non assegna questa pista ad alcun comprensorio.',
    'OpenStreetMap no asigna esta pista a ninguna estación.',
  ],
  'Pass list: {pass}, checked {date}': [
    'Passliste: {pass}, geprüft am {date}',
    'Liste du forfait : {pass}, vérifiée le {date}',
    'Elenco dello skipass: {pass}, verificato l’{date}',
    'Lista del forfait: {pass}, comprobada el {date}',
  ],

  'ski pass': ['Skipass', 'forfait de ski', 'skipass', 'forfait de esquí'],
  'ski passes': ['Skipässe', 'forfaits de ski', 'skipass', 'forfaits de esquí'],

  'Included with the {pass}': [
    'Mit {pass} inklusive',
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
  '{offer} with this pass': [
    '{offer} mit diesem Pass',
    '{offer} avec ce forfait',
    '{offer} con questo skipass',
    '{offer} con este forfait',
  ],
  '{pass}: part of this area only': [
    '{pass}: nur ein Teil dieses Skigebiets',
    '{pass} : une partie de ce domaine seulement',
    '{pass}: solo una parte di questo comprensorio',
    '{pass}: solo una parte de esta estación',
  ],
  'Not part of the {pass}': [
    'Nicht mit {pass}',
    'Hors du forfait {pass}',
    'Non compreso nello skipass {pass}',
    'No incluido en el forfait {pass}',
  ],
  'Not confirmed on the official list: check with the resort.': [
    'Nicht durch die offizielle Liste bestätigt: beim Skigebiet nachfragen.',
    'Non confirmé par la liste officielle : à vérifier auprès de la station.',
    'Non confermato dall’elenco ufficiale: chiedi alla stazione.',
    'Sin confirmar en la lista oficial: consulta a la estación.',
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
