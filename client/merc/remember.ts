/** Puts a value into a map that keeps only its newest keys. */
export function remember<Value>(map: Map<string, Value>, key: string, value: Value, limit = 4096) {
  map.delete(key);
  map.set(key, value);
  if (map.size > limit) map.delete(map.keys().next().value as string);
}
