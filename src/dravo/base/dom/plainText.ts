import { zeroWidthSpace } from './emptiness';

/** The note as plain text: a line for each line, a check box as "[x]" or "[]". */
export function plainText(root: HTMLElement): string {
  const blocks = 'div, p, li, h1, h2, h3, h4, h5, h6, tr, blockquote';
  let text = '';
  const endLine = () => {
    if (text && !text.endsWith('\n')) text += '\n';
  };
  const visit = (node: Node) => {
    if (node instanceof Text) text += node.data;
    if (!(node instanceof HTMLElement)) return;
    if (node.matches('.vq-todo')) text += node.getAttribute('checked') === 'true' ? '[x]' : '[]';
    // Alone in its line it only keeps the line open.
    if (node.matches('br')) text += '\n';
    const isBlock = node !== root && node.matches(blocks);
    if (isBlock) endLine();
    for (const child of node.childNodes) visit(child);
    if (node.matches('td, th') && node.nextElementSibling) text += '\t';
    if (isBlock) endLine();
  };
  visit(root);
  return text.replaceAll(zeroWidthSpace, '').replace(/\n+$/, '');
}
