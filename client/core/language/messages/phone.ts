// What the phone app keeps for a time without a network.
import type { Rows } from './row.ts';

/**
 * Gives the messages on saving to the phone, from full success, through saved without a map, to no
 * room at all, each with German, French, Italian and Spanish in that order. {name} may move with
 * the grammar: it ends the English 'No room on this phone to save {name}' but stands before the
 * verb in German 'um {name} zu speichern'. Whole sentences are therefore translated, not pieces
 * joined around a name.
 */
export const phone: Rows = {
  '{name}: saved on this phone': [
    '{name}: auf diesem Handy gespeichert',
    '{name} : enregistré sur ce téléphone',
    '{name}: salvato su questo telefono',
    '{name}: guardado en este teléfono',
  ],
  '{name} is saved without its map: no room': [
    '{name} ist ohne Karte gespeichert: kein Platz',
    '{name} est enregistré sans sa carte : pas de place',
    '{name} è salvato senza mappa: non c’è spazio',
    '{name} se ha guardado sin su mapa: no hay espacio',
  ],
  'No room on this phone to save {name}': [
    'Auf diesem Handy ist kein Platz, um {name} zu speichern',
    'Pas de place sur ce téléphone pour enregistrer {name}',
    'Su questo telefono non c’è spazio per salvare {name}',
    'No hay espacio en este teléfono para guardar {name}',
  ],
  'There is no room on this phone to keep the map.': [
    'Auf diesem Handy ist kein Platz, um die Karte zu behalten.',
    'Il n’y a pas de place sur ce téléphone pour garder la carte.',
    'Su questo telefono non c’è spazio per tenere la mappa.',
    'En este teléfono no hay espacio para conservar el mapa.',
  ],
};
