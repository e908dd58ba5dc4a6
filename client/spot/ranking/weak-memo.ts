type Branch = WeakMap<object, unknown>;

/** Keeps one answer for each chain of objects, until any of them is gone. */
export function weakMemo<Value>() {
  const root: Branch = new WeakMap();
  return (chain: readonly object[], last: object, make: () => Value): Value => {
    let branch = root;
    for (const key of chain) {
      if (!branch.has(key)) branch.set(key, new WeakMap());
      branch = branch.get(key) as Branch;
    }
    if (!branch.has(last)) branch.set(last, make());
    return branch.get(last) as Value;
  };
}
