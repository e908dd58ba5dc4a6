// Serves a blank page, and the modules that tests run in it. Each comes in one file with all that it imports: every
// test starts with an empty cache, and would ask for hundreds.
import { readFile } from 'node:fs/promises';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname } from 'node:path';
import { build, type Plugin, type Rollup } from 'vite';
import { css } from '../local/styles.ts';

const PAGE = '/e2e/lab.html';
const TYPES: Readonly<Record<string, string>> = {
  '.ts': 'text/javascript',
  '.js': 'text/javascript',
  '.wasm': 'application/wasm',
};

/** Styles take effect as the module that imports them runs. */
const stylesInCode: Plugin = {
  name: 'styles-in-code',
  enforce: 'pre',
  async resolveId(id, importer) {
    if (!id.endsWith('.css') || !importer) return null;
    const found = await this.resolve(id, importer, { skipSelf: true });
    return found && `\0${found.id}.js`;
  },
  load(id) {
    if (!id.endsWith('.css.js')) return null;
    return `import css from ${JSON.stringify(`${id.slice(1, -3)}?inline`)};
      document.head.append(Object.assign(document.createElement('style'), { textContent: css }));`;
  },
};

/** Side by side, as in the real site. */
const NAMES = {
  chunkFileNames: '[name]-[hash].js',
  assetFileNames: '[name]-[hash][extname]',
};

async function bundle(entry: string) {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    base: './',
    publicDir: false,
    css,
    plugins: [stylesInCode],
    worker: {
      format: 'es',
      rollupOptions: { output: { ...NAMES, entryFileNames: NAMES.chunkFileNames } },
    },
    build: {
      write: false,
      minify: false,
      target: 'esnext',
      modulePreload: false,
      assetsInlineLimit: 0,
      rollupOptions: {
        input: entry,
        preserveEntrySignatures: 'strict',
        output: { ...NAMES, entryFileNames: encodeURIComponent(entry) },
      },
    },
  })) as Rollup.RollupOutput;
  return output;
}

/** `siteAddress` is asked for once a test wants the real site. */
export async function startLab(siteAddress: () => Promise<string>) {
  const files = new Map<string, string | Uint8Array>();
  const bundles = new Map<string, Promise<void>>();
  const makeFile = async (entry: string) => {
    for (const file of await bundle(entry)) {
      files.set(decodeURIComponent(file.fileName), file.type === 'chunk' ? file.code : file.source);
    }
  };
  const read = async (path: string) => {
    if (path === PAGE) return readFile(`.${PAGE}`);
    if (path === '/site-address') return siteAddress();
    // All lie one folder below the page, as the real site's code does.
    const name = decodeURIComponent(path.replace('/modules/', ''));
    if (name.endsWith('.page.ts')) {
      if (!bundles.has(name)) bundles.set(name, makeFile(name));
      await bundles.get(name);
    }
    return files.get(name);
  };
  const answer: RequestListener = ({ url = '' }, response) => {
    const [path = ''] = url.split('?');
    read(path).then(
      (content) => {
        if (content === undefined) return response.writeHead(404).end();
        const type = path === PAGE ? 'text/html' : TYPES[extname(path)];
        return response.writeHead(200, type ? { 'content-type': type } : {}).end(content);
      },
      (error) => {
        console.error(error);
        response.writeHead(500).end(String(error));
      },
    );
  };
  const server = createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
