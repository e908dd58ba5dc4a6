// How an answer tells that it is a copy from the device, and when the network last gave or confirmed it.

export interface CopyMarks {
  /** It stands in for a network that did not answer. */
  readonly fromSWCache: boolean;
  /** The phone app gave it, which looks for news after it has answered. */
  readonly fromOffline: boolean;
}

const SAVED_AT = 'x-velmora-saved';

/** On a copy that stands in for another file: the address of its own. */
export const FILE_MARK = 'x-velmora-file';

export const marksOf = (headers: Headers | undefined): CopyMarks => ({
  fromSWCache: headers?.get('x-from-sw-cache') === '1',
  fromOffline: headers?.get('x-velmora-offline') === '1',
});

/** It came from the device, and tells nothing of the link. */
export const isCopy = (headers: Headers | undefined): boolean => {
  const { fromSWCache, fromOffline } = marksOf(headers);
  return fromSWCache || fromOffline;
};

/** In milliseconds since 1970, as everywhere. */
export const savedMark = (ms: number): Readonly<Record<string, string>> => ({
  [SAVED_AT]: String(ms),
});

/** 0 where nobody knows. */
export const savedAtOf = (headers: Headers | undefined): number =>
  Number(headers?.get(SAVED_AT)) || 0;
