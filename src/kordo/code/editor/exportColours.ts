/*
 * Loads language modes on request and lets the shared highlighter split code into coloured lines
 * with the modes loaded so far.
 */
import { EditorState, type Extension } from '@codemirror/state';
import { codeHighlighter } from '../../base/blocks/codeLines';
import { languageLoaders, legacyLanguageLoaders } from '../languages/languageLoaders';
import { codeLines } from './highlightedLines';

/**
 * Where both have a name, the legacy loader wins.
 */
const loaders = { ...languageLoaders, ...legacyLanguageLoaders };
const modes = new Map<string, Extension>();

/** From then on code of the language is exported in colours. */
export async function provideExportColours(lang: string): Promise<void> {
  if (!Object.hasOwn(loaders, lang)) return;
  modes.set(lang, await loaders[lang]());
  codeHighlighter.linesOf = (doc, language) => {
    // Without a loaded mode the result is undefined, and no state is created.
    const extensions = modes.get(language);
    return extensions && codeLines(EditorState.create({ doc, extensions }));
  };
}
