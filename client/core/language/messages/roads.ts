// Kinds of roads and paths.
import type { Rows } from './row.ts';

/**
 * Maps the English name of a road or path to its wording in four languages, with the English text
 * itself as the key. A value is picked by position, in the order German, French, Italian, Spanish
 * that Row sets. The tuple type makes the compiler refuse a row with three or five strings, but it
 * cannot notice two languages that have changed places. Nothing here is computed and no key holds
 * a placeholder, so a text can be shown as it stands.
 */
export const roads: Rows = {
  'Forest road': ['Forststraße', 'Route forestière', 'Strada forestale', 'Pista forestal'],
  'Forest road, paved or hard-packed': [
    'Forststraße, befestigt',
    'Route forestière, revêtue ou compactée',
    'Strada forestale, asfaltata o compatta',
    'Pista forestal, asfaltada o compacta',
  ],
  'Forest road, firm gravel': [
    'Forststraße, fester Schotter',
    'Route forestière, gravier ferme',
    'Strada forestale, ghiaia compatta',
    'Pista forestal, grava firme',
  ],
  'Forest road, gravel and earth': [
    'Forststraße, Schotter und Erde',
    'Route forestière, gravier et terre',
    'Strada forestale, ghiaia e terra',
    'Pista forestal, grava y tierra',
  ],
  'Forest road, mostly earth or grass': [
    'Forststraße, meist Erde oder Gras',
    'Route forestière, surtout terre ou herbe',
    'Strada forestale, per lo più terra o erba',
    'Pista forestal, sobre todo tierra o hierba',
  ],
  'Forest road, grass and ruts': [
    'Forststraße, Gras und Spurrillen',
    'Route forestière, herbe et ornières',
    'Strada forestale, erba e solchi',
    'Pista forestal, hierba y rodadas',
  ],
  'Minor road': ['Nebenstraße', 'Route secondaire', 'Strada secondaria', 'Carretera secundaria'],
  'Through road': [
    'Durchgangsstraße',
    'Route principale',
    'Strada principale',
    'Carretera principal',
  ],
  'Forestry service road': [
    'Forstdienststraße',
    'Route de service forestier',
    'Strada di servizio forestale',
    'Vía de servicio forestal',
  ],
  Road: ['Straße', 'Route', 'Strada', 'Carretera'],
  'Marked path': ['Markierter Weg', 'Sentier balisé', 'Sentiero segnato', 'Sendero señalizado'],
  'Marked path, hiking': [
    'Markierter Weg, Wandern',
    'Sentier balisé, randonnée',
    'Sentiero segnato, escursionismo',
    'Sendero señalizado, senderismo',
  ],
  'Marked path, mountain hiking': [
    'Markierter Weg, Bergwandern',
    'Sentier balisé, randonnée en montagne',
    'Sentiero segnato, escursionismo di montagna',
    'Sendero señalizado, senderismo de montaña',
  ],
  'Marked path, demanding mountain hiking': [
    'Markierter Weg, anspruchsvolles Bergwandern',
    'Sentier balisé, randonnée en montagne exigeante',
    'Sentiero segnato, escursionismo di montagna impegnativo',
    'Sendero señalizado, senderismo de montaña exigente',
  ],
  'Marked path, alpine hiking': [
    'Markierter Weg, Alpinwandern',
    'Sentier balisé, randonnée alpine',
    'Sentiero segnato, escursionismo alpino',
    'Sendero señalizado, senderismo alpino',
  ],
  'Marked path, demanding alpine hiking': [
    'Markierter Weg, anspruchsvolles Alpinwandern',
    'Sentier balisé, randonnée alpine exigeante',
    'Sentiero segnato, escursionismo alpino impegnativo',
    'Sendero señalizado, senderismo alpino exigente',
  ],
  'Marked path, difficult alpine hiking': [
    'Markierter Weg, schwieriges Alpinwandern',
    'Sentier balisé, randonnée alpine difficile',
    'Sentiero segnato, escursionismo alpino difficile',
    'Sendero señalizado, senderismo alpino difícil',
  ],
};
