// This folder runs as TypeScript and, compiled, as WebAssembly, where numbers have a width.
declare type i32 = number;
declare type f64 = number;
declare type f32 = number;
