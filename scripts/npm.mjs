// Runs npm from a script.
import { spawn } from 'node:child_process';

/**
 * On Windows it is a batch file, which takes a shell and one line.
 * @param {string[]} args Without blanks.
 * @param {import('node:child_process').StdioOptions} stdio
 */
export const runNpm = (args, stdio) =>
  process.platform === 'win32'
    ? spawn(['npm', ...args].join(' '), { shell: true, stdio })
    : spawn('npm', args, { stdio });
