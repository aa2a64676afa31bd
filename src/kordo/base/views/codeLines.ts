import type { Node } from 'prosemirror-model';
import { codeText } from '../utils/codeBlocks';
import { nodeViewInstances } from './nodeViewInstances';

/** A piece of a line of code with one colour: six hexadecimal digits, nothing for plain text. */
export interface CodeFragment {
  text: string;
  color?: string;
}

/** What a code block's view gives to those who write its code elsewhere. */
export interface CodeBlockInstance {
  /** All lines, also those that aren't on screen; nothing before the code editor is there. */
  codeLines(): CodeFragment[][] | undefined;
}

const plainLines = (block: Node): CodeFragment[][] =>
  codeText(block)
    .split('\n')
    .map(text => (text ? [{ text }] : []));

/** The lines of the code block at a position, in colours when its code editor is there. */
export function codeLinesAt(pos: number, block: Node): CodeFragment[][] {
  const instance = nodeViewInstances.getInstances<Partial<CodeBlockInstance>>(pos)?.instance;
  return instance?.codeLines?.() ?? plainLines(block);
}
