// The finder's rose, sliders and height band.
import type { Rows } from './row.ts';

/**
 * Holds the words for eight compass directions, the petal states and the slider limits, keyed by
 * English text with German, French, Italian and Spanish in that order. The states off, fine and
 * ideal are also spelled out inside the longer petal hint, in the order a tap steps through them.
 * German 'aus', 'gut' and 'ideal' therefore recur in "Tippen wechselt zwischen aus, gut und
 * ideal", and a state renamed in its own row has to be renamed in the hint as well. The French,
 * Italian and Spanish words for 'any' are feminine plural, so they suit nouns such as
 * "expositions" but not masculine ones.
 */
export const finderControls: Rows = {
  north: ['Nord', 'nord', 'nord', 'norte'],
  'north-east': ['Nordost', 'nord-est', 'nord-est', 'noreste'],
  east: ['Ost', 'est', 'est', 'este'],
  'south-east': ['Südost', 'sud-est', 'sud-est', 'sureste'],
  south: ['Süd', 'sud', 'sud', 'sur'],
  'south-west': ['Südwest', 'sud-ouest', 'sud-ovest', 'suroeste'],
  west: ['West', 'ouest', 'ovest', 'oeste'],
  'north-west': ['Nordwest', 'nord-ouest', 'nord-ovest', 'noroeste'],
  off: ['aus', 'désactivé', 'spento', 'apagado'],
  fine: ['gut', 'bien', 'buono', 'bien'],
  ideal: ['ideal', 'idéal', 'ideale', 'ideal'],
  any: ['alle', 'toutes', 'tutte', 'todas'],
  'Aspects: tap a petal to cycle off, fine, ideal': [
    'Expositionen: Tippen wechselt zwischen aus, gut und ideal',
    'Expositions : toucher un pétale passe de désactivé à bien, puis idéal',
    'Esposizioni: toccando un petalo si passa da spento a buono a ideale',
    'Orientaciones: tocar un pétalo cambia entre apagado, bien e ideal',
  ],
  'tap a petal: fine, then ideal': [
    'Blatt antippen: gut, dann ideal',
    'touche un pétale : bien, puis idéal',
    'tocca un petalo: buono, poi ideale',
    'toca un pétalo: bien, luego ideal',
  ],
  'Clear the aspect choice': [
    'Auswahl der Expositionen löschen',
    'Effacer le choix des expositions',
    'Cancella la scelta delle esposizioni',
    'Borrar la elección de orientaciones',
  ],
  'lower limit': ['untere Grenze', 'limite inférieure', 'limite inferiore', 'límite inferior'],
  'upper limit': ['obere Grenze', 'limite supérieure', 'limite superiore', 'límite superior'],
  'line: {name}': ['Linie: {name}', 'ligne : {name}', 'linea: {name}', 'línea: {name}'],
};
