// Whether the page may ask for the position without its user being asked in turn.

export interface Leave {
  /** A position has come: they have allowed it. */
  noteFix(): Promise<void>;
  /** They had allowed it for a time only, or have thought better of it. */
  isOver(): boolean;
}

export function watchLeave(permissions: Permissions | undefined = navigator.permissions): Leave {
  let status: PermissionStatus | undefined;
  /** Some browsers call what their user has allowed "prompt" all along: that tells nothing. */
  let wasGranted = false;
  return {
    async noteFix() {
      status ??= await permissions?.query({ name: 'geolocation' }).catch(() => undefined);
      wasGranted ||= status?.state === 'granted';
    },
    isOver: () => wasGranted && status?.state !== 'granted',
  };
}
