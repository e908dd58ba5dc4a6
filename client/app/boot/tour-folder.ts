/** The application's folder when a path names a shared tour in it. With two slashes in front it would name a host. */
export const tourBase = (path: string): string | undefined =>
  /^(.*\/)tour\/[^/]+\/?$/.exec(path.replace(/^\/+/, '/'))?.[1];
