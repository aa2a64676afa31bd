import type { Node } from 'prosemirror-model';
import { codeLinesAt, codeRowsAt } from '../../base/blocks/codeLines';
import { escapeText } from './blockNoteText';

/** Of one line in the presentation, in pixels. */
const lineHeight = 28;

/**
 * A line is as high as it needs where it is shown, which wraps elsewhere than the page: so each counts itself, and the
 * column of numbers is left out.
 */
const codeStyle = [
  'code-block{display:block}',
  '.cm-container{border:1px solid #e9e9ec;border-radius:6px;overflow:hidden;background:#f7f7f9}',
  '.cm-title{padding:8px 12px;font-weight:600}',
  '.cm-scroller{display:flex;font-family:Menlo,Consolas,monospace;font-size:18px}',
  `.cm-line{position:relative;height:auto!important;padding:0 12px;line-height:${lineHeight}px;white-space:pre-wrap;overflow-wrap:break-word}`,
  '.cm-gutters{display:none}',
  '.cm-gutters+.cm-content{counter-reset:line}',
  '.cm-gutters+.cm-content .cm-line{padding-left:64px}',
  '.cm-gutters+.cm-content .cm-line::before{position:absolute;left:0;width:48px;text-align:right;color:#8a8a92;counter-increment:line;content:counter(line)}',
  '.cm-content{flex:1;min-width:0}',
].join('');

/** The code with its colours, all of it. The first block of a note brings the style for the others. */
export function codeBlockToMarkup(node: Node, pos: number, isFirst: boolean): string {
  const rows = codeRowsAt(pos);
  const height = (index: number) => ` style="height: ${lineHeight * (rows?.[index] ?? 1)}px"`;
  const lines = codeLinesAt(pos, node);
  const numbers = lines.map((_, index) => `<div class="cm-gutterElement"${height(index)}>${index + 1}</div>`);
  const code = lines.map((line, index) => {
    const pieces = line.map(({ text, color }) =>
      color ? `<span style="color:#${color}">${escapeText(text)}</span>` : escapeText(text),
    );
    return `<div class="cm-line"${height(index)}>${pieces.join('') || '<br/>'}</div>`;
  });
  const gutter = node.attrs.meta?.showLine
    ? `<div class="cm-gutters"><div class="cm-gutter cm-lineNumbers">${numbers.join('')}</div></div>`
    : '';
  const editor = `<div class="cm-editor"><div class="cm-scroller">${gutter}<div class="cm-content">${code.join('')}</div></div></div>`;
  const title = `<div class="cm-title">${escapeText(node.attrs.meta?.title)}</div>`;
  return `<style>${isFirst ? codeStyle : ''}</style><code-block><div class="cm-container">${title}${editor}</div></code-block>`;
}
