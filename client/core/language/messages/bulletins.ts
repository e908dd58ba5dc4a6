// Which avalanche bulletin speaks for the chosen day, or why none does, and the titles of what it says.
import type { Rows } from './row.ts';

/**
 * The lower-case rows are reasons and labels that can stand inside another sentence, such as after
 * the colon of 'No valid bulletin: {reason}'; the capitalised ones are titles. An age of one day
 * has its own row because {age} stands before a plural: 3 gives 'die letzte Ausgabe ist 3 Tage alt
 * und abgelaufen', while 1 would give '1 Tage'. 'was issued', 'was published' and 'yet' are
 * different answers, and only the last leaves a bulletin to be expected. Articles belong to the
 * rows, as in 'pour le {day}', so {day} must come without one. Problem names are set terms, not
 * literal translations: 'Persistent weak layers' is 'Altschneeproblem'.
 */
export const bulletins: Rows = {
  'official bulletin': [
    'offizielles Bulletin',
    'bulletin officiel',
    'bollettino ufficiale',
    'boletín oficial',
  ],
  'saved copy of {day}': [
    'gespeicherte Kopie vom {day}',
    'copie enregistrée du {day}',
    'copia salvata dell’{day}',
    'copia guardada del {day}',
  ],
  'an earlier issue, valid until {to}': [
    'eine frühere Ausgabe, gültig bis {to}',
    'une édition précédente, valable jusqu’au {to}',
    'un’edizione precedente, valida fino all’{to}',
    'una edición anterior, válida hasta el {to}',
  ],
  'no bulletin was issued for {day}': [
    'für {day} ist kein Bulletin erschienen',
    'aucun bulletin n’a été émis pour le {day}',
    'nessun bollettino è stato emesso per l’{day}',
    'no se emitió ningún boletín para el {day}',
  ],
  'no bulletin was published for {day}': [
    'für {day} wurde kein Bulletin veröffentlicht',
    'aucun bulletin n’a été publié pour le {day}',
    'nessun bollettino è stato pubblicato per l’{day}',
    'no se publicó ningún boletín para el {day}',
  ],
  'no bulletin for {day} yet': [
    'noch kein Bulletin für {day}',
    'pas encore de bulletin pour le {day}',
    'ancora nessun bollettino per l’{day}',
    'aún no hay boletín para el {day}',
  ],
  'the bulletin for {day} could not be read': [
    'das Bulletin für {day} ließ sich nicht lesen',
    'le bulletin du {day} n’a pas pu être lu',
    'non è stato possibile leggere il bollettino dell’{day}',
    'no se pudo leer el boletín del {day}',
  ],
  'the file for {day} does not say when it is valid': [
    'die Datei für {day} sagt nicht, wann sie gilt',
    'le fichier du {day} ne dit pas quand il est valable',
    'il file dell’{day} non dice quando è valido',
    'el archivo del {day} no dice cuándo es válido',
  ],
  'the file for {day} does not belong to that day': [
    'die Datei für {day} gehört nicht zu diesem Tag',
    'le fichier du {day} n’appartient pas à ce jour',
    'il file dell’{day} non appartiene a quel giorno',
    'el archivo del {day} no corresponde a ese día',
  ],
  'the last issue is a day old and has expired': [
    'die letzte Ausgabe ist einen Tag alt und abgelaufen',
    'la dernière édition date d’un jour et a expiré',
    'l’ultima edizione è di un giorno fa ed è scaduta',
    'la última edición es de hace un día y ha caducado',
  ],
  'the last issue is {age} days old and has expired': [
    'die letzte Ausgabe ist {age} Tage alt und abgelaufen',
    'la dernière édition date de {age} jours et a expiré',
    'l’ultima edizione è di {age} giorni fa ed è scaduta',
    'la última edición es de hace {age} días y ha caducado',
  ],
  'the last issue in reach is from another season': [
    'die letzte erreichbare Ausgabe stammt aus einer anderen Saison',
    'la dernière édition disponible date d’une autre saison',
    'l’ultima edizione disponibile è di un’altra stagione',
    'la última edición disponible es de otra temporada',
  ],
  'no avalanche bulletin': [
    'kein Lawinenbulletin',
    'pas de bulletin d’avalanche',
    'nessun bollettino valanghe',
    'sin boletín de aludes',
  ],
  'Wind slab': ['Triebschnee', 'Neige ventée', 'Neve ventata', 'Placas de viento'],
  'Persistent weak layers': [
    'Altschneeproblem',
    'Sous-couches fragiles persistantes',
    'Strati deboli persistenti',
    'Capas débiles persistentes',
  ],
  'Wet snow': ['Nassschnee', 'Neige humide', 'Neve bagnata', 'Nieve húmeda'],
  'Gliding snow': [
    'Gleitschnee',
    'Avalanches de glissement',
    'Valanghe di slittamento',
    'Deslizamientos basales',
  ],
  Cornices: ['Wechten', 'Corniches', 'Cornici', 'Cornisas'],
  'No distinct avalanche problem': [
    'Kein ausgeprägtes Lawinenproblem',
    'Pas de problème d’avalanche particulier',
    'Nessun problema valanghivo particolare',
    'Sin problema de aludes destacado',
  ],
  'Favourable situation': [
    'Günstige Situation',
    'Situation favorable',
    'Situazione favorevole',
    'Situación favorable',
  ],
  'Avalanche danger': [
    'Lawinengefahr',
    'Danger d’avalanche',
    'Pericolo di valanghe',
    'Peligro de aludes',
  ],
  'Check locally': [
    'Vor Ort prüfen',
    'À vérifier sur place',
    'Da verificare sul posto',
    'Comprobar sobre el terreno',
  ],
};
