/** German as written in Austria, French, Italian, Spanish; each with the placeholders of its key. */
export type Row = readonly [de: string, fr: string, it: string, es: string];
export type Rows = Readonly<Record<string, Row>>;

export const TRANSLATIONS = ['de', 'fr', 'it', 'es'] as const satisfies Row;
