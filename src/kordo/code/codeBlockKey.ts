import { PluginKey } from 'prosemirror-state';
import type { DecorationSet } from 'prosemirror-view';

export interface CodeBlockState {
  /** Marks the block that holds the whole selection. */
  activeDeco: DecorationSet;
  /** How often the caret was to be seen. */
  scrolls: number;
  /** The last change came from somebody else. */
  isRemote: boolean;
  /** Only the note can undo the last change: it was a step of the note's history, or changed more than one code. */
  isNotes: boolean;
}

export const codeBlockKey = new PluginKey<CodeBlockState>('codeblock');
