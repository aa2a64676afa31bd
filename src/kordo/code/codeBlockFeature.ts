import { inUndoSteps } from '../base/commands/undoSteps';
import type { EditorFeature } from '../base/editor/EditorFeature';
import { keepFields } from '../base/views/keepFields';
import { CodeBlockView } from './CodeBlockView';
import { codeBlockCommand } from './codeBlockCommand';
import {
  codeBlockContentCommand,
  codeBlockSettingCommand,
  copyCodeBlockCommand,
  languageSelectCommand,
} from './codeBlockCommands';
import { codeBlockPlugin } from './codeBlockPlugin';
import './codeBlock.css';

const asked = new Set(['Plain Text']);

/** The host takes an export at once, of blocks that were never on screen too: their languages must be there. */
function prepareExport(lang: string | undefined): void {
  if (!lang || asked.has(lang)) return;
  asked.add(lang);
  import('./editor/exportColours')
    .then(({ provideExportColours }) => provideExportColours(lang))
    .catch(() => asked.delete(lang));
}

/** Blocks of source text, each with a code editor that is fetched when the first comes on screen. */
export const codeBlockFeature: EditorFeature = {
  commands: inUndoSteps({
    codeblock: codeBlockCommand,
    codeblockSetting: codeBlockSettingCommand,
    languageselect: languageSelectCommand,
    codeblockContent: codeBlockContentCommand,
    copyCodeBlock: copyCodeBlockCommand,
  }),
  nodeViews: {
    codeblock: keepFields(
      ({ attrs }) => attrs.blockId,
      (node, view, getPos, decorations, innerDecorations) => {
        prepareExport(node.attrs.meta?.lang);
        return new CodeBlockView(node, view, getPos, decorations, innerDecorations);
      },
    ),
  },
  plugins: () => [codeBlockPlugin()],
};
