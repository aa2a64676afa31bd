export const codeBlockSelector = 'div[style*="-vq-codeblock:true"], div[style*="-vq-codeblock: true"]';

/** Whether the element is a code block, or inside one. */
export const isInCodeBlock = (element: Element | null): boolean => !!element?.closest(codeBlockSelector);

/** The code that elements show: a line break for each `br`, and one that ends each block among them. */
export function codeOfElements(parent: Node): string {
  let text = '';
  let atLineStart = true;
  const add = (more: string) => {
    text += more;
    if (more) atLineStart = more.endsWith('\n');
  };
  const read = ({ childNodes }: Node) => {
    for (const child of childNodes) {
      if (child.nodeType === Node.TEXT_NODE) add(child.nodeValue!);
      else if (child.nodeName === 'BR') add('\n');
      else if (!/^(?:DIV|P|LI|TR)$/.test(child.nodeName)) read(child);
      else {
        if (!atLineStart) add('\n');
        const start = text.length;
        read(child);
        if (!atLineStart || (text.length === start && child.parentNode === parent)) add('\n');
      }
    }
  };
  read(parent);
  return text;
}

/**
 * Code blocks hold nothing but their text: lines that came as elements become lines of text. Pictures, files
 * and encrypted text follow the block.
 */
export function normalizeCodeblockDivs(container: ParentNode): void {
  try {
    for (const block of container.querySelectorAll(codeBlockSelector)) {
      if (!block.firstElementChild) continue;
      block.after(...block.querySelectorAll('img, vq-media, vq-crypt'));
      block.textContent = codeOfElements(block);
    }
  } catch {
    // What couldn't be flattened is read as it is.
  }
}
