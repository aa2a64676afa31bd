/*
 * Draws markup for which the editor has no blocks as a read-only panel within the note. Each
 * update goes through the same path: the markup is drawn again if it or its resources changed,
 * then the search term is marked in it, then the block's width is fitted. Events in the panel are
 * mostly kept from the editor, so that its text can be selected and copied, and links go to the
 * host. Selecting the block opens a menu whose one action replaces it with ordinary blocks.
 */
import type { Node as DocNode } from 'prosemirror-model';
import { NodeSelection } from 'prosemirror-state';
import type { Decoration, EditorView, NodeView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import type { Untie } from '../../../common/note/NoteLife';
import { matchesIn, plainTermMatcher } from '../../../common/search/searchTermMatcher';
import { addressRuns } from '../../../common/trust/addresses';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { defineIcon, iconElement } from '../../../common/ui/icons/iconSprite';
import { clearPastedFormatting } from '../../base/document/resetBlockFormatting';
import { noteLives } from '../../base/editor/noteLives';
import { pluginKeys } from '../../base/editor/pluginKeys';
import { HostNotifier } from '../../base/host/hostNotifier';
import { isImageFile } from '../../base/resources/fileTypes';
import type { ResourceRecord } from '../../base/resources/ResourceManager';
import { cleanupPopoverMenu, createPopoverMenu, updatePopoverMenu } from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { cleaning } from '../../base/vqml/cleaning.carried';
import { foreignContentToBlocks } from '../../base/vqml/foreignContent';
import './foreign.css';

const icons = {
  markup: defineIcon(
    'foreign-markup',
    '<path d="M8.5 7.5L4 12l4.5 4.5M15.5 7.5L20 12l-4.5 4.5M13.2 5.5l-2.4 13"/>',
  ),
  attachment: defineIcon(
    'foreign-attachment',
    '<path d="M18.5 11.5l-6.3 6.3a4.200 4.200 0 01-6-6l6.700-6.600a2.800 2.800 0 014 4l-6.600 6.500a1.400 1.400 0 01-2-2L14 8"/>',
  ),
};

/**
 * The property name is kept and its value replaced: "position: fixed !important; top: 0" becomes
 * "position: absolute; top: 0". A fixed or sticky element could otherwise cover the editor around
 * the block.
 */
const fixedPlace = /((?:^|["';])\s*position\s*:\s*)(?:fixed|sticky)(\s*(?:!important)?\s*;?)/gi;
const editing = /^(?:key|composition|beforeinput|paste|cut)/;
const copiedAttributes = ['width', 'height', 'alt', 'style', 'hash'];

/** The stored markup as it is shown: cleaned, since a collaborator may have sent it, and kept in its place. */
function drawn(vqml: string, resources: Record<string, ResourceRecord> | null): DocumentFragment {
  // Cleaning comes before parsing, and everything up to the import below happens in a document
  // apart from the page.
  const container = parseInert(cleaning().cleanBoxedMarkup(vqml));
  for (const element of container.querySelectorAll('[style]')) {
    const style = element.getAttribute('style') ?? '';
    element.setAttribute('style', style.replace(fixedPlace, '$1absolute;'));
  }
  const { ownerDocument } = container;
  for (const media of container.querySelectorAll('vq-media')) {
    const hash = media.getAttribute('hash') ?? '';
    // `Object.hasOwn` keeps a hash such as "constructor" from finding an inherited member instead
    // of a record.
    const record = resources && Object.hasOwn(resources, hash) ? resources[hash] : undefined;
    // Without a record the `vq-media` element stays. A later update that brings other resources
    // draws the markup anew and can replace it then.
    if (!record) continue;
    if (isImageFile(record.mime, record.filename)) {
      const picture = ownerDocument.createElement('img');
      // Size and style come from the stored element, so the picture takes the room that the media
      // element was given.
      for (const name of copiedAttributes)
        if (media.hasAttribute(name)) picture.setAttribute(name, media.getAttribute(name) ?? '');
      picture.src = record.url ?? '';
      media.replaceWith(picture);
    } else {
      const file = ownerDocument.createElement('span');
      file.className = 'attachment-placeholder';
      file.setAttribute('hash', hash);
      file.textContent = record.filename || 'Untitled Attachment';
      media.replaceWith(file);
    }
  }
  for (const secret of container.querySelectorAll('vq-crypt')) {
    const placeholder = ownerDocument.createElement('span');
    placeholder.className = 'crypt-placeholder';
    secret.replaceWith(placeholder);
  }
  const fragment = document.createDocumentFragment();
  // The nodes belong to the other document, so the page gets deep copies of them.
  fragment.append(...[...container.childNodes].map(child => document.importNode(child, true)));
  for (const file of fragment.querySelectorAll('.attachment-placeholder'))
    file.append(iconElement(icons.attachment, 14));
  return fragment;
}

/** Wraps what the note's search has found, which may run over several text nodes. */
function accentuate(panel: HTMLElement, term: string | RegExp): void {
  // The texts are joined before the search, so that a term is found across formats. In "one t",
  // "wo", " three" the term "two" is found at 4 to 7: the second text covers 5 to 7 and is wrapped
  // whole, the first covers 0 to 5 and is wrapped from 4.
  const walker = document.createTreeWalker(panel, NodeFilter.SHOW_TEXT);
  const texts: Text[] = [];
  while (walker.nextNode()) texts.push(walker.currentNode as Text);
  const found = [...matchesIn(plainTermMatcher(term), texts.map(({ data }) => data).join(''))];
  let end = texts.reduce((length, { data }) => length + data.length, 0);
  for (const text of texts.reverse()) {
    const start = end - text.data.length;
    // Within a text the hits are taken from last to first. Wrapping splits the text node and
    // leaves `text` with the part in front, so the offsets of earlier hits still hold; going
    // forwards, they would point past its end.
    for (const [from, to] of found.filter(([from, to]) => from < end && to > start).reverse()) {
      const range = document.createRange();
      range.setStart(text, Math.max(from - start, 0));
      range.setEnd(text, Math.min(to - start, text.data.length));
      // Each range stays within one text node. `surroundContents` throws when a range cuts through
      // an element.
      range.surroundContents(element('accentuate', 'accentuate'));
    }
    end = start;
  }
}

function element(tag: string, className = '', text = ''): HTMLElement {
  const made = document.createElement(tag);
  made.className = className;
  made.textContent = text;
  return made;
}

/** Markup that the editor has no blocks for: shown as it came, to read, and to turn into blocks. */
export class ForeignContentView implements NodeView {
  readonly dom = element('foreign-content');
  private readonly panel = element('div', 'inner nestedSelectable');
  /**
   * One abort removes every listener that was added with its signal.
   */
  private readonly listeners = new AbortController();
  /**
   * The attributes that the panel was last drawn from. Being empty at first, they make the
   * constructor's `refresh` draw any markup there is.
   */
  private shown: DocNode['attrs'] = {};
  /**
   * The term that is marked in the panel now, or null when nothing is.
   */
  private term: string | RegExp | null = null;
  private popover: string | undefined;
  private untie?: Untie;
  private destroyed = false;

  constructor(
    private node: DocNode,
    private readonly view: EditorView,
    private readonly getPos: () => number | undefined,
  ) {
    const header = element('div', 'header');
    header.append(iconElement(icons.markup, 16), element('span', 'title', 'Pasted HTML'));
    const wrapper = element('div', 'wrapper');
    wrapper.append(this.panel);
    this.panel.tabIndex = 0;
    this.dom.contentEditable = 'false';
    this.dom.append(header, wrapper);
    // Header and panel differ: a click on the header selects the block as a node, while the panel
    // keeps presses to itself for reading and copying.
    const { signal } = this.listeners;
    header.addEventListener('click', () => this.select(), { signal });
    this.panel.addEventListener('click', event => this.openLink(event), { signal });
    this.panel.addEventListener('auxclick', event => this.openLink(event), { signal });
    this.panel.addEventListener('mousedown', event => this.takeFocus(event), { signal });
    this.panel.addEventListener('touchstart', event => this.takeFocus(event), { signal, passive: true });
    this.panel.addEventListener('dragstart', event => event.preventDefault(), { signal });
    this.refresh();
  }

  update(node: DocNode, decorations: readonly Decoration[]): boolean {
    // False makes ProseMirror drop this view and build one for the other kind of node.
    if (node.type !== this.node.type) return false;
    this.node = node;
    // The order matters: a redraw throws the marks away and resets `term`, so that `highlight`
    // sets them again, and `fit` has to measure what is finally shown.
    this.refresh();
    this.highlight(decorations);
    this.fit();
    if (this.popover)
      dispatchToStore(updatePopoverMenu({ id: this.popover, enabled: true, items: this.items() }));
    return true;
  }

  selectNode(): void {
    // The menu only offers to change the note, so a read-only note gets none.
    if (!this.view.editable) return;
    this.dom.classList.add('selected');
    this.popover = dispatchToStore(createPopoverMenu({ targetElement: this.dom, items: this.items() }));
    // The open menu is entered among the note's edits with a way to close it; `closePopover` takes
    // the entry back.
    this.untie = noteLives.current.edits.open({ close: () => this.closePopover() });
  }

  deselectNode(): void {
    this.dom.classList.remove('selected');
    this.closePopover();
  }

  /** In the panel the user reads and copies: a key there would edit the note at a selection that isn't seen. */
  stopEvent = ({ type, target }: Event) => editing.test(type) && this.panel.contains(target as Node);
  /**
   * Marks, redraws and sizes change the DOM here without a change of the document. ProseMirror
   * must not read them back as edits or redraw the node for them.
   */
  ignoreMutation = () => true;

  destroy(): void {
    // Ends the waiting in `fit`, which would otherwise go on for a view that never gets into the
    // page.
    this.destroyed = true;
    this.listeners.abort();
    this.closePopover();
  }

  /** On a phone a tap beside the text goes past the editor. */
  private select(): void {
    const pos = this.getPos();
    const { state, editable } = this.view;
    // A block that is selected already gets no second transaction. `getPos` gives undefined once
    // the node has left the document.
    const isSelected = state.selection instanceof NodeSelection && state.selection.from === pos;
    if (pos === undefined || !editable || isSelected) return;
    this.view.dispatch(state.tr.setSelection(NodeSelection.create(state.doc, pos)));
  }

  private closePopover(): void {
    this.untie?.();
    if (this.popover) dispatchToStore(cleanupPopoverMenu(this.popover));
    this.popover = undefined;
  }

  private refresh(): void {
    const { vqml, resources } = this.node.attrs;
    // Resources are compared as well, since a picture's record may change while the markup stays
    // the same. With both unchanged the DOM is left alone, and with it whatever the user has
    // selected in the panel.
    if (!vqml || (vqml === this.shown.vqml && resources === this.shown.resources)) return;
    this.shown = { vqml, resources };
    // The new content carries no marks. With the old term kept, `highlight` would take it for
    // marked and return early.
    this.term = null;
    this.panel.replaceChildren(drawn(vqml, resources));
  }

  private highlight(decorations: readonly Decoration[]): void {
    // The last decoration with a term counts. Without any, the term is null, and the marks that
    // are there get removed.
    const term = decorations.filter(({ spec }) => spec.term).at(-1)?.spec.term ?? null;
    if (term === this.term) return;
    for (const mark of this.panel.querySelectorAll('accentuate')) mark.replaceWith(...mark.childNodes);
    // Unwrapping leaves the text in pieces; joining them brings back the text nodes that were
    // there before the marks.
    this.panel.normalize();
    if (term) accentuate(this.panel, term);
    this.term = term;
  }

  /**
   * Serves `click` and `auxclick` alike, so the middle button opens links, too.
   */
  private openLink(event: MouseEvent): void {
    // Drawings and picture maps have links, too.
    const link = (event.target as Element).closest('a[*|href], area[href]');
    // `closest` may climb out of the panel, hence the check that the link lies within. Buttons
    // above 1 are left to the browser, which keeps the context menu.
    if (!link || !this.panel.contains(link) || event.button > 1) return;
    event.preventDefault();
    event.stopPropagation();
    // An SVG link may carry its address as `xlink:href`, which the selector's `*|href` finds but a
    // plain `href` lookup doesn't.
    const href = link.getAttribute('href') ?? link.getAttribute('xlink:href');
    // The browser's own handling is already prevented at this point, so a link whose address would
    // run as code does nothing at all.
    if (addressRuns(href)) return;
    HostNotifier.send('openLink', { module: 'link', action: 'open', eventType: 'tap', href });
  }

  /** The panel's text can be selected and copied; the page must not jump to its top for it. */
  private takeFocus(event: Event): void {
    // The editor listens further up; without this it would handle the press and move its own
    // selection.
    event.stopPropagation();
    // Pressing into a panel with marked hits ends the search, which takes the marks out of the
    // text one is about to select.
    if (this.term && pluginKeys.find.getState(this.view.state)?.term)
      this.view.dispatch(this.view.state.tr.setMeta(pluginKeys.find, { action: 'clear' }));
    // The focus is set in a later task, after the browser has done its own part of the press.
    if (document.activeElement !== this.panel) setTimeout(() => this.panel.focus({ preventScroll: true }));
  }

  /** Wide markup may grow beyond the note's column on both sides. */
  private fit(): void {
    if (this.destroyed) return;
    // Outside the page every measure is zero, so it tries again until the element is attached or
    // the view destroyed.
    if (!this.dom.isConnected) {
      setTimeout(() => this.fit());
      return;
    }
    const { panel, dom } = this;
    const size = this.view.someProp('getNoteWidth')?.call(this.view as never);
    if (!size) return;
    if (panel.scrollHeight > panel.clientHeight) panel.style.minHeight = `${panel.scrollHeight || 400}px`;
    // Half of what is left beside the markup. With a note of 700, a full width of 1000 and markup
    // of 884, it is (700 - 900) / 2 = -100, and each side gets a margin of -100px. Markup that
    // fits gives zero or more, and the margins are cleared.
    const room = (size.noteWidth - Math.min(size.fullWidth, panel.scrollWidth + 16)) / 2;
    const isWide = room < 0;
    dom.style.marginLeft = isWide ? `${Math.ceil(room)}px` : '';
    // Rounding one side up and the other down keeps the sum whole: -100.5 becomes -100 on the left
    // and -101 on the right, 201 in all.
    dom.style.marginRight = isWide ? `${Math.floor(room)}px` : '';
    dom.style.width = isWide ? 'initial' : '100%';
  }

  private items() {
    const label = 'Simplify & Make Editable';
    return [
      {
        id: 'simplify',
        label,
        showsLabel: true,
        icon: commonIcons.pencil,
        enabled: true,
        action: () => this.simplify(),
      },
    ];
  }

  private simplify(): void {
    const pos = this.getPos();
    if (pos === undefined || !this.view.editable) return;
    // Conversion and clearing go into one transaction. If either gives nothing, the note and the
    // menu stay as they are.
    const blocks = foreignContentToBlocks(this.view.state.tr, pos);
    const tr = blocks && clearPastedFormatting(blocks, pos, pos + 1);
    if (!tr) return;
    // The menu hangs on this block's element, which the dispatch is about to replace, so it closes
    // first.
    this.closePopover();
    this.view.dispatch(tr);
  }
}
