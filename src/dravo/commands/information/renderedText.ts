/** An encrypted section that one has opened is nobody else's to read: the host keeps the text, and shows it in lists. */
const openSection = '.vq-crypt-revealed';

function displayOf(node: Node): string {
  if (!(node instanceof Element)) return 'inline';
  return node.matches(openSection) ? 'none' : getComputedStyle(node).display;
}
const isInLine = (display: string) => /^(?:inline|contents|ruby)/.test(display);

// biome-ignore lint/performance/useDomNodeTextContent: only this leaves out what is hidden.
const shownText = (element: Element) => (element as HTMLElement).innerText ?? '';

function inlineText(node: Node): string {
  if (node instanceof Element) return node.localName === 'br' ? '\n' : shownText(node);
  return node instanceof Text ? node.data.replace(/[ \t\r\n]+/g, ' ') : '';
}

/** A line break at the end of a block only keeps the line open. */
const splitLines = (text: string) =>
  text ? text.replace(/\r\n?/g, '\n').replace(/\n$/, '').split('\n') : [];

function addLines(block: Element, lines: string[]): string[] {
  const displays = [...block.childNodes].map(displayOf);
  const add = (text: string) => {
    for (const line of splitLines(text)) lines.push(line);
  };
  const isLine = displays.every(display => display === 'none' || isInLine(display));
  if (isLine && !block.querySelector(openSection)) add(shownText(block));
  else if (block instanceof HTMLTableRowElement)
    add([...block.cells].map(cell => addLines(cell, []).join('\n')).join('\t'));
  else {
    let run = '';
    const endRun = () => {
      add(run.replace(/^ +| +$/g, ''));
      run = '';
    };
    block.childNodes.forEach((node, at) => {
      if (isInLine(displays[at])) run += inlineText(node);
      else if (displays[at] !== 'none') {
        endRun();
        addLines(node as Element, lines);
      }
    });
    endRun();
  }
  return lines;
}

/**
 * The note's text as it is shown, without white space around it. The browser's own account of several blocks
 * has two line breaks for each empty line, so it is asked block by block.
 */
export const renderedText = (field: HTMLElement): string => addLines(field, []).join('\n').trim();

/** Asked after every burst of typing, and without regard to lines: here one question to the browser mostly does. */
export const characterCount = (field: HTMLElement): number =>
  (field.querySelector(openSection) ? renderedText(field) : shownText(field).trim()).replace(/[\r\n]/g, '')
    .length;
