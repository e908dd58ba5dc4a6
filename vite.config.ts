// Builds the page. It also runs one folder deeper (under tour/), in a phone shell and as a former
// build, so that nothing in its markup may be fetched by an address that the parser finds by itself:
// styles and the first scripts stand in the page, and a script asks for the code.
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { gzipSync } from 'node:zlib';
import { build, defineConfig, type Plugin, type Rollup, runnerImport } from 'vite';
import { TRANSLATIONS } from './client/core/language/messages/row.ts';
import { withSiteNames } from './client/core/site.ts';
import { appFiles } from './local/app-files.ts';
import { lastingFiles } from './local/lasting-files.ts';
import { withServices } from './local/services-record.ts';
import { css } from './local/styles.ts';

/** Newest features that the code may use as they are. */
const TARGET = 'es2024';

/**
 * Most of their functions run before the first picture, so the browser compiles them as the files come, on
 * threads of their own, and not one by one while the page starts.
 */
const COMPILED_AT_ONCE = ['first', 'three'];

/** A file that names a deployment's outside services; the local site puts its own into the page. */
const { SERVICES } = process.env;

/** The page's code and its workers', with the files that both read. */
const OUTPUT = {
  /** What we build on asks for its licence to go along. */
  comments: { legal: true },
  entryFileNames: 'js/[name]-[hash].js',
  chunkFileNames: 'js/[name]-[hash].js',
  assetFileNames: 'js/[name]-[hash][extname]',
};

/** One classic script, with all that it imports. Its files are watched like the page's own. */
async function bundleScript(
  watcher: Pick<Rollup.PluginContext, 'addWatchFile'>,
  file: string,
): Promise<string> {
  const result = (await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: {
      write: false,
      target: TARGET,
      rollupOptions: { input: file, output: { format: 'iife' } },
    },
  })) as Rollup.RollupOutput;
  const { code, moduleIds } = result.output[0];
  for (const id of moduleIds) watcher.addWatchFile(id);
  return code.trim();
}

/** A chunk, and all that it needs before it can run. */
function withImports(bundle: Rollup.OutputBundle, name: string, found = new Set<string>()) {
  const chunk = bundle[name];
  if (chunk?.type === 'chunk' && !found.has(name)) {
    found.add(name);
    for (const each of chunk.imports) withImports(bundle, each, found);
  }
  return found;
}

/**
 * A wrong guess at the language costs a moment or a file, no more. The phone app's workers start when the part is there
 * that reads its copies.
 */
const preloads = (modules: readonly string[], bytes: readonly number[], worker: string) => `{
codeBytes = ${JSON.stringify(Object.fromEntries(modules.map((name, i) => [name, bytes[i]])))};
const preload = (link) => document.head.append(Object.assign(document.createElement('link'), link));
for (const href in codeBytes) preload({ rel: 'modulepreload', href });
let language = navigator.language;
try { language = localStorage['brelkan.language'] || language } catch {}
const texts = document.querySelector('meta[name=texts][lang="' + language.slice(0, 2) + '"]');
if (texts) preload({ rel: 'preload', as: 'fetch', crossOrigin: '', href: texts.content });
if (!globalThis.phoneShell && !location.search.includes('native_debug')) {
  decodeWorker = new Worker('${worker}', { type: 'module' });
  decodeWorker.onerror = () => (decodeWorker = undefined);
}
}`;

const textFiles = (bundle: Rollup.OutputBundle) =>
  TRANSLATIONS.flatMap((language) =>
    ['texts', 'later-texts'].map((use) => {
      const file = Object.values(bundle).find(({ name }) => name === `${use}-${language}.json`);
      return `<meta name="${use}" lang="${language}" content="${file?.fileName}">`;
    }),
  ).join('\n');

/** Safari looks for a page's own imports beside the page, also where it has a base. */
const fromBase = (file: string) => `new URL('${file}', document.baseURI)`;

const inScript = (code: string) => `<script>${code.replaceAll('</script', '<\\/script')}</script>`;

const TABLE = 'client/core/language/messages.ts';

const QUOTES = /["'`]/;

/** Whether a text stands in the page's own markup, or as a string in code. */
function finderIn(markup: string, code: string): (text: string) => boolean {
  const words = markup.replace(/\s+/g, ' ').replaceAll('&amp;', '&');
  const quoted = new Set(code.split(QUOTES));
  return (text) =>
    quoted.has(text) || words.includes(text) || (QUOTES.test(text) && code.includes(text));
}

/** Two files for each language, of the table that has them all side by side: what the first modules say, and all else. */
function languageFiles(): Plugin {
  const texts = new Map<string, Readonly<Record<string, string>>>();
  return {
    name: 'language-files',
    async buildStart() {
      const { module, dependencies } = await runnerImport<{
        textsIn(language: string): Readonly<Record<string, string>>;
      }>(`./${TABLE}`);
      for (const file of [TABLE, ...dependencies]) this.addWatchFile(resolve(file));
      for (const language of TRANSLATIONS) texts.set(language, module.textsIn(language));
    },
    generateBundle(_, bundle) {
      const entry = Object.values(bundle).find((file) => file.type === 'chunk' && file.isEntry);
      const code = [...withImports(bundle, entry?.fileName ?? '')].map((name) => {
        const file = bundle[name];
        return file?.type === 'chunk' ? file.code : '';
      });
      const page = withSiteNames(readFileSync('client/index.html', 'utf8'));
      const isFirst = finderIn(page, code.join('\n'));
      for (const [language, all] of texts) {
        const rows = Object.entries(all);
        const files = { texts: true, 'later-texts': false };
        for (const [use, isForStart] of Object.entries(files)) {
          const own = rows.filter(([text]) => isFirst(text) === isForStart);
          const source = JSON.stringify(Object.fromEntries(own));
          this.emitFile({ type: 'asset', name: `${use}-${language}.json`, source });
        }
      }
    },
  };
}

/** It serves the folder that it lies in, so that it stands beside the page and always bears the same name. */
function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    async buildStart() {
      const source = await bundleScript(this, resolve('client/sw.ts'));
      this.emitFile({ type: 'asset', fileName: 'sw.js', source });
    },
  };
}

/**
 * All materials of the page bring shaders of their own. Those of three.js's materials are a fifth of its code, and
 * of their pieces it puts only this one before the page's shaders.
 */
const THREE_SHADER = 'colorspace_pars_fragment';

function withoutThreeShaders(): Plugin {
  return {
    name: 'without-three-shaders',
    transform(code, id) {
      if (!id.includes('/node_modules/') && /\bnew (?!Shader|RawShader)\w+Material\b/.test(code)) {
        this.error('The page leaves out the shaders of three.js, which this material needs.');
      }
      if (!id.endsWith('/three.module.js')) return null;
      const [pieces, rest] = code.split('const ShaderChunk = ');
      if (!rest) this.error('three.js has its shaders in another place.');
      const emptied = pieces.replace(/^(var|const) ([\w$]+) = ".+";$/gm, (line, kind, name) =>
        name === THREE_SHADER ? line : `${kind} ${name} = '';`,
      );
      // Copying their uniforms is a good part of what it does as it starts.
      const plain = rest.replace(/mergeUniforms\( \[.*?\] \)/gs, '{}');
      return { code: `${emptied}const ShaderChunk = ${plain}`, map: null };
    },
  };
}

/** A module that a weak link has cut short runs under another address: see client/core/load-module.ts. */
function movableModules(): Plugin {
  return {
    name: 'movable-modules',
    generateBundle(_, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type !== 'chunk') continue;
        file.code = file.code.replace(
          /\bimport\(`\.\/([\w-]+\.js)`\)/g,
          'import(globalThis.movedModules?.[`$1`]??`./$1`)',
        );
      }
    },
  };
}

/**
 * A second lock behind the escaping of texts: markup that slips through it runs no script. It is an element, since the
 * phone app's copy comes without headers, and binds what stands after it: the app's own script comes first in the head.
 */
function withScriptPolicy(page: string): string {
  const scripts = page.matchAll(/<script(?: type="module")?>(.*?)<\/script>/gs);
  const hashes = Array.from(scripts, ([, code = '']) => {
    const hash = createHash('sha256').update(code).digest('base64');
    return `'sha256-${hash}'`;
  });
  // Parts that a weak link has cut short run from `blob:` (client/core/load-module.ts).
  const allowed = ["'self'", 'blob:', "'wasm-unsafe-eval'", ...hashes].join(' ');
  return page.replace(
    '<meta charset="utf-8">',
    (meta) =>
      `${meta}\n<meta http-equiv="Content-Security-Policy" content="script-src ${allowed}">`,
  );
}

/** See client/later-styles.css. */
const LATER_STYLES = /#laterStyles\s*\{[^}]*\}/;

function standAlonePage(): Plugin {
  let buildId = '';
  const scripts = new Map<string, string>();
  return {
    name: 'stand-alone-page',
    async buildStart() {
      const page = readFileSync('client/index.html', 'utf8');
      for (const [, file = ''] of page.matchAll(/<script data-boot="(\S+\.ts)">/g)) {
        scripts.set(file, await bundleScript(this, resolve('client', file)));
      }
    },
    transformIndexHtml: {
      order: 'post',
      handler(html, { bundle, chunk }) {
        if (!bundle || !chunk) return html;
        const styles = Object.values(bundle).filter(({ fileName }) => fileName.endsWith('.css'));
        const css = styles.map((each) => {
          delete bundle[each.fileName];
          return String((each as Rollup.OutputAsset).source).replace(
            /url\((["']?)\.\//g,
            'url($1js/',
          );
        });
        const [early, later] = css.join('').split(LATER_STYLES);
        if (!later) this.error('No styles follow those that the page starts with.');
        const modules = [...withImports(bundle, chunk.fileName)];
        const sizes = modules.map((name) => {
          const file = bundle[name];
          return file?.type === 'chunk' ? gzipSync(file.code).length : 0;
        });
        const worker = Object.keys(bundle).find((name) => name.includes('/nq-worker-'));
        if (!worker)
          this.error('The page starts its first decode worker by name, and there is none.');
        scripts.set('preloads', preloads(modules, sizes, worker));
        const page = withSiteNames(html)
          .replace(/\s*<script type="module"[^>]*><\/script>/g, '')
          .replace(/\s*<link rel="(modulepreload|stylesheet)"[^>]*>/g, '')
          .replace(/<script data-boot="(\S+)"><\/script>/g, (_, name) =>
            inScript(scripts.get(name)!),
          )
          .replace('<!-- texts -->', textFiles(bundle))
          .replace('</head>', () => `<style>${early}</style>\n</head>`)
          // Read once the loading screen goes, they come after its markup.
          .replace(
            '</body>',
            () =>
              `<template id="laterStyles"><style>${later}</style></template>\n<script type="module">import(${fromBase(chunk.fileName)}).then(codeHasCome, tellMissingCode)</script>\n</body>`,
          );
        const served = withScriptPolicy(
          SERVICES ? withServices(page, JSON.parse(readFileSync(SERVICES, 'utf8'))) : page,
        );
        // The code's file names carry its hashes, so that the page's own text tells builds apart.
        buildId = createHash('sha256').update(served).digest('hex').slice(0, 12);
        return served.replace('<meta name="build" content="dev">', (meta) =>
          meta.replace('dev', buildId),
        );
      },
    },
    generateBundle: {
      order: 'post',
      handler(_, bundle) {
        const ship = (fileName: string, source: string | Uint8Array) =>
          this.emitFile({ type: 'asset', fileName, source });
        for (const file of Object.values(bundle)) {
          if (file.type === 'chunk' && COMPILED_AT_ONCE.includes(file.name)) {
            file.code = `//# allFunctionsCalledOnLoad\n${file.code}`;
          }
        }
        for (const name of readdirSync('icons')) {
          if (name.startsWith('.')) continue; // file managers leave such files, which the site never answers
          ship(`icons/${name}`, readFileSync(join('icons', name)));
        }
        for (const name of ['borders.json', 'borders_admin1.json']) {
          ship(`places/${name}`, readFileSync(join('client/places/borders', name)));
        }
        ship(
          'manifest.webmanifest',
          withSiteNames(readFileSync('client/manifest.webmanifest', 'utf8')),
        );
        const built = `${new Date().toISOString().slice(0, 16).replace('T', ' ')} UTC`;
        ship('build.json', JSON.stringify({ id: buildId, built }));
      },
    },
    writeBundle({ dir = '' }, bundle) {
      const files = appFiles(dir, Object.keys(bundle));
      writeFileSync(join(dir, 'app-files.json'), JSON.stringify({ id: buildId, files }));
      writeFileSync('.cache/lasting-files.txt', lastingFiles);
    },
  };
}

export default defineConfig({
  root: 'client',
  base: './',
  publicDir: false,
  logLevel: 'warn',
  css,
  plugins: [
    languageFiles(),
    withoutThreeShaders(),
    serviceWorker(),
    movableModules(),
    standAlonePage(),
  ],
  worker: {
    format: 'es',
    plugins: () => [movableModules()],
    rollupOptions: { output: OUTPUT },
  },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: TARGET,
    modulePreload: false,
    cssCodeSplit: false,
    assetsInlineLimit: 0,
    // Kilobytes before compression. What is not needed until the first snow is a chunk of its own.
    chunkSizeWarningLimit: 1600,
    rollupOptions: {
      checks: { bundlerTimings: false },
      output: {
        ...OUTPUT,
        codeSplitting: {
          groups: [
            { name: 'three', test: /node_modules\/three\//, priority: 1 },
            // With all that it imports, or what later code shares with it would come in a dozen small files.
            { name: 'first', test: /client\/(app\/app\.ts|styles\/.+\.css)$/ },
          ],
        },
      },
    },
  },
});
