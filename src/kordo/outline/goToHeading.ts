import { TextSelection } from 'prosemirror-state';
import { shownPart } from '../../common/dom/shownPart';
import { analyticsHelper } from '../base/analytics/analyticsTracker';
import { openFoldedAncestors } from '../base/blocks/headingFolds';
import { platform } from '../base/config/platform';
import { getEditorInstance } from '../base/editor/editorInstance';
import { scrollCaretIntoView } from '../base/geometry/scrollToCaret';
import { lockScrollHandler } from './tocPlugin';

/** Puts the caret at the end of a heading, opens what hides it and scrolls it below `offset`. */
export function goToHeading(pos: number, offset: number): void {
  const view = getEditorInstance()?.view;
  const heading = view && pos <= view.state.doc.content.size ? view.state.doc.nodeAt(pos) : null;
  if (!view || heading?.type.name !== 'h') return;
  openFoldedAncestors(view, pos);
  const { tr, doc } = view.state;
  view.dispatch(tr.setSelection(TextSelection.create(doc, pos + heading.nodeSize - 1)));
  if (!platform.getIsMobile()) view.focus();
  const dom = view.nodeDOM(pos);
  if (shownPart() && dom instanceof Element) {
    // In a frame as high as its note, the page around it scrolls.
    dom.scrollIntoView({ behavior: 'smooth', block: 'start' });
  } else {
    lockScrollHandler(true);
    scrollCaretIntoView(offset, () => lockScrollHandler(false));
  }
  analyticsHelper('click_menu_heading', 'menu');
}
