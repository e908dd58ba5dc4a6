// What people wrote of the sample's tours, and the pictures that they took there.

export interface TourNotes {
  /** By language. Paragraphs are separated by blank lines. */
  readonly text?: Readonly<Partial<Record<'de' | 'en' | 'it', string>>>;
  /**
   * One string for all languages, unlike `text`, so there is no place here for a translation: what
   * stands here is German, also beside an English text. It holds practical advice on gear and
   * safety, such as where crampons are needed, and has no rule about paragraphs. Like the other
   * fields it may be absent, so whoever reads it has to allow for undefined.
   */
  readonly remarks?: string;
  /** A way down that a text tells of and nobody has drawn. */
  readonly described?: string;
  /** A way down that names a connection which the network has lost. */
  readonly broken?: string;
  /** Title and author. */
  readonly photos?: readonly (readonly [title: string, author: string])[];
}

/**
 * Keyed by the tour's name, spelled with its umlauts and spaces; since any string is a valid key
 * for the type, the compiler won't notice a misspelled one. An entry fills in just the fields it
 * needs: the last one has `broken` and nothing else, and several texts exist in German alone. Line
 * breaks and spaces inside the backticks belong to the text. That is why the second paragraphs
 * start at the left margin and why the line between two paragraphs must stay quite empty. In
 * `photos` the title comes first and then the author, both plain strings, so swapped ones would
 * still compile.
 */
export const TOUR_NOTES: Readonly<Record<string, TourNotes>> = {
  Zuckerhütl: {
    text: {
      de: `Der höchste Stubaier, und mit der Gondel zum Eisgrat ein kurzer Aufstieg. Vom Gaiskarferner quert man zum Pfaffensattel und lässt dort die Ski stehen: Die letzten hundert Höhenmeter sind bis 45 Grad steil und im Frühjahr oft blank.

Zurück zum Skigebiet ist die bequeme Lösung. Schöner ist die Abfahrt über den Sulzenauferner nach Ranalt, oben weit und flach genug für alle, unter der Alm ein enger Graben, der viel Schnee braucht.`,
      en: `The highest of the Stubai Alps, and a short climb thanks to the gondola. Skis stay at the Pfaffensattel; the last hundred metres are up to 45 degrees steep and often icy in spring.`,
    },
    remarks: 'Steigeisen und Pickel ab dem Pfaffensattel. Auf den Gletschern anseilen.',
    described: 'Pfaffenferner',
    photos: [
      ['Die letzten Meter zum Gipfel', 'Lena Auer'],
      ['Blick vom Pfaffensattel nach Süden', 'Jonas Platzer'],
      ['Abfahrt über den Sulzenauferner', 'Lena Auer'],
    ],
  },
  Wildspitze: {
    text: {
      de: `Von Vent mit den Liften nach Stablein, dann in einer langen Querung zur Breslauer Hütte. Dahinter wird es ernst: Das Mitterkarjoch ist steil und verlangt sichere Verhältnisse. Vom Skidepot geht es über den Südgrat zu Fuß zum Gipfel.

Die meisten fahren ab, wie sie gekommen sind. Wer die Überschreitung nach Mittelberg plant, braucht einen zweiten Wagen oder den Bus.`,
    },
  },
  Habicht: {
    text: {
      de: `Lang, steil und selten ganz sicher: Der Habicht ist eine Tour für den späten Winter. Früh aufbrechen, denn die Osthänge über Gschnitz bekommen die erste Sonne.`,
    },
    photos: [['Osthang im ersten Licht', 'Miriam Steiner']],
  },
  Schrankogel: {
    text: {
      de: `Über die Amberger Hütte in zwei Etappen oder an einem langen Tag. Der Gipfelgrat ist kurz, aber ausgesetzt.`,
      it: `Dalla Amberger Hütte in due tappe, oppure in una lunga giornata. La cresta finale è breve ma esposta.`,
    },
    photos: [
      ['Am Schwarzenbergferner', 'Paul Neuner'],
      ['Gipfelgrat', 'Paul Neuner'],
    ],
  },
  'Wilder Freiger': {
    text: {
      de: `Fast 2000 Höhenmeter ohne Lift, dafür eine der großen Abfahrten der Stubaier. Im Graben unter der Sulzenau ist die Spur oft vereist.`,
    },
  },
  Hochfirst: {
    text: {
      de: `Von Obergurgl durch das Rotmoostal. Der Gipfelhang zeigt nach Norden und hält den Pulver lang, aber auch den Triebschnee.`,
    },
  },
  Botzer: {
    text: {
      it: `Gita lunga e solitaria dalla val Ridanna, con un ghiacciaio ampio e una cima panoramica.`,
      de: `Lange, einsame Tour aus dem Ridnauntal über einen weiten Gletscher.`,
    },
  },
  Feuersteinrunde: {
    text: {
      de: `Runde über zwei Gipfel: hinauf zum Feuerstein, hinüber zur Aglsspitze und durch ein anderes Kar hinab nach Innerpflersch. Beide Übergänge sind der Sonne ausgesetzt.`,
    },
  },
  'Windacher Daunkogel': { broken: 'Windachferner' },
};
