/**
 * Browsers may remember for as long as the page lives that a module could not be read. Their message names
 * its address, so a second try can ask under another one.
 */
export async function loadModule<Module>(load: () => Promise<Module>): Promise<Module> {
  try {
    return await load();
  } catch (error) {
    const [address] = /https?:\/\/[^\s'"?]+/.exec(String(error)) ?? [];
    if (!address) throw error;
    return import(/* @vite-ignore */ `${address}?again=${Date.now()}`) as Promise<Module>;
  }
}
