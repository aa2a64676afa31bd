import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorState, Selection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { platform } from '../base/config/platform';
import { findAncestorPos } from '../base/document/findNodes';
import { isAtEnd, isAtStart } from '../base/document/places';
import { collectResourceRecords, type ResourceRectRecord } from '../base/resources/collectResourceRecords';
import { isClosedBox } from '../base/schema/nodeRoles';
import { decodeLatex } from '../base/text/latexCodec';
import { removeStyleProperty, setStyleProperty } from '../base/vqml/styles';
import { ClipboardSerializer } from './ClipboardSerializer';
import { todoListsToCheckboxSpans } from './checkLists';
import { updateStyle } from './updateStyle';

/** The selection as the host puts it on the system's clipboard. */
export interface ClipboardPayload {
  resources: ResourceRectRecord[];
  html: string;
  plain: string;
}

export interface CopyOptions {
  html: boolean;
  plain: boolean;
  resources: boolean;
}

export type CopyKind = '' | 'smarttable' | 'mathblock' | 'codeblock';

const sliceMarker = /^(\d+) (\d+) (.*)/s;

/** The paragraph that a chain of single children leads to; the node itself when they branch. */
function innerParagraph(node: Node): Node {
  let inner = node;
  while (!inner.isTextblock && inner.childCount === 1) inner = inner.firstChild!;
  return inner.type.name === 'p' ? inner : node;
}

/**
 * A copy from inside an item, cell, quote or callout is its paragraphs, not the container. From the end of a line on, the
 * lines below are whole: items stay items, with their ticks.
 */
function trimToParagraphs(slice: Slice, $from: ResolvedPos): Slice {
  if (!slice.openStart || $from.depth < 2 || isAtStart($from) || isAtEnd($from)) return slice;
  let { content } = slice;
  for (let step = 0; step < $from.depth - 1; step++) {
    if (content.childCount !== 1) {
      const last = content.childCount - 1;
      const paragraphs = content.content.map((node, i) =>
        step > 0 || i === 0 || i === last ? innerParagraph(node) : node,
      );
      return new Slice(Fragment.fromArray(paragraphs), 1, 1);
    }
    if (content.firstChild!.isTextblock) return slice;
    content = content.firstChild!.content;
  }
  return new Slice(content, 1, 1);
}

export interface FoundBlock {
  pos: number;
  node: Node;
}

/** The code block that all of the selection lies in. */
export function findCodeBlock({ $from, to }: Selection): FoundBlock | null {
  const isCode = (node: Node | null) => node?.type.name === 'codeblock';
  const $block = isCode($from.nodeAfter) ? $from : findAncestorPos($from, isCode);
  const node = $block?.nodeAfter;
  return node && to <= $block.pos + node.nodeSize ? { pos: $block.pos, node } : null;
}

/** A copy of code is the code block alone, with the copied text as its code. */
function codeElement({ doc, selection }: EditorState, text: string): Element | null {
  const block = findCodeBlock(selection);
  if (!block) return null;
  const isWhole = selection.from <= block.pos && selection.to >= block.pos + block.node.nodeSize;
  const source = isWhole ? block.node.textContent : text;
  const copy = block.node.copy(source ? Fragment.from(doc.type.schema.text(source)) : Fragment.empty);
  const element = ClipboardSerializer.fromSchema(doc.type.schema).serializeNode(copy) as Element;
  // A name out of a line of code goes into a line of text.
  if (!isWhole && !source.includes('\n')) element.setAttribute('data-pm-slice', '1 1 []');
  return element;
}

/** A box that the selection cuts doesn't travel as one: nor does all text of one box. */
function dropCutBoxes(wrapper: Element, { $from, $to }: EditorState['selection']): void {
  /** The declaration that marks the cut box around an end in markup. */
  const boxMarker = ($end: ResolvedPos): string | undefined => {
    const $box = findAncestorPos($end, isClosedBox);
    const box = $box?.nodeAfter;
    if (!box) return;
    const [start, end] = [$box.pos + 2, $box.pos + box.nodeSize - 2];
    const goesOn = $from.pos < start || $to.pos > end;
    return goesOn && $from.pos <= start && $to.pos >= end ? undefined : `--vq-${box.type.name}`;
  };
  const [atStart, atEnd] = [boxMarker($from), boxMarker($to)];
  if (atStart) {
    const marked = wrapper.querySelector('[data-pm-slice]');
    const marker = sliceMarker.exec(marked?.getAttribute('data-pm-slice') ?? '');
    if (marked && marker) marked.setAttribute('data-pm-slice', `${marker[1]} ${marker[2]}`);
    if (marked) updateStyle(marked, style => removeStyleProperty(style, atStart));
  }
  if (atEnd) {
    const last = Array.from(wrapper.querySelectorAll(`[style^="${atEnd}"]`)).pop();
    if (last) updateStyle(last, style => removeStyleProperty(style, atEnd));
  }
}

export function serializeSelection(
  options: CopyOptions,
  state: EditorState,
  view: EditorView,
  kind: CopyKind = '',
  headInfos: unknown[] = [],
): ClipboardPayload {
  const { selection } = state;
  if (selection.empty) return { resources: [], html: '', plain: '' };
  const slice = trimToParagraphs(selection.content(), selection.$from);
  const { dom: wrapper, text } = view.serializeForClipboard(slice);
  let plain = text;

  todoListsToCheckboxSpans(wrapper);

  const first = wrapper.firstElementChild;
  if (first) {
    updateStyle(first, style => setStyleProperty(style, '--vq-clipboard', 'true'));
    first.setAttribute('data-vq-clipboard', 'true');
    const marker = first.getAttribute('data-pm-slice');
    if (marker && platform.getIsWin())
      updateStyle(first, style => setStyleProperty(style, '--vq-pm-slice', marker));
    if (kind === 'smarttable')
      updateStyle(first, style =>
        setStyleProperty(
          setStyleProperty(style, '--vq-headInfos', JSON.stringify(headInfos)),
          '--vq-type',
          'smarttable',
        ),
      );
  }
  if (kind === 'mathblock') plain = decodeLatex(selection.$from.nodeAfter?.attrs.latex);
  if (kind === 'codeblock') {
    const element = codeElement(state, text);
    if (element) wrapper.replaceChildren(element);
  }
  dropCutBoxes(wrapper, selection);

  if (!plain) plain = wrapper.textContent ?? '';
  if (kind === 'codeblock') plain = plain.replace(/[^\S\r\n\t]/g, ' ');
  return {
    resources: options.resources
      ? selection.ranges.flatMap(range => collectResourceRecords(view, range))
      : [],
    html: options.html ? wrapper.innerHTML : '',
    plain: options.plain ? plain : '',
  };
}
