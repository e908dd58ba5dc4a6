// Notes that a person draws on the map of a tour.
import type { Rows } from './row.ts';

/**
 * Supplies the labels, prompts and buttons for writing, editing and deleting a note, as English
 * keys with German, French, Italian and Spanish values in that order. Keys are case-sensitive, so
 * 'Note', 'note text' and 'note: {text}' are separate entries. Italian 'Note' is the plural and is
 * spelled like the English singular key, so a row has to be judged by its position and not by how
 * a word looks. The only brace is {text}, kept in all four columns. Apostrophes inside the
 * translations are the curly character, which cannot end the single-quoted string around them.
 */
export const tourNotes: Rows = {
  Note: ['Notiz', 'Note', 'Nota', 'Nota'],
  Notes: ['Notizen', 'Notes', 'Note', 'Notas'],
  'Note on this area': [
    'Notiz zu dieser Fläche',
    'Note sur cette zone',
    'Nota su quest’area',
    'Nota sobre esta zona',
  ],
  'Note on this line': [
    'Notiz zu dieser Linie',
    'Note sur cette ligne',
    'Nota su questa linea',
    'Nota sobre esta línea',
  ],
  'note text': ['Text der Notiz', 'texte de la note', 'testo della nota', 'texto de la nota'],
  "big rock field - avoid, stay skier's right": [
    'großes Blockfeld – rechts vorbei',
    'gros champ de blocs – passer à droite',
    'grande pietraia – tenersi a destra',
    'gran campo de bloques – pasar por la derecha',
  ],
  Delete: ['Löschen', 'Supprimer', 'Elimina', 'Borrar'],
  'Delete this note': [
    'Diese Notiz löschen',
    'Supprimer cette note',
    'Elimina questa nota',
    'Borrar esta nota',
  ],
  Cancel: ['Abbrechen', 'Annuler', 'Annulla', 'Cancelar'],
  Save: ['Speichern', 'Enregistrer', 'Salva', 'Guardar'],
  Edit: ['Bearbeiten', 'Modifier', 'Modifica', 'Editar'],
  'Edit or delete this note': [
    'Diese Notiz ändern oder löschen',
    'Modifier ou supprimer cette note',
    'Modifica o elimina questa nota',
    'Editar o borrar esta nota',
  ],
  'Shift + Enter for a new line, Esc to give up.': [
    'Shift + Eingabe: neue Zeile, Esc: abbrechen.',
    'Shift + Entrée pour une nouvelle ligne, Échap pour abandonner.',
    'Shift + Invio per una nuova riga, Esc per rinunciare.',
    'Shift + Intro para una línea nueva, Esc para dejarlo.',
  ],
  'Draw around or along what the note is about': [
    'Zeichne um das herum, worum es geht, oder daran entlang',
    'Dessine autour ou le long de ce dont il s’agit',
    'Disegna attorno o lungo ciò di cui si tratta',
    'Dibuja alrededor o a lo largo de lo que se trata',
  ],
  'note: {text}': ['Notiz: {text}', 'note : {text}', 'nota: {text}', 'nota: {text}'],
};
