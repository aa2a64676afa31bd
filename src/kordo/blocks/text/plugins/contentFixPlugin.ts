/*
 * Puts empty elements as widgets into the lines at the selection's ends. For a given state,
 * decorations walks down from the document to each end and lets fixLine choose the widgets and
 * whether to go deeper. Nothing is stored between states.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { platform } from '../../../base/config/platform';

const entered = 'callout smarttable table tr td p ul ol todolist li blockquote'.split(' ');

/** Cells that hold picked items have no text to fix. */
const hasCapsules = (cell: Node) => ['multipleSelect', 'member'].includes(cell.attrs.typeInfo?.type);

const emptyElement = (tag: 'span' | 'img') => () => {
  const element = document.createElement(tag);
  if (tag === 'span') element.contentEditable = 'false';
  return element;
};

const widget = (pos: number, tag: 'span' | 'img', side: number) =>
  Decoration.widget(pos, emptyElement(tag), { key: `fix-${tag}-${side}`, side, ignoreSelection: true });

/**
 * Gives the web view's caret places that it would miss beside blocks within a line: where the selection
 * begins and where it ends.
 */
function decorations({ doc, selection }: EditorState): DecorationSet | null {
  const found: Decoration[] = [];
  const fixLine = (node: Node, pos: number) => {
    const isText = node.type.name === 'p' || (node.type.name === 'h' && platform.getIsWin());
    if (isText) {
      // Side -10 orders the span before the img with side -1 at the same position.
      found.push(widget(pos + 1, 'span', -10));
      const { firstChild, lastChild } = node;
      if (firstChild?.type.name === 'crypt') found.push(widget(pos + 1, 'img', -1));
      // The img goes just before the closing token: a line at 5 with content size 3 gets it at 5 +
      // 1 + 3 = 9.
      if (lastChild?.isInline && lastChild.isAtom && !lastChild.isText)
        found.push(widget(pos + 1 + node.content.size, 'img', 1));
    }
    return !isText && entered.includes(node.type.name) && !(node.type.name === 'td' && hasCapsules(node));
  };
  const { $from, $to } = selection;
  doc.nodesBetween($from.pos, $from.pos, fixLine);
  // Within one parent a second walk would add the same widgets twice.
  if (!$from.sameParent($to)) doc.nodesBetween($to.pos, $to.pos, fixLine);
  return found.length ? DecorationSet.create(doc, found) : null;
}

export const contentFixPlugin = () =>
  new Plugin({ key: new PluginKey('ContentFix'), props: { decorations } });
