/*
 * Registers the clipboard's commands by name, together with its plugin.
 */
import type { EditorFeature } from '../../base/editor/feature';
import { clipboardPlugin } from './clipboardPlugin';
import { codeblockContentCommand, copyCodeBlockCommand } from './codeBlockCommands';
import { copyCommand } from './copyCommand';
import { pasteCommand } from './pasteCommand';

/**
 * `copy` and `cut` share one command module.
 */
export const clipboardFeature: EditorFeature = {
  commands: {
    copy: copyCommand,
    cut: copyCommand,
    paste: pasteCommand,
    copyCodeBlock: copyCodeBlockCommand,
    codeblockContent: codeblockContentCommand,
  },
  // Each call makes a new plugin instead of sharing one.
  plugins: () => [clipboardPlugin()],
};
