// What is said of webcams and their pictures.
import type { Rows } from './row.ts';

/**
 * Each key is the English text itself, and its row holds the German, French, Italian and Spanish
 * wording in that order, so a swapped entry would show up in the wrong language. Names in braces,
 * such as {label}, {title} and {time}, are filled in later: they stand unchanged in the key and in
 * all four wordings, though their place in the sentence may move. Keys differ by case and by each
 * character: "webcams" and "Webcam" are two rows, as are "live" and "live now". Rewording the
 * English here therefore means changing it wherever the text is asked for.
 */
export const webcams: Rows = {
  webcams: ['Webcams', 'webcams', 'webcam', 'webcams'],
  Webcam: ['Webcam', 'Webcam', 'Webcam', 'Webcam'],
  'live now': ['jetzt live', 'en direct', 'in diretta', 'en directo'],
  live: ['live', 'direct', 'live', 'directo'],
  looking: ['Blick nach', 'orientation', 'guarda verso', 'mira hacia'],
  'Match webcam view': [
    'Blick wie die Webcam',
    'Voir comme la webcam',
    'Vista come la webcam',
    'Ver como la webcam',
  ],
  'Open on {label}': [
    'Auf {label} öffnen',
    'Ouvrir sur {label}',
    'Apri su {label}',
    'Abrir en {label}',
  ],
  'the webcam operator': [
    'Betreiber der Webcam',
    'l’exploitant de la webcam',
    'il gestore della webcam',
    'el operador de la webcam',
  ],
  '{title}: webcam picture': [
    '{title}: Bild der Webcam',
    '{title} : image de la webcam',
    '{title}: immagine della webcam',
    '{title}: imagen de la webcam',
  ],
  'Picture: {label}, shown live.': [
    'Bild: {label}, live.',
    'Image : {label}, en direct.',
    'Immagine: {label}, in diretta.',
    'Imagen: {label}, en directo.',
  ],
  'Picture: {label}, shown live, or from its own archive (times are Innsbruck time).': [
    'Bild: {label}, live oder aus dem eigenen Archiv (Zeiten in Innsbrucker Zeit).',
    'Image : {label}, en direct ou de ses propres archives (heure d’Innsbruck).',
    'Immagine: {label}, in diretta o dal proprio archivio (ora di Innsbruck).',
    'Imagen: {label}, en directo o de su propio archivo (hora de Innsbruck).',
  ],
  'this webcam is offline right now': [
    'diese Webcam ist gerade offline',
    'cette webcam est hors ligne pour le moment',
    'questa webcam al momento è offline',
    'esta webcam está desconectada ahora mismo',
  ],
  'Webcams need a network connection': [
    'Webcams brauchen eine Netzverbindung',
    'Les webcams nécessitent une connexion réseau',
    'Le webcam richiedono una connessione di rete',
    'Las webcams necesitan una conexión de red',
  ],
  'no picture at {time}': [
    'kein Bild um {time}',
    'pas d’image à {time}',
    'nessuna immagine alle {time}',
    'no hay imagen de las {time}',
  ],
  'Earlier today': ['Heute bisher', 'Plus tôt aujourd’hui', 'Oggi, fino a ora', 'Hoy, hasta ahora'],
  'Innsbruck time': [
    'Innsbrucker Zeit',
    'heure d’Innsbruck',
    'ora di Innsbruck',
    'hora de Innsbruck',
  ],
  'pictures from earlier today': [
    'Bilder von heute',
    'images d’aujourd’hui',
    'immagini di oggi',
    'imágenes de hoy',
  ],
  'one picture earlier': [
    'ein Bild früher',
    'image précédente',
    'immagine precedente',
    'imagen anterior',
  ],
  'one picture later': [
    'ein Bild später',
    'image suivante',
    'immagine successiva',
    'imagen siguiente',
  ],
  'larger picture, higher resolution': [
    'größeres Bild, höhere Auflösung',
    'image plus grande, meilleure résolution',
    'immagine più grande, risoluzione maggiore',
    'imagen más grande, mayor resolución',
  ],
  'smaller picture': [
    'kleineres Bild',
    'image plus petite',
    'immagine più piccola',
    'imagen más pequeña',
  ],
  'The wedge shows where each camera looks.': [
    'Der Keil zeigt, wohin jede Kamera schaut.',
    'Le secteur montre où regarde chaque caméra.',
    'Lo spicchio mostra dove guarda ogni telecamera.',
    'El sector muestra hacia dónde mira cada cámara.',
  ],
  'webcams are unavailable right now': [
    'Webcams sind gerade nicht verfügbar',
    'les webcams sont indisponibles pour le moment',
    'al momento le webcam non sono disponibili',
    'las webcams no están disponibles ahora mismo',
  ],
};
