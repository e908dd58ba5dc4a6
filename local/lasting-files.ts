// Tells an upload which files stay as they are under their addresses, so that nobody need ask for them again.
import { PUBLISHED } from '../client/core/published.ts';

/** As rclone's filters have it; they, too, go by the first pattern that fits. */
function globOf(address: string): string {
  return address.replace(/\{(.+?)\}/g, (_, name) => {
    if (name === '...') return '**';
    return name.includes('|') ? `{${name.replaceAll('|', ',')}}` : '*';
  });
}

/** The build's code bears its content's mark in its names. What no pattern knows may change. */
export const lastingFiles = [
  '+ /js/**',
  ...PUBLISHED.map(
    ([address, content]) => `${content === 'stays' ? '+' : '-'} /${globOf(address)}`,
  ),
  '- *',
].join('\n');
