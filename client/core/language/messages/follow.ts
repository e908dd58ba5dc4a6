// The locate button's states, and the device's compass.
import type { Rows } from './row.ts';

/**
 * Gives the position and compass messages in German, French, Italian and Spanish, in that order,
 * under their English text. Most of the rows join a current state to what the next tap does, so
 * both halves must match the button's behaviour. While the map follows the position, one row
 * offers turning with the compass and another offers centring; once the map turns, the text offers
 * to stop. A device that gives no heading and a compass that is merely inaccurate are kept apart,
 * because only the second can be helped by moving the phone in a figure 8. There are no
 * placeholders, so the texts can be shown as they stand.
 */
export const follow: Rows = {
  'finding your position…': [
    'dein Standort wird gesucht …',
    'recherche de ta position…',
    'ricerca della tua posizione…',
    'buscando tu posición…',
  ],
  'following your position; tap to turn the map with your compass': [
    'die Karte folgt deinem Standort; tippe, um sie mit dem Kompass zu drehen',
    'la carte suit ta position ; touche pour la faire tourner avec ta boussole',
    'la mappa segue la tua posizione; tocca per ruotarla con la bussola',
    'el mapa sigue tu posición; toca para girarlo con la brújula',
  ],
  'following your position; tap to centre on it': [
    'die Karte folgt deinem Standort; tippe, um sie darauf zu zentrieren',
    'la carte suit ta position ; touche pour la centrer dessus',
    'la mappa segue la tua posizione; tocca per centrarla',
    'el mapa sigue tu posición; toca para centrarlo en ella',
  ],
  'the map turns with your compass; tap to stop turning': [
    'die Karte dreht sich mit dem Kompass; tippe, um das zu beenden',
    'la carte tourne avec ta boussole ; touche pour arrêter',
    'la mappa ruota con la bussola; tocca per fermarla',
    'el mapa gira con la brújula; toca para detenerlo',
  ],
  'No compass heading from this device, so the map cannot turn with it': [
    'Dieses Gerät liefert keine Kompassrichtung, darum kann sich die Karte nicht mitdrehen',
    'Cet appareil ne donne pas de cap : la carte ne peut pas tourner avec lui',
    'Questo dispositivo non indica la direzione, quindi la mappa non può ruotare con esso',
    'Este dispositivo no indica el rumbo, así que el mapa no puede girar con él',
  ],
  'Compass inaccurate: wave your phone in a figure 8 to calibrate it': [
    'Kompass ungenau: Bewege dein Handy in Form einer Acht, um ihn zu kalibrieren',
    'Boussole imprécise : fais un 8 avec ton téléphone pour la calibrer',
    'Bussola imprecisa: muovi il telefono disegnando un 8 per calibrarla',
    'Brújula imprecisa: mueve el teléfono en forma de 8 para calibrarla',
  ],
};
