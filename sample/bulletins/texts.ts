// What the sample's services say, by the danger level of the day.
type ByLanguage = Readonly<Record<string, string>>;

/**
 * Both texts need the same languages, because translationsFile reads the list from hl and applies
 * it to act too. The type does not check this: ByLanguage accepts any keys, and a missing language
 * would only show as undefined.
 */
interface Said {
  /** Headline, and the most important sentence. */
  readonly hl: ByLanguage;
  readonly act: ByLanguage;
}

/**
 * Level 1 is absent on purpose of the type: callers have to branch before they look up, as
 * headline does by taking QUIET and translationsFile by leaving such situations out. The order of
 * the languages within hl carries over to the list of translated ones, so for an original in 'es'
 * that list reads de, en, fr, it.
 */
export const SAID: Readonly<Record<2 | 3 | 4, Said>> = {
  2: {
    hl: {
      de: 'Triebschnee in der Höhe beachten.',
      en: 'Watch for wind slabs at high altitude.',
      fr: 'Attention aux plaques à vent en altitude.',
      it: 'Attenzione alla neve ventata in quota.',
      es: 'Atención a las placas de viento en altura.',
    },
    act: {
      de: 'Einzelne Triebschneeansammlungen können von Wintersportlern ausgelöst werden.',
      en: 'Single wind slabs can be released by winter sport participants.',
      fr: 'Quelques plaques à vent peuvent être déclenchées par des pratiquants.',
      it: 'Singoli accumuli di neve ventata possono essere distaccati da escursionisti.',
      es: 'Algunas placas de viento pueden ser desencadenadas por esquiadores.',
    },
  },
  3: {
    hl: {
      de: 'Neuschnee und frischer Triebschnee sind die Hauptgefahr.',
      en: 'New snow and fresh wind slabs are the main danger.',
      fr: 'La neige fraîche et les plaques à vent récentes sont le danger principal.',
      it: 'La neve fresca e la neve ventata recente sono il pericolo principale.',
      es: 'La nieve reciente y las placas de viento frescas son el peligro principal.',
    },
    act: {
      de: 'Frische Triebschneeansammlungen können schon von einzelnen Wintersportlern ausgelöst werden.',
      en: 'Fresh wind slabs can be released by a single person.',
      fr: 'Les plaques à vent récentes peuvent être déclenchées par une seule personne.',
      it: 'La neve ventata recente può essere distaccata da un singolo escursionista.',
      es: 'Una sola persona puede desencadenar las placas de viento recientes.',
    },
  },
  4: {
    hl: {
      de: 'Große Gefahr: Viel Neuschnee mit Wind.',
      en: 'High danger: much new snow with wind.',
      fr: 'Danger fort : beaucoup de neige fraîche et du vent.',
      it: 'Pericolo forte: molta neve fresca con vento.',
      es: 'Peligro fuerte: mucha nieve reciente con viento.',
    },
    act: {
      de: 'Spontane Lawinen sind zu erwarten. Steiles Gelände meiden.',
      en: 'Natural avalanches are to be expected. Avoid steep terrain.',
      fr: 'Des avalanches spontanées sont à attendre. Éviter les pentes raides.',
      it: 'Sono da attendersi valanghe spontanee. Evitare i pendii ripidi.',
      es: 'Cabe esperar aludes espontáneos. Evitar el terreno inclinado.',
    },
  },
};

/**
 * A headline alone, without a second sentence, and so not of the type Said. It needs every
 * language that far-situations.ts can ask for, which are the same five as above; headline picks
 * from it by language, so their order has no effect here.
 */
export const QUIET = {
  de: 'Die Schneedecke ist allgemein stabil.',
  en: 'The snowpack is generally stable.',
  it: 'Il manto nevoso è in generale stabile.',
  fr: 'Manteau neigeux bien stabilisé dans l’ensemble.',
  es: 'Manto nivoso estable en general.',
} as const;
