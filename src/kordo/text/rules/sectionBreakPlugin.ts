/*
 * Keeps section breaks out of sight and removes them by Backspace and Delete, and tells the host
 * of Enter and Backspace. Its key commands all return false, so the key still does its usual work
 * afterwards.
 */
import { keydownHandler } from 'prosemirror-keymap';
import { type Command, Plugin, PluginKey } from 'prosemirror-state';
import type { NodeView } from 'prosemirror-view';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';

/** Deletes the section break beside the caret's block, and leaves the key to others. */
const removeBreak =
  (side: 'nodeBefore' | 'nodeAfter', notify = false): Command =>
  (state, dispatch, view) => {
    const { $from, empty } = state.selection;
    // A selected range ends here, before the host is told. At depth 0 there is no block whose edge
    // could be asked for.
    if (!empty || !$from.depth) return false;
    const edge = side === 'nodeBefore' ? $from.before() : $from.after();
    if (state.doc.resolve(edge)[side]?.type.name === 'sectionbreak') {
      // A break is one position wide: behind `p(a)` it lies from 3 to 4, so from edge 4 the
      // deletion starts at 3.
      const start = side === 'nodeBefore' ? edge - 1 : edge;
      dispatch?.(state.tr.delete(start, start + 1));
    }
    if (notify && view?.hasFocus()) HostNotifier.send('editorBackspace');
    return false;
  };

/** The page that frames the editor moves its content when a line is added. */
function isFramedCarrier(): boolean {
  // Reading the document of a parent from another origin throws, which counts as not framed.
  try {
    return (
      window.parent !== window && window.parent.document.body.classList.contains('multi-media-carrier-page')
    );
  } catch {
    return false;
  }
}

const reportEnter: Command = (_state, _dispatch, view) => {
  if (!view?.hasFocus()) return false;
  HostNotifier.send('editorEnter');
  if (platform.getIsAndroid() && isFramedCarrier()) {
    setTimeout(() => {
      // The view may have been destroyed during the 200 ms.
      if (!view.isDestroyed) view.dispatch(view.state.tr.scrollIntoView());
    }, 200);
  }
  return false;
};

class SectionBreakView implements NodeView {
  readonly dom = document.createElement('hr');

  constructor() {
    this.dom.dataset.sectionbreak = 'true';
    this.dom.style.display = 'none';
  }
}

export const sectionBreakPlugin = () =>
  new Plugin({
    key: new PluginKey('sectionbreak'),
    props: {
      nodeViews: { sectionbreak: () => new SectionBreakView() },
      handleKeyDown: keydownHandler({
        Enter: reportEnter,
        Backspace: removeBreak('nodeBefore', true),
        'Mod-Backspace': removeBreak('nodeBefore', true),
        Delete: removeBreak('nodeAfter'),
        'Mod-Delete': removeBreak('nodeAfter'),
      }),
    },
  });
