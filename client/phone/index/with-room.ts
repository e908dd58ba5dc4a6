/** Automatic copies make room for what doesn't fit at first. */
export const withRoom = <Written>(
  write: () => Promise<Written>,
  makeRoom: () => Promise<unknown>,
): Promise<Written> =>
  write().catch(async () => {
    await makeRoom().catch(() => {});
    return write();
  });
