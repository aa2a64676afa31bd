const isWidget = (element: Element | null) => !!element?.matches('.ProseMirror-widget, .p-widget');

/** The first text, or to-do, that is drawn inside a list item; widgets before it don't count. */
function firstLineNode(start: Node | null): Node | null {
  let node = start;
  while (node && node.nodeType !== Node.TEXT_NODE && node.nodeName !== 'VQ-TODO') {
    node = node instanceof Element && isWidget(node) ? node.nextSibling : node.firstChild;
  }
  return node;
}

/** How far below a list item's top the middle of its first line lies: its handle stands there. */
export function firstLineCenterOffset({ node }: { node: Node; offset: number }): number {
  const first = node.firstChild;
  const content = first?.lastChild;
  if (!(first instanceof Element) || !(content instanceof Element)) return 15;
  if (!content.textContent?.replace(/[\r\n]/g, '')) return first.clientHeight / 2;
  const line = firstLineNode(content);
  if (line?.nodeType !== Node.TEXT_NODE || !line.nodeValue) return 10;
  const range = document.createRange();
  range.setStart(line, 0);
  range.setEnd(line, 1);
  const character = range.getBoundingClientRect();
  const seen = first.getBoundingClientRect();
  // A zoomed note is measured larger than it is laid out.
  const zoom = seen.height / (first as HTMLElement).offsetHeight || 1;
  return (character.top - seen.top + character.height / 2) / zoom;
}
