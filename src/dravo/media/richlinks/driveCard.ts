import { parseInert } from '../../../common/dom/inertDocument';
import { mayFetch } from '../../../common/trust/addresses';
import { convertDomToLightMode } from '../../base/colours/darkmode';
import type { Editor } from '../../base/editor/Editor';
import { draw } from '../../base/field/draw';
import { loc } from '../../base/l10n/loc';
import { placeCaretAfter } from '../../base/range/rangePoints';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { getNoteWidth } from '../../base/styles/noteWidth';
import { removeStyle, setStyle } from '../../base/styles/styleText';
import { getIconInfoFromFile, iconClassPrefix } from '../tiles/fileKinds';
import { DISPLAY_TYPE } from './displayType';
import { drawCard } from './drawCard';
import { setLinkText } from './setLinkText';

/** What a card is to show; what is left out stays as it was. */
export interface CardTexts {
  /** The class of the file's icon. */
  icon?: string;
  line1?: string;
  line2?: string;
  connectText?: string;
  thumbnail?: string;
}

export const isMinimal = (card: Element): boolean => card.getAttribute('rev') === DISPLAY_TYPE.MINIMAL;

const getImageDimensions = ({ config }: Editor) =>
  config.client === 'android' ? { width: 320, height: 60 } : { width: 380, height: 55 };

const linkKinds: Record<string, string> = {
  document: 'document',
  spreadsheets: 'spreadsheet',
  presentation: 'presentation',
  drawings: 'drawing',
};

/** The file's type as the service has told it, or else as far as the link gives it away. */
export function getMimeType({ dataset: { type, href = '' } }: HTMLElement): string {
  const kind = Object.keys(linkKinds).find(name => href.includes(`/${name}/`));
  return type || (kind ? `application/vnd.google-apps.${linkKinds[kind]}` : '');
}

export const iconOf = (card: HTMLElement): string =>
  getIconInfoFromFile(getMimeType(card), card.dataset.title || card.dataset.href);

/** A person has written in the link: its text is theirs from then on. */
const isRewritten = (card: HTMLElement) => isMinimal(card) && card.textContent !== card.dataset.line1;

const holdsCaret = (node: Node, editor: Editor) => {
  const range = editor.getRange();
  return Boolean(range?.collapsed && node.contains(range.startContainer));
};

/** The link itself for running text, else a picture in its place that keeps what the link held, in light colours. */
export function convertAnchorToRichlink(anchor: HTMLAnchorElement, editor: Editor): HTMLElement {
  const hadCaret = holdsCaret(anchor, editor);
  let card: HTMLElement = anchor;
  if (!isMinimal(anchor)) {
    card = document.createElement('img');
    for (const { name, value } of anchor.attributes) card.setAttribute(name, value);
    const content = anchor.cloneNode(true) as HTMLElement;
    if (isDarkmodeEnabled()) convertDomToLightMode(content);
    card.dataset.content = content.innerHTML;
    if (editor.config.client === 'win') card.setAttribute('draggable', 'false');
    // Put in before the link goes, so that a caret after the link is after the card.
    anchor.before(card);
    anchor.remove();
  }
  card.dataset.line1 = card.dataset.title;
  card.classList.add('vq-richlink');
  if (hadCaret) placeCaretAfter(card);
  return card;
}

const pictureAttributes = ['src', 'width', 'height', 'draggable'];

/** The link that takes the card's place in the note, with all that it came with. */
export function convertRichlinkToAnchor(card: HTMLElement): HTMLElement {
  if (card.matches('a')) {
    // As a card it would get the file's title again with the next load.
    if (isRewritten(card)) card.removeAttribute('rev');
    return card;
  }
  const anchor = card.ownerDocument.createElement('a');
  for (const { name, value } of card.attributes)
    if (!pictureAttributes.includes(name)) anchor.setAttribute(name, value);
  removeStyle(anchor, 'min-width');
  const { content = '', title, href = '' } = card.dataset;
  anchor.append(...parseInert(content).childNodes);
  setLinkText(anchor, title || href);
  card.replaceWith(anchor);
  return anchor;
}

function renderMinimal(card: HTMLElement, editor: Editor, { line1 }: CardTexts): void {
  if (line1 && line1 !== card.textContent && !isRewritten(card)) {
    const hadCaret = holdsCaret(card, editor);
    card.dataset.line1 = line1;
    setLinkText(card, line1);
    if (hadCaret) placeCaretAfter(card);
  }
  card.classList.remove(...[...card.classList].filter(name => name.startsWith(iconClassPrefix)));
  card.classList.add('google-drive-minimal-title', iconOf(card));
}

function loadThumbnailAsync(url: string): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const image = new Image();
    // A picture that came without leave would make the canvas unreadable.
    image.crossOrigin = 'anonymous';
    image.onload = () => resolve(image);
    image.onerror = () => reject(new Error('the thumbnail of a card could not be loaded'));
    image.src = url;
  });
}

const loadingIcon = 'loading';

function renderSmall(card: HTMLElement, editor: Editor, thumbnail?: HTMLImageElement): void {
  const size = getImageDimensions(editor);
  const { icon = '', line1 = '', line2 = '', connectText } = card.dataset;
  const content = {
    icon: icon.includes(iconClassPrefix) ? icon : undefined,
    line1,
    line2,
    connectText,
    thumbnail,
  };
  const { src, connectBox } = drawCard(content, size);
  card.dataset.connectBox = connectBox ? JSON.stringify(connectBox) : '';
  card.setAttribute('width', String(size.width));
  card.setAttribute('height', String(size.height));
  // A phone may be narrower than the card.
  setStyle(card, 'min-width', `${Math.min(size.width, getNoteWidth(editor.field))}px`);
  card.setAttribute('src', src);
}

/** Draws at once, and once more when a thumbnail has come. No undo takes a drawing back. */
export async function drawPictureAsync(card: HTMLElement, editor: Editor): Promise<void> {
  const { thumbnail } = card.dataset;
  const drawWith = (image?: HTMLImageElement) => draw(editor, () => renderSmall(card, editor, image));
  drawWith();
  if (!thumbnail) return;
  const image = await editor.life.inTime(loadThumbnailAsync(thumbnail));
  if (card.dataset.thumbnail === thumbnail) drawWith(image);
}

export async function renderRichlinkAsync(
  card: HTMLElement,
  editor: Editor,
  texts: CardTexts = {},
): Promise<void> {
  const { dataset } = card;
  // The text of a link is content, and what says whether it was rewritten goes with it.
  if (isMinimal(card)) renderMinimal(card, editor, texts);
  draw(editor, () => {
    dataset.icon = `${editor.config.images.path}/${texts.icon ?? loadingIcon}.svg`;
    dataset.line2 = texts.line2 || dataset.line2 || loc.t('Google Drive');
    dataset.connectText = texts.connectText ?? '';
    dataset.thumbnail = mayFetch(texts.thumbnail) ? texts.thumbnail : '';
    if (!isMinimal(card)) dataset.line1 = texts.line1 || dataset.line1 || dataset.href;
  });
  if (!isMinimal(card)) await drawPictureAsync(card, editor);
}
