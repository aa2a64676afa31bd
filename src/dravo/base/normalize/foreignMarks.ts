import { changeTagName } from '../dom/changeNodes';
import { inlineStyles } from '../dom/layoutStyle';
import { getTagName, isBlockNode, isImageLikeElement, isList, tableObjects } from '../dom/nodeKinds';
import { highlight } from '../styles/highlight';
import { isMetadataAttribute } from '../styles/metadata';
import { declarationsOf, writeStyle } from '../styles/styleText';

/** Files, check boxes, tasks and sections travel as pictures, and their filters read what these say. */
const objectClass = /^vq-(?:media|todo$|crypt$|crypt-hidden$)/;
const revealedSection = 'blockquote.vq-crypt.vq-crypt-revealed[data-ciphertext]';

function keptClasses(element: HTMLElement): string[] {
  if (element.matches(revealedSection)) return ['vq-crypt', 'vq-crypt-revealed'];
  const kept = isImageLikeElement(element) ? objectClass : getTagName(element) === 'table' && /^Mso/;
  return kept ? [...element.classList].filter(name => kept.test(name)) : [];
}

/** Anybody can write to the clipboard: nothing on it may pass for a part of the page. */
export function dropForeignMarks(root: ParentNode): void {
  for (const element of root.querySelectorAll<HTMLElement>('*')) {
    const classes = keptClasses(element);
    const keepsData = isImageLikeElement(element) || element.matches(revealedSection);
    for (const name of element.getAttributeNames()) {
      if (name.startsWith('data-') && !keepsData && !isMetadataAttribute(name)) element.removeAttribute(name);
    }
    if (!keepsData || !element.id.startsWith('vq-media')) element.removeAttribute('id');
    if (getTagName(element) !== 'param') element.removeAttribute('name');
    // Blogs colour words by marks without a ground: those say so.
    if (getTagName(element) === 'mark') element.style.backgroundColor ||= highlight.COLOR;
    if (element.getAttribute('style') === '') element.removeAttribute('style');
    if (classes.length) element.className = classes.join(' ');
    else element.removeAttribute('class');
  }
}

const textStyles = [...inlineStyles, 'text-decoration-line', 'white-space'];
const blockStyles = [...textStyles, 'text-align', 'margin-left', 'list-style-type'];
const tableStyles = [...textStyles, 'text-align', 'width', 'border-color', 'border-width', 'border-style'];
const pictureStyles = ['width', 'height', 'max-width'];

/** A browser writes all that it computed into what it copies: most of it says nothing. */
const saysNothing =
  /^(?:.*: (?:initial|inherit|unset|start|transparent|baseline|rgba\(0, 0, 0, 0\))|text-decoration.*: none.*|white-space: no.*|margin-left: (?![1-9]).*)$/;

function stylesFor(element: HTMLElement): readonly string[] {
  if (isImageLikeElement(element)) return pictureStyles;
  if (tableObjects.includes(getTagName(element))) return tableStyles;
  if (isList(element)) return blockStyles.filter(name => name !== 'margin-left');
  return isBlockNode(element) ? blockStyles : textStyles;
}

/** Of another page's styles only those stay that one could have chosen here, and those of our other editor. */
export function keepNoteStyles(root: ParentNode): void {
  // Without the distance of a paragraph it is a line. Outlook writes "0.0001pt".
  for (const line of root.querySelectorAll('p'))
    if ([line.style.marginTop, line.style.marginBottom].every(margin => Number.parseFloat(margin) < 0.01))
      changeTagName(line, 'div');
  for (const element of root.querySelectorAll<HTMLElement>('[style]')) {
    const { style } = element;
    const kept = new Map<string, string>();
    for (const name of stylesFor(element)) {
      const value = style.getPropertyValue(name);
      if (!value || value.includes('var(') || saysNothing.test(`${name}: ${value}`)) continue;
      kept.set(name === 'text-decoration-line' ? 'text-decoration' : name, value);
    }
    if (style.display === 'none') kept.set('display', 'none');
    const own = declarationsOf(element.getAttribute('style')!).filter(([name]) => name.startsWith('--vq-'));
    writeStyle(element, [...own, ...kept]);
  }
}
