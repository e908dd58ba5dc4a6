/** Members that compute their values go on doing so. */
export function add<Target extends object>(target: Target, ...shares: Partial<Target>[]): void {
  for (const share of shares) {
    Object.defineProperties(target, Object.getOwnPropertyDescriptors(share));
  }
}
