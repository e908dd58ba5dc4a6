// What the finder says of tours and their day.
import type { Rows } from './row.ts';

/**
 * Supplies short labels and fragments about a tour's grade, snow, avalanche filtering and
 * grouping, as English keys with German, French, Italian and Spanish values in that order. The
 * snow fragments are worded to follow an amount: after "20 cm", the French row with n = 3 gives
 * "20 cm de neige fraîche en 3 jours", which is why it starts with "de". One day has its own row,
 * since "{n} days" would read wrongly for 1. Zero metres of steep ground likewise has its own
 * wording, distinct from the rows saying that something was not checked. Adjectives such as
 * "écartée" and "esclusa" are feminine to agree with the word for tour.
 */
export const finderDay: Rows = {
  'level {n}': ['Stufe {n}', 'niveau {n}', 'grado {n}', 'nivel {n}'],
  'estimate {n}': ['Schätzung {n}', 'estimation {n}', 'stima {n}', 'estimación {n}'],
  "filtered: steep slopes in today's avalanche problem zones": [
    'ausgefiltert: Steilhänge in den heutigen Lawinenproblemzonen',
    'écartée : pentes raides dans les zones à problème avalancheux du jour',
    'esclusa: pendii ripidi nelle zone con problemi valanghivi di oggi',
    'descartada: laderas empinadas en las zonas de hoy con problemas de aludes',
  ],
  '{n} m of 30°+ in the problem zones': [
    '{n} m ab 30° in Problemzonen',
    '{n} m à 30°+ en zone à problème',
    '{n} m a 30°+ in zone problematiche',
    '{n} m de 30°+ en zonas problemáticas',
  ],
  'no 30°+ in the problem zones': [
    'keine 30°+ in den Problemzonen',
    'rien à 30° ou plus dans les zones à problème',
    'niente a 30° o più nelle zone problematiche',
    'nada de 30° o más en las zonas problemáticas',
  ],
  'slopes above not checked': [
    'Hänge darüber nicht geprüft',
    'pentes au-dessus non vérifiées',
    'pendii sovrastanti non verificati',
    'laderas por encima sin comprobar',
  ],
  '1 day': ['1 Tag', '1 jour', '1 giorno', '1 día'],
  'new snow in {n} days': [
    'Neuschnee in {n} Tagen',
    'de neige fraîche en {n} jours',
    'di neve fresca in {n} giorni',
    'de nieve nueva en {n} días',
  ],
  'new snow in one day': [
    'Neuschnee an einem Tag',
    'de neige fraîche en un jour',
    'di neve fresca in un giorno',
    'de nieve nueva en un día',
  ],
  '{depth} base': [
    '{depth} Schnee am Boden',
    '{depth} de neige au sol',
    '{depth} di neve al suolo',
    '{depth} de nieve en el suelo',
  ],
  'Today: score {n}': [
    'Heute: {n} Punkte',
    'Aujourd’hui : {n} points',
    'Oggi: {n} punti',
    'Hoy: {n} puntos',
  ],
  'too little snow': ['zu wenig Schnee', 'trop peu de neige', 'troppo poca neve', 'muy poca nieve'],
  'nearly the same as another tour': [
    'fast gleich wie eine andere Tour',
    'presque identique à une autre rando',
    'quasi uguale a un’altra gita',
    'casi igual que otra ruta',
  ],
  'tour not checked': [
    'Tour nicht geprüft',
    'rando non vérifiée',
    'gita non verificata',
    'ruta sin comprobar',
  ],
  'Its twin {name} is listed': [
    'Auf der Liste steht ihr Zwilling {name}',
    'Sa jumelle {name} y figure',
    'È in elenco la sua gemella {name}',
    'Su gemela {name} sí está en la lista',
  ],
  'Access point': ['Ausgangspunkt', 'Point d’accès', 'Punto di accesso', 'Punto de acceso'],
  'Tours through no hut': [
    'Touren ohne Hütte',
    'Randos sans refuge',
    'Gite senza rifugio',
    'Rutas sin refugio',
  ],
  Elsewhere: ['Anderswo', 'Ailleurs', 'Altrove', 'En otra parte'],
  'Other objectives': ['Andere Ziele', 'Autres objectifs', 'Altre mete', 'Otros objetivos'],
  'Unnamed ski tour': [
    'Skitour ohne Namen',
    'Rando à ski sans nom',
    'Gita scialpinistica senza nome',
    'Ruta de esquí sin nombre',
  ],
};
