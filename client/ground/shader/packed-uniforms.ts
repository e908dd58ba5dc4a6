// Uniforms whose numbers lie side by side in one array, which costs as much to send as a single number. So do their
// textures: hundreds of nodes are looked through in each frame, and each object on the way costs a wait for memory.
//
// In the shader each name becomes a `#define`: nothing else there, no variable and no member, may bear it.
import type { IUniform, Texture, Vector4 } from 'three';
import type { UniformRow } from './terrain-uniforms.ts';

const LANES = 'xyzw';
const SIZES: Readonly<Partial<Record<UniformRow['glsl'], number>>> = {
  float: 1,
  vec2: 2,
  vec3: 3,
  vec4: 4,
};

type Table = Readonly<Record<string, UniformRow>>;
type Vector = Pick<Vector4, 'x' | 'y' | 'z' | 'w'>;

/** What the ground's code uses of a vector, over numbers of the array. */
class PackedVector {
  readonly #values: Float32Array;
  readonly #at: number;
  readonly #size: number;

  constructor(values: Float32Array, at: number, size: number) {
    this.#values = values;
    this.#at = at;
    this.#size = size;
  }

  get x(): number {
    return this.#values[this.#at];
  }

  get y(): number {
    return this.#values[this.#at + 1];
  }

  get z(): number {
    return this.#values[this.#at + 2];
  }

  get w(): number {
    return this.#values[this.#at + 3];
  }

  set(x: number, y: number, z = 0, w = 0): this {
    const values = this.#values;
    const at = this.#at;
    values[at] = x;
    values[at + 1] = y;
    if (this.#size > 2) values[at + 2] = z;
    if (this.#size > 3) values[at + 3] = w;
    return this;
  }

  copy({ x, y, z, w }: Vector): this {
    return this.set(x, y, z, w);
  }

  /** As the GPU will have them. */
  equals({ x, y, z, w }: Vector): boolean {
    const values = [x, y, z, w];
    for (let lane = 0; lane < this.#size; lane++) {
      if (this.#values[this.#at + lane] !== Math.fround(values[lane])) return false;
    }
    return true;
  }
}

class PackedValue<Value> implements IUniform<Value> {
  readonly #values: { [at: number]: Value };
  readonly #at: number;

  constructor(values: { [at: number]: Value }, at: number) {
    this.#values = values;
    this.#at = at;
  }

  get value(): Value {
    return this.#values[this.#at];
  }

  set value(value: Value) {
    this.#values[this.#at] = value;
  }
}

export interface PackedUniforms {
  /** By name, and all numbers under the array's. */
  readonly uniforms: Record<string, IUniform>;
  readonly values: Float32Array;
  /** In the order of `samplers`. */
  readonly textures: readonly Texture[];
}

interface Place {
  readonly name: string;
  readonly size: number;
  /** Of the first number in the array. */
  readonly at: number;
}

export class PackedTable {
  /** Declares them all by their names. */
  readonly glsl: string;
  readonly samplers: readonly string[];
  readonly #name: string;
  readonly #table: Table;
  readonly #places: Place[] = [];
  /** First values. */
  readonly #start: Float32Array;

  /** `name` is the array's in the shader. */
  constructor(name: string, table: Table) {
    this.#name = name;
    this.#table = table;
    const sizeOf = (each: string) => SIZES[table[each].glsl] ?? 0;
    // The large ones first: small ones fill what is left of a vector.
    const names = Object.keys(table).sort((a, b) => sizeOf(b) - sizeOf(a));
    const used: number[] = [];
    const lines: string[] = [];
    const samplers: string[] = [];
    for (const each of names) {
      const size = sizeOf(each);
      if (!size) {
        samplers.push(each);
        lines.push(`uniform ${table[each].glsl} ${each};`);
        continue;
      }
      let vector = used.findIndex((taken) => taken + size <= LANES.length);
      if (vector < 0) vector = used.push(0) - 1;
      const lanes = LANES.slice(used[vector], used[vector] + size);
      lines.push(`#define ${each} ${name}[${vector}].${lanes}`);
      this.#places.push({ name: each, size, at: LANES.length * vector + used[vector] });
      used[vector] += size;
    }
    this.samplers = samplers;
    this.#start = new Float32Array(LANES.length * used.length);
    for (const { name: each, size, at } of this.#places) {
      const start = table[each].start();
      if (size === 1) this.#start[at] = start as number;
      else new PackedVector(this.#start, at, size).copy(start as Vector);
    }
    this.glsl = [`uniform vec4 ${name}[${used.length}];`, ...lines].join('\n');
  }

  /** New uniforms with their first values. */
  make(): PackedUniforms {
    const values = this.#start.slice();
    const textures = this.samplers.map((name) => this.#table[name].start() as Texture);
    const uniforms: Record<string, IUniform> = { [this.#name]: { value: values } };
    for (const { name, size, at } of this.#places) {
      uniforms[name] =
        size === 1 ? new PackedValue(values, at) : { value: new PackedVector(values, at, size) };
    }
    for (const [i, name] of this.samplers.entries()) uniforms[name] = new PackedValue(textures, i);
    return { uniforms, values, textures };
  }
}
