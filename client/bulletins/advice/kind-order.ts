// How strongly a line warns.

const ORDER = ['avoid', 'caution', 'info'];

/** The strongest first; a kind that we do not know counts as "caution". */
export const kindRank = (kind: string | null | undefined) => {
  const rank = ORDER.indexOf(kind ?? '');
  return rank < 0 ? 1 : rank;
};
