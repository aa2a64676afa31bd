/*
 * Turns a request with an address into links, in one of three ways. A caret inside a link replaces
 * that link; a caret elsewhere writes the title or address as text and links it; a selection is
 * cut into runs of siblings that get an anchor apiece. The last two share inlineRuns, which works
 * on the editor's current range, so written text has to be selected before it is linked.
 * Afterwards the selection is set anew, lent out, and the new anchors are announced.
 */
import { addressRuns } from '../../../common/trust/addresses';
import { removeWithWrappers } from '../../base/dom/changeNodes';
import { atLinkBoundary, dissolveLink } from '../../base/dom/links';
import { isBlockNode, isTextNode, matches, newerCard } from '../../base/dom/nodeKinds';
import { closest, getNodeLeaves } from '../../base/dom/walkNodes';
import { EventType } from '../../base/field/eventTypes';
import { allParagraphs, isParagraph } from '../../base/paragraphs/paragraph';
import { SingleCommand } from '../../base/plugins/SingleCommand';
import { normalize } from '../../base/range/normalize';
import { selectRange } from '../../base/range/rangePoints';
import { selectedCells } from '../../base/range/selected';
import { besideCard } from '../../base/range/withWholeCard';
import { isolate, wholeNodes } from '../formatting/isolateSelection';
import { linksInRange } from './linksInRange';

type LinkRequest = string | { url?: string; title?: string; scrolldown?: boolean };

const boxes = '.vq-todo, .tasklist';

/** A check box before the words is no part of their link: a press on it would open that. */
function withoutBoxes(node: ChildNode): ChildNode[] {
  // The box itself is dropped; an element around one is opened, so that its other children can
  // still be linked.
  if (matches(node, boxes)) return [];
  const holdsBox = matches(node, '*') && node.querySelector(boxes);
  return holdsBox ? [...node.childNodes].flatMap(withoutBoxes) : [node];
}

/** The selected inline content, in runs of siblings: each becomes one link. */
function inlineRuns(range: Range): ChildNode[][] {
  // A block can't go into the link, so the inline children of its paragraphs stand in for it.
  const nodes = wholeNodes(isolate(range)).flatMap(node => {
    if (!isBlockNode(node)) return [node as ChildNode];
    const paragraphs = isParagraph(node) ? [node] : allParagraphs(node);
    return paragraphs.flatMap(paragraph => [...paragraph.childNodes].filter(child => !isBlockNode(child)));
  });
  // A node joins a run only as the next sibling of the last one, so no link spans two lines. With
  // "a", a bold "b" and, in another line, "c" selected, the runs are a with b, and c: two links.
  const runs: ChildNode[][] = [];
  for (const node of nodes.flatMap(withoutBoxes)) {
    const run = runs.at(-1);
    if (run?.at(-1)?.nextSibling === node) run.push(node);
    else runs.push([node]);
  }
  // An empty line leads nowhere.
  const shows = (node: Node) =>
    Boolean(node.textContent) || [node, ...getNodeLeaves(node)].some(leaf => matches(leaf, 'img'));
  return runs.filter(run => run.some(shows));
}

/** A new link with what the old one holds, and its formatting. Another title takes the place of its text. */
function changedLink(old: HTMLAnchorElement, url: string, title?: string): HTMLAnchorElement {
  // Only the address and the style are set on the new anchor; other attributes of the old one are
  // left behind.
  const link = document.createElement('a');
  link.setAttribute('href', url);
  const style = old.getAttribute('style');
  if (style) link.setAttribute('style', style);
  link.append(...old.childNodes);
  old.replaceWith(link);
  const [first, ...others] = getNodeLeaves(link).filter(isTextNode);
  if (!first || !title || title === link.textContent) return link;
  // The whole title goes into the first text and takes its formatting. The remaining texts are
  // removed, or they would stand behind the title.
  first.data = title;
  for (const other of others) removeWithWrappers(other);
  return link;
}

/** Makes a link of the selection, leads the one around the caret elsewhere, or writes one there. */
export class CreateLink extends SingleCommand {
  override readonly activeOnUneditableFields = true;
  override readonly changesNote = true;
  override readonly activeOnRangeOutsideOfEditor = false;

  constructor() {
    super('CreateLink', 'createlink');
  }

  override queryCommandEnabled(): boolean {
    return Boolean(this.editor!.getRange()) && !selectedCells(this.editor!).length;
  }

  /** The target of the link at the caret, as it is written. */
  override queryCommandValue(): string | undefined {
    // A range that reaches beyond its start container has no single link to answer for.
    const range = this.editor!.getRange();
    if (!range || !(range.collapsed || range.startContainer === range.commonAncestorContainer)) return;
    return closest(range.startContainer, 'a')?.getAttribute('href') ?? undefined;
  }

  override execCommandInternal(_: string, request: LinkRequest): boolean {
    const editor = this.editor!;
    const {
      url,
      title,
      scrolldown = false,
    } = typeof request === 'string' ? { url: request } : (request ?? {});
    const range = editor.getRange();
    if (!range || !url || addressRuns(url)) return false;
    const isCaret = range.collapsed;
    // At the boundary of a link the caret counts as outside, and a new link is written there.
    const [around] = isCaret && !atLinkBoundary(range) ? linksInRange(range) : [];
    if (isCaret && !around) {
      const text = document.createTextNode(title || url);
      const caret = normalize(range);
      const place = besideCard(caret);
      // Getting the same range back means that no card is in the way; another one is the place
      // beside it.
      if (place === caret) editor.selection.insertNodeAtCursor(text);
      else place.insertNode(text);
      const written = document.createRange();
      written.selectNodeContents(text);
      selectRange(written);
    }
    const links = around
      ? [changedLink(around, url, title)]
      : inlineRuns(editor.getRange()!).map(run => {
          const link = document.createElement('a');
          link.setAttribute('href', url);
          // The anchor has to be placed before it takes the nodes in: afterwards its first node
          // would be inside it, and the insertion would throw.
          run[0].before(link);
          link.append(...run);
          // This comes before inner links are dissolved, because the hidden text is found through
          // the card around it.
          for (const hidden of link.querySelectorAll(`${newerCard} > var`)) hidden.remove();
          // Links don't nest, so the new address wins over those within.
          for (const inner of link.querySelectorAll('a')) dissolveLink(inner);
          return link;
        });
    if (!links.length) return false;
    const linked = document.createRange();
    linked.setStart(links[0], 0);
    linked.setEnd(links.at(-1)!, links.at(-1)!.childNodes.length);
    const selected = normalize(linked);
    // After a caret request the caret stands at the link's end; a selection stays selected.
    if (isCaret) selected.collapse(false);
    selectRange(selected);
    // Who comes back from the host's dialog writes on.
    editor.lentSelection.lend();
    editor.dispatchEvent(EventType.LINKS_CREATED, { links });
    // Only a real true scrolls, not another truthy value from the host.
    if (scrolldown === true) {
      const page = document.scrollingElement ?? document.body;
      page.scrollTop = page.scrollHeight;
    }
    editor.updateEmpty();
    return true;
  }
}
