// Finds which pieces of lines belong together by where they end. Pure.

/** Metres. */
type Place = readonly [x: number, y: number];

interface End {
  readonly piece: number;
  readonly place: Place;
}

/**
 * Pieces by their places in the list: together are those of which an end lies within `joinM` of another's, directly
 * or by others between them.
 */
export function joinedPieces(pieces: readonly (readonly Place[])[], joinM: number): number[][] {
  const parent = [...pieces.keys()];
  const rootOf = (piece: number) => {
    let root = piece;
    while (parent[root] !== root) root = parent[root] = parent[parent[root] as number] as number;
    return root;
  };
  const cells = new Map<string, End[]>();
  const side = Math.max(joinM, 1);
  const ends = pieces.flatMap((places, piece) => places.map((place): End => ({ piece, place })));
  for (const end of ends) {
    const [x, y] = end.place;
    const [column, row] = [Math.floor(x / side), Math.floor(y / side)];
    const near = [-1, 0, 1].flatMap((dx) =>
      [-1, 0, 1].flatMap((dy) => cells.get(`${column + dx}/${row + dy}`) ?? []),
    );
    for (const { piece, place } of near) {
      if (Math.hypot(place[0] - x, place[1] - y) <= joinM)
        parent[rootOf(piece)] = rootOf(end.piece);
    }
    const key = `${column}/${row}`;
    cells.set(key, [...(cells.get(key) ?? []), end]);
  }
  const groups = new Map<number, number[]>();
  for (const piece of pieces.keys()) {
    const root = rootOf(piece);
    groups.set(root, [...(groups.get(root) ?? []), piece]);
  }
  return [...groups.values()];
}
