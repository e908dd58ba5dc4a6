// npm run types: checks each part of the code against its own library, side by side.
import { spawn } from 'node:child_process';
import { readdirSync } from 'node:fs';

const configs = readdirSync('.').filter(
  (name) => /^tsconfig.*\.json$/.test(name) && name !== 'tsconfig.base.json',
);
const codes = await Promise.all(
  configs.map(
    (config) =>
      new Promise((resolve) => {
        const compiler = 'node_modules/typescript/bin/tsc';
        const child = spawn(process.execPath, [compiler, '-p', config], { stdio: 'inherit' });
        child.on('close', resolve);
      }),
  ),
);
process.exitCode = codes.every((code) => code === 0) ? 0 : 1;
