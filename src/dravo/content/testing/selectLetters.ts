import type { Editor } from '../../base/editor/Editor';

/** The place behind so many letters of the note. */
function pointAt(field: HTMLElement, count: number): [Node, number] {
  const isText = (node: Node) =>
    node.parentElement!.closest('vq-adornments, cursor-proxy')
      ? NodeFilter.FILTER_REJECT
      : NodeFilter.FILTER_ACCEPT;
  const walker = document.createTreeWalker(field, NodeFilter.SHOW_TEXT, isText);
  let rest = count;
  let last: [Node, number] = [field, 0];
  while (walker.nextNode()) {
    const text = walker.currentNode as Text;
    if (rest <= text.length) return [text, rest];
    rest -= text.length;
    last = [text, text.length];
  }
  return last;
}

/** Selects the note's letters between these, counted through all its texts. */
export function selectLetters({ field }: Editor, from: number, to = from): void {
  document.getSelection()!.setBaseAndExtent(...pointAt(field, from), ...pointAt(field, to));
}
