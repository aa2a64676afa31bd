import type { Schema } from 'prosemirror-model';
import { inertDocument } from '../../common/dom/inertDocument';
import type { Further } from '../../common/trust/cleanMarkup';
import { moveChildren, replaceElementTag } from '../base/page/domNodes';
import { cryptPlaceholderImage } from '../base/schema/editorConstants';
import { cleaning } from '../base/vqml/cleaning.carried';
import { removeStyleProperty } from '../base/vqml/styles';
import { updateStyle } from './updateStyle';

const tags = 'vq-media vq-todo vq-crypt embed callout foreign-content ychange'.split(' ');

/** Beyond what documents are made of, all that the rules of the schema read. */
function furtherOf({ nodes, marks }: Schema): Further {
  const names = [...Object.values(nodes), ...Object.values(marks)].flatMap(({ spec }) =>
    Object.keys(spec.attrs ?? {}),
  );
  const attributes = [
    'data-*',
    'class',
    'id',
    'thread-id',
    'thread-status',
    ...names.map(name => name.toLowerCase()),
  ];
  return { tags, attributes };
}

/** A file that is pasted is a resource of the note; any other embedded address would be a page in the page. */
function removeForeignEmbeds(root: Element): void {
  for (const embed of root.querySelectorAll('embed')) {
    if (!embed.getAttribute('data-hash') && !embed.getAttribute('hash') && !embed.id) embed.remove();
    for (const name of ['src', 'url', 'data-url'])
      if (/^\s*(?:https?:|\/\/)/i.test(embed.getAttribute(name) ?? '')) embed.removeAttribute(name);
  }
}

/** The older editor shows a document's pages, or draws a tile, and copies them in the size that they have there. */
function embedFiles(root: ParentNode): void {
  const shownFiles = 'object[data-hash], img.vq-media-rendered[data-hash]';
  for (const shown of root.querySelectorAll<HTMLElement>(shownFiles)) {
    shown.style.height = '';
    for (const name of ['width', 'height']) shown.removeAttribute(name);
    shown.replaceChildren();
    replaceElementTag(shown, 'embed');
  }
}

/** A closed list is copied with all that could be chosen. */
function removeChoices(root: ParentNode): void {
  for (const choices of root.querySelectorAll('select, datalist')) choices.remove();
}

/** What a formula was typeset from, if its letters don't stand in one line: "x²" would read "x2", and a fraction "ba". */
const sourceOf = (formula: Element): string | null | undefined =>
  formula.querySelector('msup, msubsup, mfrac, msqrt, mroot, munder, munderover, mtable') &&
  formula.querySelector('annotation[encoding="application/x-tex"]')?.textContent;

/** Formulas and drawings of other programs arrive as the text that they show. */
function keepDrawnText(root: ParentNode): void {
  for (const drawn of root.querySelectorAll('math, svg')) {
    const isFormula = drawn.localName === 'math';
    const source = isFormula && sourceOf(drawn);
    if (source) {
      (drawn.closest('.katex') ?? drawn).replaceWith(source);
      continue;
    }
    // A typesetter writes a formula twice: for the eye, and for screen readers.
    if (drawn.closest('.katex-mathml')) continue;
    const pieces = drawn.querySelectorAll(isFormula ? 'mi, mn, mo, ms, mtext' : 'text');
    drawn.replaceWith(Array.from(pieces, piece => piece.textContent).join(isFormula ? '' : ' '));
  }
}

/**
 * Text that was locked, and open when it was copied, is locked here as before. What has changed since it was opened,
 * as the other editor lets it, has no digest: that stays text.
 */
const openLocks =
  'div[data-ciphertext], blockquote.vq-crypt[data-ciphertext]:not([data-ciphertext=""])[data-hash]:not([data-hash=""])';

function lockAgain(root: ParentNode): void {
  // What a browser has copied by itself bears the digest from before the change.
  const isByEditor = root.querySelector('[style*="-vq-clipboard"]') !== null;
  for (const open of root.querySelectorAll<HTMLElement>(openLocks)) {
    if (open.localName === 'blockquote' && !isByEditor) continue;
    const lock = inertDocument.createElement('img');
    lock.className = 'vq-crypt';
    lock.src = cryptPlaceholderImage;
    Object.assign(lock.dataset, open.dataset);
    delete lock.dataset.hash;
    open.replaceWith(lock);
  }
}

/** Some systems write a document around what was copied: the line ends beside it are no lines of a note. */
function trimLineEnds(root: Element): void {
  const isLineEnd = (node: Node | null) =>
    node?.nodeType === Node.TEXT_NODE && /^[ \t\f]*[\r\n][ \t\r\n\f]*$/.test(node.nodeValue!);
  while (isLineEnd(root.firstChild)) root.firstChild!.remove();
  while (isLineEnd(root.lastChild)) root.lastChild!.remove();
}

/** The content of clipboard markup with nothing but what a note can hold. `isOwn`: it says that this editor wrote it. */
export function cleanClipboard(dom: Element | DocumentFragment, schema: Schema, isOwn: boolean): Element {
  // Markup that is shown as it came has a cleaner of its own, which leaves it its layout.
  for (const block of dom.querySelectorAll('[data-foreigncontent]'))
    block.setAttribute('vqml', block.innerHTML);
  lockAgain(dom);
  embedFiles(dom);
  keepDrawnText(dom);
  removeChoices(dom);
  schema.cached.clipboardFurther ??= furtherOf(schema);
  const { cleanForeignMarkup, cleanStoredMarkup } = cleaning();
  const clean = isOwn ? cleanStoredMarkup : cleanForeignMarkup;
  const content = moveChildren(dom, inertDocument.createDocumentFragment());
  const root = inertDocument.createElement('div');
  root.append(clean(content, schema.cached.clipboardFurther));
  removeForeignEmbeds(root);
  trimLineEnds(root);
  return root;
}

/** Pictures and cards keep the style that they are read with. */
export function removeClipboardMarkers(root: ParentNode): void {
  for (const element of root.querySelectorAll('[style*="-vq-clipboard"]'))
    updateStyle(element, style =>
      removeStyleProperty(removeStyleProperty(style, '--vq-clipboard'), '--vq-pm-slice'),
    );
}
