import type { Node } from 'prosemirror-model';
import { nodeViewInstances } from '../views/nodeViewInstances';
import { codeText } from './codeBlocks';

/** A piece of a line of code with one colour: six hexadecimal digits, nothing for plain text. */
export interface CodeFragment {
  text: string;
  color?: string;
}

/** What a code block's view gives to those who write its code elsewhere. */
export interface CodeBlockInstance {
  /** All lines, also those that aren't on screen; nothing before the code editor is there. */
  codeLines(): CodeFragment[][] | undefined;
  /** How many rows each line takes on the page. */
  codeRows(): number[] | undefined;
}

const plainLines = (block: Node): CodeFragment[][] =>
  codeText(block)
    .split('\n')
    .map(text => (text ? [{ text }] : []));

const instanceAt = (pos: number) => nodeViewInstances.getInstances<Partial<CodeBlockInstance>>(pos)?.instance;

/** Colours code by its text; brought by the code blocks. It answers nothing while it lacks the language. */
export const codeHighlighter: { linesOf?(code: string, lang: string): CodeFragment[][] | undefined } = {};

/** The lines of the code block at a position, in colours whether or not it has been on screen. */
export function codeLinesAt(pos: number, block: Node): CodeFragment[][] {
  const coloured = codeHighlighter.linesOf?.(codeText(block), block.attrs.meta?.lang);
  return coloured ?? instanceAt(pos)?.codeLines?.() ?? plainLines(block);
}

export const codeRowsAt = (pos: number): number[] | undefined => instanceAt(pos)?.codeRows?.();
