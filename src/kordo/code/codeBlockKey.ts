import { PluginKey } from 'prosemirror-state';
import type { DecorationSet } from 'prosemirror-view';

export interface CodeBlockState {
  /** Marks the block that holds the whole selection. */
  activeDeco: DecorationSet;
  /** How often the caret was to be seen. */
  scrolls: number;
}

export const codeBlockKey = new PluginKey<CodeBlockState>('codeblock');
