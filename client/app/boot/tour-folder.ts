/** The application's folder when a path names a shared tour in it. */
export const tourBase = (path: string): string | undefined =>
  /^(.*\/)tour\/[^/]+\/?$/.exec(path)?.[1];
