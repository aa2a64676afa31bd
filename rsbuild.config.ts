import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { defineConfig, type EnvironmentConfig, type RsbuildPlugin, rspack } from '@rsbuild/core';
import { pluginReact } from '@rsbuild/plugin-react';
import type { AtRule, Declaration, Helpers, Root, Rule } from 'postcss';
import { bootScripts, evaluatedScripts, pages, scripts } from './pages.ts';
import { carriedPieces } from './scripts/carriedPieces.ts';
import { eagerModules } from './scripts/eagerModules.ts';
import { builtInNames } from './src/clipper/page/builtInNames.ts';

/** `PAGES=a,b` builds only these, `DIST=folder` writes elsewhere: for work on one program. */
const only = process.env.PAGES?.split(',');
const chosen = <T>(all: Record<string, T>) =>
  Object.entries(all).filter(([name]) => !only || only.includes(name));
const chosenPages = Object.entries(pages).filter(
  ([name, { copies = [] }]) => !only || [name, ...copies].some(each => only.includes(each)),
);
const chosenScripts = chosen(scripts);
const chosenEvaluated = chosen(evaluatedScripts);
const dist = path.resolve(process.env.DIST || 'dist');

const copyPages: RsbuildPlugin = {
  name: 'copy-pages',
  setup(api) {
    api.onAfterBuild(({ stats }) => {
      if (stats?.hasErrors()) return;
      for (const [name, page] of chosenPages)
        for (const copy of page.copies ?? [])
          copyFileSync(path.join(dist, `${name}.html`), path.join(dist, `${copy}.html`));
    });
  },
};

const copyBootScripts: RsbuildPlugin = {
  name: 'copy-boot-scripts',
  setup(api) {
    api.onAfterBuild(() => {
      for (const [name, template] of chosen(bootScripts)) {
        const file = path.join(dist, `${name}.js`);
        mkdirSync(path.dirname(file), { recursive: true });
        copyFileSync(template, file);
      }
    });
  },
};

/** A bundle has no value of its own; these get the value that they leave in their variable. */
const valueOfScripts: RsbuildPlugin = {
  name: 'value-of-scripts',
  setup(api) {
    api.onAfterBuild(({ stats }) => {
      if (stats?.hasErrors()) return;
      for (const [name] of chosenEvaluated) {
        const file = path.join(dist, `${name}.js`);
        const code = readFileSync(file, 'utf8');
        const end = '\nreturn scriptValue;\n})()';
        if (!code.endsWith(end)) writeFileSync(file, `(() => {\n${code}${end}`);
      }
    });
  },
};

const shared = {
  distPath: { root: dist },
  // Pages are opened from local files: every address is relative.
  assetPrefix: 'auto' as const,
  cssModules: { localIdentName: '[local]_[hash:base64:5]', exportLocalsConvention: 'camelCase' as const },
};

/** Every web view that we run in reads woff2: the other forms of a font would only fill the device. */
const onlyWoff2 = {
  postcssPlugin: 'only-woff2',
  Declaration: {
    src(declaration: { value: string }) {
      const woff2 = declaration.value.split(',').filter(source => source.includes('woff2'));
      if (woff2.length) declaration.value = woff2.join(',');
    },
  },
};

/** A web view that doesn't know a value keeps the one before. */
const olderValuesFirst = {
  postcssPlugin: 'older-values-first',
  Declaration(declaration: Declaration) {
    const { prop, value } = declaration;
    const older = prop.startsWith('overflow')
      ? value.replace(/\bclip\b/g, 'hidden').replace('anywhere', 'break-word')
      : value.replace(/(\d)[dsl]vh\b/g, '$1vh');
    if (older !== value && (declaration.prev() as Declaration | undefined)?.prop !== prop)
      declaration.cloneBefore({ value: older });
  },
};

/** The first browsers that could pass over what is out of sight crash on it. They keep no heights either. */
const passOverOnlyWhereSound = {
  postcssPlugin: 'pass-over-only-where-sound',
  Once(sheet: Root, { atRule }: Helpers) {
    sheet.walkDecls('content-visibility', declaration => {
      const rule = declaration.parent as Rule;
      if (declaration.value !== 'auto' || (rule.parent as AtRule).name === 'supports') return;
      const sound = atRule({ name: 'supports', params: '(contain-intrinsic-height: auto 1px)' });
      rule.before(sound.append(rule.clone({ nodes: [] }).append(declaration)));
    });
  },
};

/** These may be written for newer web views than our oldest (`browserslist`). A test of the built files tells. */
const libraries = /[\\/]node_modules[\\/](?:@noble|lib0)[\\/]/;

const withPolyfills = (script: string) =>
  script.startsWith('./src/clipper/') ? script : ['./src/common/polyfills/index.ts', script];

/** The build of some of the single-file scripts; nothing where none is chosen. */
function scriptsFor(
  environment: string,
  belongs: (name: string) => boolean,
): Record<string, EnvironmentConfig> {
  const entry = {
    ...Object.fromEntries(
      chosenScripts.filter(([name]) => belongs(name)).map(([name, script]) => [name, withPolyfills(script)]),
    ),
    ...Object.fromEntries(
      chosenEvaluated
        .filter(([name]) => belongs(name))
        .map(([name, script]) => [
          name,
          { import: script, library: { name: 'scriptValue', type: 'var', export: 'default' } },
        ]),
    ),
  };
  if (Object.keys(entry).length === 0) return {};
  return {
    [environment]: {
      source: {
        // `CLIENT=ios` builds the template manager with that client's features.
        define: { 'process.env.CLIENT': JSON.stringify(process.env.CLIENT ?? 'web') },
        entry,
      },
      output: {
        ...shared,
        cleanDistPath: false,
        filename: { js: '[name].js' },
        distPath: { root: dist, js: '', jsAsync: '' },
        injectStyles: true,
        dataUriLimit: Number.MAX_SAFE_INTEGER,
      },
      splitChunks: false,
      tools: {
        htmlPlugin: false,
        rspack: {
          module: { parser: { javascript: { dynamicImportMode: 'eager' } } },
          // A piece that one of these does fetch later must not be taken for one of the page around it.
          output: { chunkLoadingGlobal: 'corvantaScriptPieces' },
          plugins: environment === 'clipper' ? [new rspack.ProvidePlugin(clippersBuiltIns)] : [],
        },
      },
    },
  };
}

/** The clipper runs beside a page's own scripts, which may have replaced what the language has. */
const clippersBuiltIns = Object.fromEntries(
  builtInNames.map(name => [name, [path.resolve('src/clipper/page/builtIns.ts'), 'builtIns', name]]),
);

export default defineConfig({
  source: { include: [libraries] },
  resolve: { alias: { entities$: './src/common/text/namedCharacters.ts' } },
  tools: {
    // Where a device sleeps while a piece of code is on its way, a timer would give the piece up as it wakes.
    rspack: { output: { chunkLoadTimeout: 2 ** 31 - 1 } },
    postcss: (_, { addPlugins }) => addPlugins([onlyWoff2, olderValuesFirst, passOverOnlyWhereSound]),
  },
  plugins: [
    pluginReact({ splitChunks: false }),
    eagerModules,
    carriedPieces,
    copyPages,
    copyBootScripts,
    valueOfScripts,
  ],
  output: { cleanDistPath: true, legalComments: 'linked' },
  environments: {
    ...(chosenPages.length > 0 && {
      pages: {
        source: {
          entry: Object.fromEntries(chosenPages.map(([name, page]) => [name, withPolyfills(page.script)])),
        },
        html: {
          template: ({ entryName }) => pages[entryName].template,
          scriptLoading: 'blocking',
          inject: 'head',
        },
        output: { ...shared, filenameHash: true },
        tools: {
          htmlPlugin: (config, { entryName }) => {
            config.scriptLoading = pages[entryName].scriptLoading;
          },
          // Counted before they are minified. The browser compiles scripts side by side while it loads them.
          rspack: { optimization: { splitChunks: { maxInitialSize: 1_100_000 } } },
        },
      },
    }),
    ...scriptsFor('scripts', name => !name.startsWith('clipper/')),
    ...scriptsFor('clipper', name => name.startsWith('clipper/')),
  },
});
