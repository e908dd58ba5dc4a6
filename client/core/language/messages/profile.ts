// The profile along a line.
import type { Rows } from './row.ts';

/**
 * Names the profile and its controls, keyed by English with German, French, Italian and Spanish in
 * that order. 'walk along it' relies on a feminine noun, as 'sie' and 'la' refer to Linie, ligne,
 * linea or línea; {variant} comes first in German but last elsewhere.
 */
export const profile: Rows = {
  'profile along the line': [
    'Profil entlang der Linie',
    'profil le long de la ligne',
    'profilo lungo la linea',
    'perfil a lo largo de la línea',
  ],
  'walk the line': [
    'die Linie abgehen',
    'parcourir la ligne',
    'percorri la linea',
    'recorrer la línea',
  ],
  'walk along it': ['sie entlanggehen', 'la parcourir', 'percorrila', 'recorrerla'],
  'which variant the profile shows': [
    'welche Variante das Profil zeigt',
    'quelle variante le profil montre',
    'quale variante mostra il profilo',
    'qué variante muestra el perfil',
  ],
  'Show {variant}': [
    '{variant} zeigen',
    'Montrer {variant}',
    'Mostra {variant}',
    'Mostrar {variant}',
  ],
};
