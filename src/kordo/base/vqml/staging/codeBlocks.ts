const codeBlock = 'div[style*="-vq-codeblock:true"], div[style*="-vq-codeblock: true"]';

/** Whether the element is a code block, or inside one. */
export const isInCodeBlock = (element: Element | null): boolean => !!element?.closest(codeBlock);

/** The lines of code that elements describe. */
export function codeText(parent: Node, direct: boolean): string {
  let text = '';
  for (const child of parent.childNodes) {
    if (child.nodeType === Node.TEXT_NODE) text += child.nodeValue;
    else if (child.nodeName === 'BR') text += '\n';
    else {
      text += codeText(child, false);
      // A block inside another ends its line only where something follows.
      if (child.nodeName === 'DIV' && (direct || (child.nextSibling && !text.endsWith('\n')))) text += '\n';
    }
  }
  return text;
}

/** Code blocks hold nothing but their text: lines that came as elements become lines of text. */
export function normalizeCodeblockDivs(container: ParentNode): void {
  try {
    for (const block of container.querySelectorAll(codeBlock)) {
      let text = block.querySelector('div, span, br') ? codeText(block, true) : block.textContent!;
      // Note markup writes the first of two spaces as a no-break space, which is none to a compiler.
      text = text.replace(/\u00a0 /g, '  ');
      if (text !== block.textContent || block.firstElementChild) block.textContent = text;
    }
  } catch {
    // What couldn't be flattened is read as it is.
  }
}
