// What resorts tell of their lifts and runs.
import type { Rows } from './row.ts';

/**
 * Maps English phrases about lift and run status to four translations, in the order German,
 * French, Italian, Spanish. Position alone tells the languages apart, so a swapped or dropped
 * entry puts words under the wrong language. The English text is itself the key: 'status' and
 * 'Status: {name}' are separate rows, and rewording a key makes a different key. {name} and {when}
 * stand unchanged in the translations, as in 'Stand {when}' for 'updated {when}', and must keep
 * that exact spelling.
 */
export const liftStatus: Rows = {
  status: ['Status', 'état', 'stato', 'estado'],
  open: ['offen', 'ouvert', 'aperto', 'abierto'],
  closed: ['geschlossen', 'fermé', 'chiuso', 'cerrado'],
  'unknown (feed out of date)': [
    'unbekannt (Meldung veraltet)',
    'inconnu (données périmées)',
    'sconosciuto (dati non aggiornati)',
    'desconocido (datos desfasados)',
  ],
  'updated {when}': [
    'Stand {when}',
    'mis à jour {when}',
    'aggiornato {when}',
    'actualizado {when}',
  ],
  'of unknown age': ['Alter unbekannt', 'date inconnue', 'data sconosciuta', 'fecha desconocida'],
  'last known, saved {when}': [
    'letzter bekannter Stand, gespeichert {when}',
    'dernier état connu, enregistré {when}',
    'ultimo stato noto, salvato {when}',
    'último estado conocido, guardado {when}',
  ],
  'open when last seen': [
    'zuletzt offen',
    'ouvert aux dernières nouvelles',
    'aperto all’ultimo aggiornamento',
    'abierto según lo último que se sabe',
  ],
  'closed when last seen': [
    'zuletzt geschlossen',
    'fermé aux dernières nouvelles',
    'chiuso all’ultimo aggiornamento',
    'cerrado según lo último que se sabe',
  ],
  'Status: {name}': ['Status: {name}', 'État : {name}', 'Stato: {name}', 'Estado: {name}'],
  'Status: {name}, updated {when}': [
    'Status: {name}, Stand {when}',
    'État : {name}, mis à jour {when}',
    'Stato: {name}, aggiornato {when}',
    'Estado: {name}, actualizado {when}',
  ],
};
