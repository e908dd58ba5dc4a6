// Looks through the file that names a deployment's outside services, before a build trusts it.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';

/** The record as code, so that the compiler holds it to the type that the page's own code has of it. */
const AS_CODE = '.cache/services.ts';
/** Comes after the record, so that errors name the file's own lines. */
const TYPED = "satisfies Services;\nimport type { Services } from '../client/core/services.ts';\n";
const FLAGS = ['--ignoreConfig', '--noEmit', '--allowImportingTsExtensions', '--pretty', 'false'];

/** What is wrong with it, such as a name that no service has; empty when nothing is. @param {string} file */
export function faultsOf(file) {
  let text = '';
  try {
    text = readFileSync(file, 'utf8');
    JSON.parse(text);
  } catch (error) {
    return `${file}: ${/** @type {Error} */ (error).message}`;
  }
  mkdirSync('.cache', { recursive: true });
  writeFileSync(AS_CODE, `(${text}) ${TYPED}`);
  const compiler = 'node_modules/typescript/bin/tsc';
  const { stdout } = spawnSync(process.execPath, [compiler, ...FLAGS, AS_CODE], {
    encoding: 'utf8',
  });
  return stdout.replaceAll(AS_CODE, file).trim();
}
