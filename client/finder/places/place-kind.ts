// What kinds of places the tour network knows, in words. Pure.

const LABELS: Readonly<Record<string, string>> = {
  connection: 'Connection',
  hut: 'Hut',
  summit: 'Summit',
  pass: 'Pass',
  parking: 'Car park',
  bus: 'Bus stop',
  train: 'Train station',
  lift_bottom: 'Lift bottom',
  lift_top: 'Lift top',
  area: 'Start area',
  valley: 'Valley',
  depot: 'Ski depot',
  fork: 'junction',
};

/** English, for the caller to translate. Any other kind is its own word. */
export const kindLabel = (kind: string): string =>
  Object.hasOwn(LABELS, kind) ? (LABELS[kind] as string) : kind;

export const hasKindLabel = (kind: string): boolean => Object.hasOwn(LABELS, kind);

/** A place's id begins with it. */
export const kindOfId = (id: string): string => (id.includes(':') ? (id.split(':')[0] ?? '') : '');
