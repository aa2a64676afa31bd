import { ensureSyntaxTree, highlightingFor, syntaxTree } from '@codemirror/language';
import type { EditorState } from '@codemirror/state';
import { type Highlighter, highlightTree, tags as t, tagHighlighter } from '@lezer/highlight';
import type { CodeFragment } from '../../base/blocks/codeLines';

/** Longer than that nobody waits for colours. */
const mostTime = 50;

/** The colours that code has in other programs, whatever its theme here. */
const printColours: Highlighter = tagHighlighter([
  { tag: t.keyword, class: '770088' },
  { tag: [t.atom, t.bool, t.url, t.contentSeparator, t.labelName], class: '221199' },
  { tag: [t.literal, t.inserted], class: '116644' },
  { tag: [t.string, t.deleted], class: 'aa1111' },
  { tag: [t.regexp, t.escape, t.special(t.string)], class: 'ee4400' },
  { tag: t.definition(t.variableName), class: '0000ff' },
  { tag: t.local(t.variableName), class: '3300aa' },
  { tag: [t.typeName, t.namespace], class: '008855' },
  { tag: t.className, class: '116677' },
  { tag: [t.special(t.variableName), t.macroName], class: '225566' },
  { tag: t.definition(t.propertyName), class: '0000cc' },
  { tag: t.comment, class: '994400' },
  { tag: t.invalid, class: 'ff0000' },
]);

interface Piece {
  text: string;
  name?: string;
}

/** The whole code, line by line, each piece with the class that the highlighter gives it. */
function linesOf(state: EditorState, highlighter: Highlighter): Piece[][] {
  const lines: Piece[][] = [[]];
  const text = state.sliceDoc();
  let written = 0;
  const write = (to: number, name?: string) => {
    text
      .slice(written, to)
      .split('\n')
      .forEach((piece, index) => {
        if (index) lines.push([]);
        if (piece) lines[lines.length - 1].push({ text: piece, name });
      });
    written = to;
  };
  const tree = ensureSyntaxTree(state, state.doc.length, mostTime) ?? syntaxTree(state);
  highlightTree(tree, highlighter, (from, to, name) => {
    write(from);
    write(to, name);
  });
  write(text.length);
  return lines;
}

export const codeLines = (state: EditorState): CodeFragment[][] =>
  linesOf(state, printColours).map(line =>
    line.map(({ text, name }) => ({ text, color: name?.split(' ').at(-1) })),
  );

/** The code as elements, in the colours of its theme: all of it, where the editor draws only what is on screen. */
export function printedCode(state: EditorState, showLine: boolean): HTMLElement {
  const printed = document.createElement('div');
  printed.className = `code-printed ${showLine ? 'numbered' : ''}`;
  const highlighter = { style: (tags: Parameters<Highlighter['style']>[0]) => highlightingFor(state, tags) };
  linesOf(state, highlighter).forEach((pieces, index) => {
    const line = printed.appendChild(document.createElement('div'));
    line.className = 'code-printed-line';
    line.dataset.number = String(index + 1);
    for (const { text, name } of pieces) {
      const piece = document.createElement('span');
      if (name) piece.className = name;
      piece.textContent = text;
      line.append(piece);
    }
  });
  return printed;
}
