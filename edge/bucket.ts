// The few operations of an object storage that the handler uses, as the platform's binding has them.

export interface StoredObject {
  /** Changes with each write. */
  readonly httpEtag: string;
  /** Stored beside the object and never served. */
  readonly customMetadata?: Readonly<Record<string, string>>;
  text(): Promise<string>;
  readonly body: ReadableStream<Uint8Array>;
}

export interface HttpMetadata {
  contentType?: string;
  contentEncoding?: string;
  cacheControl?: string;
}

export interface ObjectPage {
  objects: { key: string }[];
  truncated: boolean;
  cursor?: string;
}

export interface Bucket {
  get(key: string): Promise<StoredObject | null>;
  /** Null when `onlyIf`, the conditional headers of HTTP, kept it from being stored. */
  put(
    key: string,
    value: string,
    options?: {
      httpMetadata?: HttpMetadata;
      customMetadata?: Readonly<Record<string, string>>;
      onlyIf?: Headers;
    },
  ): Promise<unknown>;
  list(options: { prefix?: string; limit?: number; cursor?: string }): Promise<ObjectPage>;
}
