/*
 * Adds to the elements of marked paragraphs what makes them look like a card: a wrap class and a
 * guid element, and for thoughts also an invitation to write and a footer. Creating or removing a
 * dressing asks for a delayed refresh of the card classes, because the neighbours may change their
 * place too. The dressings of thoughts are also kept in a shared set, so that all of them can
 * renew the invitation when one comes or goes.
 */
import type { ViewMutationRecord } from 'prosemirror-view';
import { debounce } from '../../common/timing/debounce';
import { kordoL10n } from '../base/l10n/localizer';
import { markerKind, markerPayload } from '../base/schema/markerGroupFinder';
import { LazyRoot } from '../base/views/LazyRoot';
import { lateComponent } from '../base/views/lateComponent';
import { fixedElement } from '../base/views/makeElement';
import type { MarkedParagraph, MarkerDressing } from '../base/views/markerParagraphs';
import { refreshMarkerGroupClasses } from './markerClasses';

const ExperienceFooter = lateComponent(
  async () => (await import(/* webpackChunkName: 'components' */ './ExperienceFooter')).ExperienceFooter,
);

/** The paragraphs of the reader's thoughts around one, and whether anything is written in them. */
function thoughtsAround({ view, node, getPos }: MarkedParagraph): { start: number; hasText: boolean } | null {
  const pos = getPos();
  // The position is undefined when the paragraph is no longer in the document.
  if (pos === undefined) return null;
  const guid = markerPayload(node)?.guid;
  const $pos = view.state.doc.resolve(pos);
  const { parent } = $pos;
  const belongs = (index: number) => {
    const sibling = parent.maybeChild(index);
    return markerKind(sibling) === 'userExperience' && markerPayload(sibling)?.guid === guid;
  };
  const index = $pos.index();
  let start = pos;
  let hasText = false;
  // Walks up to the first thought of the passage, moving the start back by each node's size. From
  // a thought at 8 with an empty one of size 2 above it, the start becomes 6.
  for (let i = index - 1; i >= 0 && belongs(i); i--) {
    start -= parent.child(i).nodeSize;
    hasText ||= parent.child(i).childCount > 0;
  }
  // Starts at the paragraph itself and goes down only until some content is found, since one
  // written line settles the answer.
  for (let i = index; !hasText && belongs(i); i++) hasText = parent.child(i).childCount > 0;
  return { start, hasText };
}

/** What the paragraphs of a marked passage have around their text: together they look like one card. */
abstract class Dressing implements MarkerDressing {
  /**
   * The card classes are worked out from this element, which is looked up as a direct child of the
   * paragraph, so it must not be nested deeper.
   */
  private readonly guidDom = fixedElement('div', 'guid');

  constructor(
    protected readonly paragraph: MarkedParagraph,
    private readonly wrapClass: string,
  ) {
    const { dom, node } = paragraph;
    dom.classList.add(wrapClass);
    this.guidDom.dataset.guid = markerPayload(node)?.guid ?? '';
    dom.append(this.guidDom);
    refreshMarkerGroupClasses();
  }

  update(): void {}

  /**
   * The card classes are set from outside the editor. If these changes were not ignored,
   * ProseMirror would take them for edits and might redraw the paragraph.
   */
  ignoresMutation({ type, target }: ViewMutationRecord): boolean {
    return type === 'attributes' && target === this.paragraph.dom;
  }

  destroy(): void {
    // The element belongs to the paragraph and not to the dressing, so the classes set by the card
    // refresh have to be taken off here as well.
    this.paragraph.dom.classList.remove(
      this.wrapClass,
      'header',
      'footer',
      'bookClose',
      'userClose',
      'hidden-edit-icon',
    );
    this.guidDom.remove();
    refreshMarkerGroupClasses();
  }
}

class BookFragmentDressing extends Dressing {
  constructor(paragraph: MarkedParagraph) {
    super(paragraph, 'bookFragmentWrap');
  }
}

/**
 * Shared by all editors on the page; a dressing enters in its constructor and must leave in
 * destroy, or it would be updated after its end.
 */
const thoughts = new Set<UserExperienceDressing>();

/** Another line becomes the first of the thoughts when the one above it goes. */
const refreshInvitations = debounce(() => {
  for (const each of thoughts) each.update();
}, 0);

class UserExperienceDressing extends Dressing {
  private readonly placeholderDOM = fixedElement('span', 'experiencePlaceholder');
  private readonly msgBoxDOM = fixedElement('div', 'bottomMsgBox');
  private readonly root = new LazyRoot(this.msgBoxDOM);

  constructor(paragraph: MarkedParagraph) {
    super(paragraph, 'userExperienceWrap');
    const { dom, node, view } = paragraph;
    this.placeholderDOM.textContent = kordoL10n.t('Tovrasil.userPlaceholder');
    dom.append(this.placeholderDOM, this.msgBoxDOM);
    this.root.render(<ExperienceFooter {...markerPayload(node)} view={view} />);
    thoughts.add(this);
    // By then the paragraph stands in the document's view.
    refreshInvitations();
  }

  /** The first of the thoughts invites to write while all of them are empty. */
  update(): void {
    const { view, dom } = this.paragraph;
    // A delayed run can arrive after the paragraph has left the page or the editor is gone, when
    // its position can no longer be relied on.
    if (!dom.isConnected || view.isDestroyed) return;
    const around = thoughtsAround(this.paragraph);
    // The invitation to switch is that of the first thought, which may be another paragraph than
    // this one. The type check covers a node that has no element at that position.
    const first = around && view.nodeDOM(around.start);
    if (first instanceof Element)
      first.querySelector('.experiencePlaceholder')?.classList.toggle('hidden', around!.hasText);
  }

  ignoresMutation(mutation: ViewMutationRecord): boolean {
    // The footer draws itself and the placeholder is no part of the text, so changes within them
    // must not be read as edits.
    const { target } = mutation;
    return (
      this.msgBoxDOM.contains(target) ||
      this.placeholderDOM.contains(target) ||
      super.ignoresMutation(mutation)
    );
  }

  destroy(): void {
    super.destroy();
    // Leaves the set before the refresh is asked for, so that only the remaining thoughts decide
    // who invites.
    thoughts.delete(this);
    refreshInvitations();
    this.placeholderDOM.remove();
    this.msgBoxDOM.remove();
    this.root.destroy();
  }
}

export const dressMarkedParagraph = (paragraph: MarkedParagraph): MarkerDressing =>
  markerKind(paragraph.node) === 'bookFragment'
    ? new BookFragmentDressing(paragraph)
    : new UserExperienceDressing(paragraph);
