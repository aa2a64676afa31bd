/*
 * Connects bookmark cards to ProseMirror and steers the popover that makes them. Clicks and taps
 * go to the handlers for cards. Requests come as metadata on transactions, which `apply` passes on
 * to the store; the popover's state lives there, and the plugin's own state stays null.
 */
import { Plugin } from 'prosemirror-state';
import { hasLeft } from '../../base/document/selectionRanges';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { showsShared } from '../../base/editor/sharedMetas';
import {
  dismissBookmarkPopover,
  dismissLinkPopover,
  showBookmarkPopoverErrorInfo,
  showCreateBookmarkPopover,
} from '../../base/store/actions';
import { dispatchToStore, editorStore } from '../../base/store/editorStore';
import { clickCard, clickCardWhileReadOnly, tapCard } from './bookmarkClicks';

const key = pluginKeys.bookmark;

interface Request {
  clearSelection?: boolean;
  error?: 'network' | 'invalid' | 'other';
  type?: 'create' | 'insert';
  href?: string;
}

function answer({ clearSelection, error, type, href = '' }: Request): void {
  // The order matters: clearing wins over an error, and an error over opening.
  if (clearSelection) dispatchToStore(dismissBookmarkPopover());
  else if (error) dispatchToStore(showBookmarkPopoverErrorInfo({ error }));
  else if (type === 'create' || type === 'insert') {
    // The link popover closes first, so the two don't stand open together. Without `href` the form
    // starts empty, which makes it insert instead of transform.
    dispatchToStore(dismissLinkPopover());
    dispatchToStore(showCreateBookmarkPopover({ url: href, type }));
  }
}

/** Opens a card's link, and opens and closes the popover that makes cards. */
export function bookmarkPlugin(): Plugin {
  return new Plugin({
    key,
    state: {
      init: () => null,
      apply(tr, _, before, after) {
        // Such a transaction returns before its metadata is read, so it neither opens nor closes
        // the popover.
        if (showsShared(tr)) return null;
        const request: Request | undefined = tr.getMeta(key);
        if (request) answer(request);
        // The store is read after the request was answered, so a popover opened by this very
        // transaction is checked as well.
        if (editorStore.getState().bookmarkPopover.show && hasLeft(tr, before, after))
          dispatchToStore(dismissBookmarkPopover());
        return null;
      },
    },
    props: {
      // `direct` is true only for the innermost node under the click, and `clickCard` relies on
      // it.
      handleClickOn: (view, _pos, node, _nodePos, event, direct) => clickCard(view, node, event, direct),
      handleTap: tapCard,
      handleReadOnlyClick: clickCardWhileReadOnly,
    },
  });
}
