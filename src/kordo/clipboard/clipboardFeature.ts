/*
 * Registers copy, cut, paste and the clipboard plugin; copy and cut share one module that tells
 * them apart by name.
 */
import type { EditorFeature } from '../base/editor/EditorFeature';
import { clipboardPlugin } from './clipboardPlugin';
import { copyCommand } from './copyCommand';
import { pasteCommand } from './paste/pasteCommand';

export const clipboardFeature: EditorFeature = {
  commands: { copy: copyCommand, cut: copyCommand, paste: pasteCommand },
  plugins: () => [clipboardPlugin()],
};
