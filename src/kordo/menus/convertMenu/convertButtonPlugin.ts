/*
 * Turns a press on a block's handle into that block's menu and keeps the open menu tied to the
 * block. List handles are served by mousedown and mouseup together, other block handles by click;
 * both routes yield a position and a rectangle for openMenu. That checks the place, then asks the
 * host on a phone or fills the store elsewhere. The plugin's state holds the block's position, and
 * each transaction that changes the document moves it along. After such a change the open menu
 * gets fresh callbacks or is closed.
 */
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { textKinds } from '../../base/blocks/textKinds';
import { platform } from '../../base/config/platform';
import { findAncestorPos } from '../../base/document/findNodes';
import { followNode, type KeptRange, keepNode } from '../../base/document/keptRanges';
import { tellBlock } from '../../base/document/toldBlocks';
import { commentsForMenu } from '../../base/editor/commentHooks';
import { noteLives } from '../../base/editor/noteLives';
import { rectInWindow, windowCoords } from '../../base/geometry/domGeometry';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { liFor } from '../../base/lists/listItems';
import { hasRole, isClosedBox } from '../../base/schema/nodeRoles';
import type { ConvertMenuItem } from '../../base/store/actions';
import { hideConvertMenu, showConvertMenu } from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { blockActions } from './blockActions';
import { blockTypeOf } from './blockTypeOf';
import { isConvertible } from './convertible';

/** What a block can be turned into, in the current language. */
const convertMenuItems = (): ConvertMenuItem[] =>
  textKinds.blockMenu().map(({ name, labels, menuText }) => ({
    name,
    label: labels.convertMenu,
    icon: name,
    tip: kordoL10n.t(menuText),
  }));

/** Its state is where the block stands whose menu was opened last; null once that block is gone. */
const key = new PluginKey<number | null>('convermenu');

/**
 * Handles matching this are answered by mousedown and mouseup, and blockOfHandle takes the list
 * item for them instead of the nearest enclosing block.
 */
const listHandle = '.list-drag-handle';

/**
 * Gives the position just before the handle's block, which is what nodeAt needs. For a handle
 * inside a top-level paragraph that opens at 5, the resolved position may be 6, and before() leads
 * back to 5.
 */
function blockOfHandle(view: EditorView, handle: Element): number | undefined {
  const $pos = view.state.doc.resolve(view.posAtDOM(handle, 0));
  if (handle.matches(listHandle)) return liFor($pos, true)?.pos;
  const next = $pos.nodeAfter;
  // An atom is not entered, so the position already stands in front of it and is the answer as it
  // is.
  if (next?.isAtom && !next.isInline) return $pos.pos;
  // At depth 0 there is no enclosing block, and before() would throw there.
  return $pos.depth ? $pos.before() : undefined;
}

/**
 * The position lies before the block, so $pos.parent is the block's container, not the block
 * itself. Inside a table the answer is no except on mobile, whatever the plugins say.
 */
function isAllowed(view: EditorView, pos: number): boolean {
  const $pos = view.state.doc.resolve(pos);
  const inTable = findAncestorPos($pos, node => hasRole(node, 'table'));
  if (inTable && !platform.getIsMobile()) return false;
  // Elsewhere than directly in a note or list, one plugin's truthy answer is enough: someProp
  // stops at the first.
  return (
    hasRole($pos.parent, 'note', 'list') ||
    !!view.someProp('convertButtonClickPosHandler', allows => allows(view, pos))
  );
}

/**
 * What both routes hand to openMenu. For a list the rectangle is measured at mousedown, since the
 * handle may be replaced before the menu opens.
 */
interface Press {
  pos: number;
  rect: { left: number; top: number; width: number; height: number };
}

/**
 * A width that truncates to 0 is replaced by the height: a box of 0.6 by 18.4 is reported as 18 by
 * 18.
 */
function rectOf(handle: Element): Press['rect'] {
  const { left, top, width, height } = rectInWindow(handle.firstElementChild ?? handle);
  return { left, top, width: Math.trunc(width) || Math.trunc(height), height: Math.trunc(height) };
}

function askHost(view: EditorView, blockType: string, { pos, rect }: Press): void {
  view.dom.blur();
  const { left, top, width, height } = rect;
  // Keeps sizes between 1 and 20, with 0 raised to the maximum: 12 stays 12, while 0 and 34 both
  // become 20.
  const atMost = (size: number) => (size === 0 || size > 20 ? 20 : size);
  HostNotifier.send('showBlockMenu', {
    blockType,
    pos: tellBlock(view, pos),
    rect: { left: Math.trunc(left), top: Math.trunc(top), width: atMost(width), height: atMost(height) },
    ...commentsForMenu(view),
  });
  const block = view.state.doc.nodeAt(pos);
  if (block && (hasRole(block, 'code') || isClosedBox(block))) {
    analyticsHelper(`${blockType}_fourspot_click`, 'note_editor_block');
  }
}

function showMenu(view: EditorView, node: Node, blockType: string, { pos, rect }: Press): void {
  const { parent } = view.state.doc.resolve(pos);
  // The position must be in the plugin's state before the menu shows, because followBlock looks
  // there for the block on the next change. The meta alone leaves the document as it is, so pos
  // still fits it.
  view.dispatch(view.state.tr.setMeta(key, pos));
  const beside = windowCoords(view, pos);
  // Lists and boxes get the menu 25 pixels below the block's own start; other blocks get it at the
  // handle's lower left corner, so a handle at 100 with height 18 gives 118.
  const at = hasRole(view.state.schema.nodes[blockType], 'list', 'box')
    ? { left: beside.left, top: beside.top + 25 }
    : { left: rect.left, top: rect.top + rect.height };
  // The scroll offset turns window coordinates into page ones: 118 on a page scrolled by 300
  // becomes 418. The callbacks are bound to this node and position, which is why followBlock has
  // to renew them after edits.
  dispatchToStore(
    showConvertMenu({
      hideCopy: ['bookFragment', 'userExperience'].includes(blockType),
      menus: isConvertible(blockType) ? convertMenuItems() : [],
      pos: { left: at.left, top: at.top + (document.scrollingElement?.scrollTop ?? 0) },
      // An item is what its list is.
      nodeTypeName: blockType === 'li' ? parent.type.name : blockType,
      callbacks: blockActions(view, node, blockType, pos),
    }),
  );
  analyticsHelper('move', 'block_selection');
}

/** Others may write while the menu is open: it goes on acting on its own block, or closes. */
function followBlock(view: EditorView, before: EditorState): void {
  const { doc } = view.state;
  // Documents are immutable, so the same object means that nothing was written.
  if (doc === before.doc || !editorStore.getState().convertMenu.show) return;
  const blockIn = (state: EditorState) => {
    const pos = key.getState(state);
    // The typeof test lets position 0 through, which a plain truth test would take for no block.
    const node = typeof pos === 'number' && state.doc.nodeAt(pos);
    return node ? { node, pos, type: blockTypeOf(node) } : undefined;
  };
  // Each state is asked for its own position: if five positions are inserted above a block at 12,
  // this compares the block at 12 before with the one at 17 now. A block that changed its type
  // closes the menu, since the menu was built for the old type.
  const block = blockIn(view.state);
  dispatchToStore(
    block && block.type === blockIn(before)?.type
      ? showConvertMenu({ callbacks: blockActions(view, block.node, block.type, block.pos) })
      : hideConvertMenu(),
  );
}

function pressOf(view: EditorView, handle: Element): Press | undefined {
  const pos = blockOfHandle(view, handle);
  return pos === undefined ? undefined : { pos, rect: rectOf(handle) };
}

function openMenu(view: EditorView, press: Press): void {
  // Read from the current document, because a list press arrives here only after a timer and
  // others may have written meanwhile.
  const node = view.state.doc.nodeAt(press.pos);
  if (!node || !isAllowed(view, press.pos)) return;
  const blockType = blockTypeOf(node);
  if (platform.getIsMobile()) askHost(view, blockType, press);
  else showMenu(view, node, blockType, press);
}

/**
 * Below 5 pixels counts as a click: a move of 3 across and 3 down does (about 4.2), 3 and 4 does
 * not.
 */
const isSamePlace = (one: MouseEvent, other: MouseEvent) =>
  Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < 5;

const handleAt = ({ target }: Event, selector: string) => (target as Element).closest?.(selector);

/** A click on a block's handle opens the block's menu; on a phone the host shows one. */
export function convertButtonPlugin(): Plugin {
  // A list may draw its handles anew while one is pressed, so that no click arrives from them. Others go on writing.
  let pressed: { place: KeptRange; rect: Press['rect']; event: MouseEvent } | undefined;
  return new Plugin<number | null>({
    key,
    state: {
      init: () => null,
      // A position in the meta wins, 0 included. A null there would fall through to the followed
      // position, so the meta cannot clear the state; only the block's disappearance does.
      apply(tr, pos) {
        const place = pos === null || !tr.docChanged ? undefined : followNode(tr, pos);
        return tr.getMeta(key) ?? (place ? (place.isGone ? null : place.pos) : pos);
      },
    },
    view: () => ({ update: followBlock }),
    props: {
      handleDOMEvents: {
        mousedown(view, event) {
          const handle = view.editable && !event.button && handleAt(event, listHandle);
          const press = handle && pressOf(view, handle);
          // A press whose mouseup never arrived here may still be held, so its place is released
          // before a new one is kept.
          pressed?.place.drop();
          pressed = press ? { place: keepNode(view, press.pos), rect: press.rect, event } : undefined;
          return false;
        },
        mouseup(view, event) {
          const press = pressed;
          // Cleared first, so that one press can open one menu at most. From here on, both
          // branches below must release its place.
          pressed = undefined;
          if (!press) return false;
          const { place, rect } = press;
          if (!isSamePlace(press.event, event)) place.drop();
          else
            noteLives.current.setTimeout(() => {
              place.drop();
              // By the time the timer fires the view may be destroyed or the block deleted. The
              // position is the followed one, the rectangle still that of the mousedown.
              if (!view.isDestroyed && !place.isGone) openMenu(view, { pos: place.from, rect });
            });
          return false;
        },
        click(view, event) {
          const handle = view.editable && handleAt(event, '.block-drag-handle');
          const press = handle && pressOf(view, handle);
          if (press) openMenu(view, press);
          return false;
        },
        keydown() {
          // The key only closes the menu; returning false leaves it to the editor as well.
          if (editorStore.getState().convertMenu.show) dispatchToStore(hideConvertMenu());
          return false;
        },
      },
    },
  });
}
