// Which of the snow and land cover made for nodes is still drawn, and which can never be drawn again.
import type { Texture } from 'three';
import type { NodeTexEntry } from '../node/node-textures.ts';
import type { SceneState } from './state.ts';

/** Names the day that all shown snow has to belong to. */
export function epochOf({ options: { cellSource } }: SceneState): string {
  const days = cellSource?.snowTiles?.days;
  return [cellSource?.fieldEpoch ?? 0, days?.A?.key ?? '', days?.B?.key ?? ''].join('|');
}

/** What nodes draw and what is remembered. The cache asks for each of its textures, so one list serves. */
function texturesInUse({ fields, nodes }: SceneState): ReadonlySet<Texture | null> {
  if (fields.inUse) return fields.inUse;
  const all = new Set<Texture | null>();
  for (const { mat } of nodes.values()) {
    const { fieldA, fieldB, fieldAP, fieldBP } = mat.uniforms;
    all.add(fieldA.value).add(fieldB.value).add(fieldAP.value).add(fieldBP.value);
  }
  for (const { texA, texB } of fields.memos.values()) all.add(texA).add(texB);
  fields.inUse = all;
  return all;
}

export function isFieldInUse(s: SceneState, { tex, key: entryKey }: NodeTexEntry): boolean {
  if (texturesInUse(s).has(tex)) return true;
  // One of a pair is kept until the other has come, or each would push the other out.
  const node = s.nodes.get(entryKey.slice(0, entryKey.indexOf('|')));
  return node?._needsFieldSync === true;
}

export function isLandcoverInUse(s: SceneState, { tex }: NodeTexEntry): boolean {
  for (const { mat } of s.nodes.values()) if (mat.uniforms.lcTex.value === tex) return true;
  return false;
}

/** Lets go of snow of another day, and of what newer snow has taken the place of. */
export function dropOldSnow(s: SceneState): void {
  const { textures, memos } = s.fields;
  const epoch = epochOf(s);
  for (const [nodeKey, memo] of memos) {
    if (memo.epoch === epoch) continue;
    memos.delete(nodeKey);
    s.fields.inUse = null;
  }
  const newest = new Map<string, number>();
  for (const { place, tex } of textures.map.values()) {
    newest.set(place, Math.max(tex.id, newest.get(place) ?? 0));
  }
  for (const [entryKey, entry] of textures.map) {
    const mayReturn = entry.epoch === epoch && newest.get(entry.place) === entry.tex.id;
    if (mayReturn || entry.uploading || texturesInUse(s).has(entry.tex)) continue;
    textures.delete(entryKey);
    entry.dispose();
  }
}
