/**
 * Code that the first screen doesn't need, but that a command needs before it answers. A local file can't be
 * fetched within a call, so the page carries such a piece as text, which is neither compiled nor run until then.
 *
 * A file `NAME.carried.ts` is the one door to a piece, and means the same without this plugin:
 *
 *     import * as piece from './module';
 *     export const NAME = () => piece;
 */
import path from 'node:path';
import type { RsbuildPlugin } from '@rsbuild/core';

const prefix = 'carried-';
const runner = path.resolve('src/common/dom/runCarriedPiece.ts');

function openOnFirstUse(door: string, file: string): string {
  const name = path.basename(file, '.carried.ts');
  const code = door.replace(/\/\*.*?\*\//gs, '').trim();
  const [, target, exported] =
    /^import \* as piece from ('.+');\s*export const (\w+) = \(\) => piece;$/.exec(code) ?? [];
  if (exported !== name) throw new Error(`${file} is no door to a carried piece`);
  return `
    import { runCarriedPiece } from ${JSON.stringify(runner)};
    // Never called: it makes the chunk.
    void (() => import(/* webpackChunkName: '${prefix}${name}' */ ${target}));
    let piece;
    export function ${name}() {
      if (!piece) runCarriedPiece('${name}');
      return (piece ??= __webpack_require__(require.resolveWeak(${target})));
    }`;
}

/** These would end the element, or keep it from ending. They stand only in texts and patterns. */
const asElementText = (script: string) => script.replace(/<(?=\/?script|!--)/gi, '\\x3C');

export const carriedPieces: RsbuildPlugin = {
  name: 'carried-pieces',
  setup(api) {
    api.transform({ test: /\.carried\.ts$/, order: 'pre' }, ({ code, resourcePath }) =>
      openOnFirstUse(code, resourcePath),
    );
    // The scripts are minified by now, and the pages written.
    api.processAssets({ stage: 'optimize-transfer' }, ({ assets, compilation, sources }) => {
      for (const [page, entry] of compilation.entrypoints) {
        const own = new Set(
          [...entry.getEntrypointChunk().getAllAsyncChunks()].flatMap(({ files }) => [...files]),
        );
        const piecesOf = new Map<string, string[]>();
        for (const [name, group] of compilation.namedChunkGroups) {
          const files = name.startsWith(prefix) ? group.getFiles() : [];
          if (!files.every(file => own.has(file))) continue;
          for (const file of files) {
            if (!file.endsWith('.js')) throw new Error(`${name} brings ${file}: only scripts can be carried`);
            piecesOf.set(file, [...(piecesOf.get(file) ?? []), name.slice(prefix.length)]);
          }
        }
        if (!piecesOf.size) continue;
        const elements = [...piecesOf].map(([file, pieces]) => {
          const text = `${asElementText(String(assets[file].source()))}\n//# sourceURL=${file}`;
          return `<script type="text/plain" data-carries="${pieces.join(' ')}">${text}</script>`;
        });
        // Behind the first scripts, which are on their way meanwhile, and before the call that starts the page.
        const html = String(assets[`${page}.html`].source()).replace(
          '</head>',
          end => elements.join('') + end,
        );
        compilation.updateAsset(`${page}.html`, new sources.RawSource(html));
      }
    });
  },
};
