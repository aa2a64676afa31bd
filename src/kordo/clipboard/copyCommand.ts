/*
 * Answers the copy and cut commands with a payload of HTML, plain text and resources. Sources are
 * tried in a fixed order and the first that applies wins: content copied ahead, a selection from
 * the title, text in a code block's title or tools, what lies beside the document, and last the
 * document's own selection. Removal for a cut comes after the payload has been read.
 */
import { NodeSelection } from 'prosemirror-state';
import { CellSelection } from 'prosemirror-tables';
import { EventAction, EventCategory } from '../../common/analytics/vocabulary';
import { inertDocument } from '../../common/dom/inertDocument';
import { track } from '../base/analytics/analyticsTracker';
import { isInCodeBlckTool } from '../base/blocks/codeBlocks';
import { takeCopied } from '../base/clipboard/copiedAhead';
import type { CommandCall, CommandModule } from '../base/commands/commandModule';
import { platform } from '../base/config/platform';
import { anchorChildNode, findAncestorElement } from '../base/page/domNodes';
import { onceOnWindow, selectLastClickedPoint } from '../base/page/lastClick';
import {
  copyFromTextInput,
  deleteTextInputSelection,
  findTextInput,
  isInsideTextInput,
} from '../base/page/textFields';
import { selectedRect } from '../base/tables/tableSelection';
import { clipboardMarkup } from './clipboardMarkup.carried';
import { clipboardPlainText } from './clipboardText';
import { copyFromTitle, rangeFromTitle } from './copyFromTitle';
import { cutSelected } from './lastCut';
import type { ClipboardPayload, CopyKind, CopyOptions } from './serializeSelection';

/**
 * An HTML parser drops cells and rows that stand outside a table, so each entry adds the missing
 * ancestors: markup that starts with a cell gets a row, a body and a table.
 */
const wrappers: [first: RegExp, before: string, after: string][] = [
  [/^\s*<td\b/i, '<table><tbody><tr>', '</tr></tbody></table>'],
  [/^\s*<tr\b/i, '<table><tbody>', '</tbody></table>'],
  [/^\s*<tbody\b/i, '<table>', '</table>'],
];

/** The HTML of the page's own selection, so that it stands alone. */
function domSelectionMarkup(selection: globalThis.Selection | null): string {
  if (!selection?.rangeCount) return '';
  const range = selection.getRangeAt(0);
  const holder = inertDocument.createElement('div');
  holder.append(range.cloneContents());
  let markup = holder.innerHTML;
  const { commonAncestorContainer: container } = range;
  const around = container instanceof Element ? container : container.parentElement;
  // Markup that starts with bare text has lost the element around it. Plain "one " followed by a
  // bold "two" from a paragraph gets a childless copy of that paragraph as its parent; text
  // without any tags stays bare.
  if (!markup.startsWith('<') && (range.collapsed || markup.includes('<')) && around) {
    const copy = inertDocument.importNode(around, false);
    copy.innerHTML = markup;
    markup = copy.outerHTML;
  }
  const wrapper = wrappers.find(([first]) => first.test(markup));
  if (wrapper) return wrapper[1] + markup + wrapper[2];
  if (!/^\s*<li\b/i.test(markup)) return markup;
  // With several items selected the common ancestor is the list itself, which closest also tests.
  // Where no list is found, the items become an unordered one.
  const tag = around?.closest('ol, ul')?.nodeName === 'OL' ? 'OL' : 'UL';
  return `<${tag}>${markup}</${tag}>`;
}

const hasClass = (name: string) => (element: Element) => element.classList.contains(name);

/** The head records of the columns that a selection of whole columns covers. */
function copiedHeadInfos(selection: CellSelection): unknown[] {
  if (!selection.isColSelection()) return [];
  const { left, right } = selectedRect(selection);
  // The right edge is exclusive: left 1 and right 3 give the records at 1 and 2. The clone keeps
  // later changes away from the node's own attributes.
  return structuredClone(selection.$anchorCell.node(-1).attrs.headInfos ?? []).slice(left, right);
}

/** What of the page, not of the document, is selected: a field, a code block's bar, markup shown as it came. */
function copyBesideDocument(
  { html, plain }: CopyOptions,
  selection: globalThis.Selection | null,
  cutting: boolean,
): ClipboardPayload | null {
  const anchor = anchorChildNode(selection);
  // A field within a code block is passed over, so that the block can still be serialized from the
  // document.
  if (isInsideTextInput(anchor) && !findAncestorElement(anchor, hasClass('codeblock-root'), 'BODY', true)) {
    const field = findTextInput(anchor);
    const payload = copyFromTextInput(field);
    if (cutting && payload.plain) deleteTextInputSelection(field);
    return payload;
  }
  if (!findAncestorElement(anchor, hasClass('nestedSelectable'))) return null;
  const markup = domSelectionMarkup(selection);
  return { resources: [], html: html ? markup : '', plain: plain ? clipboardPlainText(markup) : '' };
}

function copy({
  name,
  value,
  state,
  dispatch,
  view,
}: CommandCall<Partial<CopyOptions> | null>): ClipboardPayload {
  // Without a dispatch nothing copied ahead is taken, and the present selection is read instead.
  const copied = dispatch && takeCopied(name);
  if (copied) return copied as ClipboardPayload;
  const options: CopyOptions = { html: true, plain: true, resources: true, ...value };
  const fromTitle = name === 'copy' && rangeFromTitle(view);
  if (fromTitle) return copyFromTitle(view, fromTitle, options);
  const { selection } = state;
  const domSelection = getSelection();
  const anchor = anchorChildNode(domSelection);
  // Without a dispatch or an editable view, a cut yields its payload but removes nothing.
  const cutting = name === 'cut' && !!dispatch && view.editable;

  let kind: CopyKind = '';
  let headInfos: unknown[] = [];
  // The anchor resolves in front of its cell, so its parent is the row and one level further up is
  // the table.
  if (selection instanceof CellSelection && selection.$anchorCell.node(-1).type.name === 'smarttable') {
    kind = 'smarttable';
    headInfos = copiedHeadInfos(selection);
  }
  if (selection instanceof NodeSelection && selection.node.type.name === 'mathblock') kind = 'mathblock';
  const inCodeTools = isInCodeBlckTool(domSelection);
  const { findCodeBlock, serializeSelection } = clipboardMarkup();
  if (inCodeTools || findCodeBlock(selection)) {
    kind = 'codeblock';
    const inTitle = anchor instanceof Element && anchor.classList.contains('cm-title');
    // A block selected as a node skips this and is serialized whole, even if the page's selection
    // is in its title.
    if (!(selection instanceof NodeSelection) && (inTitle || inCodeTools)) {
      const text = String(domSelection ?? '');
      return { resources: [], html: text, plain: text };
    }
  }

  const beside = copyBesideDocument(options, domSelection, cutting);
  if (beside) return beside;

  const payload = serializeSelection(options, state, view, kind, headInfos);
  // Must follow serializing, as the cut removes what was just read and is handed its HTML.
  if (cutting) cutSelected(view, payload.html, dispatch);
  if (name === 'copy' && kind === 'codeblock' && platform.getIsMobileClient())
    onceOnWindow(() => selectLastClickedPoint(view), ['mousedown', 'contextmenu']);
  if (dispatch) track(EventCategory.NoteCopy, name === 'cut' ? EventAction.CopyCut : EventAction.CopyNormal);
  return payload;
}

export const copyCommand: CommandModule<Partial<CopyOptions> | null> = { execCommand: copy };
