/*
 * Shows links to cloud documents as cards and keeps them up to date. A card is drawn at once from
 * what its data attributes hold, then again from the memory cache, the disk cache and the service
 * as each answers. The data attributes are the card's only state: drawing writes them, and clicks
 * read them to tell the menu, the connect text and the document apart. Links of the minimal kind
 * stay text and only take over the title.
 */
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { loc } from '../../base/l10n/loc';
import { EditorLogger } from '../../base/log/editorLog';
import { type Box, drawCard, menuWidth } from './drawCard';
import type { RichlinkProvider } from './RichlinkProvider';

/**
 * Also the form that is cached: fetchRecord adds driveId and parentFolderLink to the service's
 * answer before it is written.
 */
interface DriveRecord {
  title?: string;
  mimeType?: string;
  modifiedDate?: string;
  parents?: { parentLink?: string }[];
  alternateLink?: string;
  driveId?: string;
  parentFolderLink?: string;
}

/**
 * Serves both as the provider's name and as the service for which tokens and error codes are
 * asked.
 */
const service = 'google-drive';
const filesAddress = 'https://www.googleapis.com/drive/v2/files/';
/**
 * The second group is the document's id: 1AbC from a path like document/d/1AbC/edit, or from
 * open?id=1AbC. The first alternative can't run past a question mark or hash, so an id is taken
 * only from the path.
 */
const linkPattern = /^https:\/\/(docs|drive)\.google\.com\/(?:[^?#]*\/d\/|open\?id=)([\w-]+)/;
const log = new EditorLogger('dravo.util.richlink.googledrive');

/** The service wants a person to sign in, or to sign in again. */
const signInCodes: unknown[] = [2001, 2002, 401];
const offlineCodes: unknown[] = [2003, 0];
/**
 * HTTP statuses, which fetchRecord passes on as errorCode.
 */
const noAccessCodes: unknown[] = [403, 404];

/** Names that give a link's kind its picture. */
const kinds: Record<string, string> = {
  document: '.docx',
  spreadsheets: '.xlsx',
  spreadsheet: '.xlsx',
  presentation: '.pptx',
  pdf: '.pdf',
};

const isMinimal = (card: HTMLElement) => card.getAttribute('rev') === 'vq_rl_minimal';
const isPhone = ({ config }: Editor) => ['android', 'ios'].includes(config.client);
/**
 * Both the size a card is drawn at and the measure handleClick scales to; the two have to agree or
 * clicks land beside their targets.
 */
const sizeOf = ({ config }: Editor) =>
  config.client === 'android' ? { width: 320, height: 60 } : { width: 380, height: 55 };

/**
 * The first kind in table order that fits the type or a path segment wins: a type ending in
 * google-apps.document gives file.docx. Without a match the title is used, so its own ending can
 * tell the kind.
 */
function fileNameFor({ dataset }: HTMLElement): string {
  const { type = '', href = '', title = '' } = dataset;
  const kind = Object.keys(kinds).find(name => type.includes(name) || href.includes(`/${name}/`));
  return kind ? `file${kinds[kind]}` : title;
}

/**
 * An empty line falls back to what the card showed before, which lets an error keep the title. The
 * connect text has no such memory: leaving it out clears it, so it goes away once a record
 * arrives.
 */
function render(card: HTMLElement, editor: Editor, line1?: string, line2?: string, connectText = ''): void {
  const { dataset } = card;
  dataset.line1 = line1 || dataset.line1 || dataset.title || dataset.href || '';
  dataset.line2 = line2 || dataset.line2 || loc.t('Google Drive');
  dataset.connectText = connectText;
  // A minimal link keeps its own text until a title is known, and nothing is drawn for it.
  if (isMinimal(card)) {
    if (line1) card.textContent = line1;
    return;
  }
  const size = sizeOf(editor);
  const content = { filename: fileNameFor(card), line1: dataset.line1, line2: dataset.line2, connectText };
  const { src, connectBox } = drawCard(content, size);
  // An empty string stands for no box, and handleClick reads it that way.
  dataset.connectBox = connectBox ? JSON.stringify(connectBox) : '';
  card.setAttribute('width', String(size.width));
  card.setAttribute('height', String(size.height));
  card.setAttribute('src', src);
}

function show(card: HTMLElement, editor: Editor, record: DriveRecord): void {
  const { title, mimeType, modifiedDate, alternateLink, parentFolderLink } = record;
  if (title) card.dataset.title = title;
  if (mimeType) card.dataset.type = mimeType;
  if (alternateLink) card.dataset.alternateLink = alternateLink;
  if (parentFolderLink) card.dataset.parentFolderLink = parentFolderLink;
  // A missing date becomes an invalid one, whose time is NaN, and the second line then names only
  // the service.
  const date = new Date(modifiedDate ?? '');
  const modified = Number.isNaN(date.getTime()) ? '' : `: ${loc.t('Modified')} ${date.toLocaleDateString()}`;
  render(card, editor, title, loc.t('Google Drive') + modified);
}

/**
 * Relies on href having passed canDecorate, since the id is taken from the match without a check.
 */
async function fetchRecord(href: string, token: string): Promise<DriveRecord> {
  const driveId = linkPattern.exec(href)![2];
  const response = await fetch(filesAddress + driveId, { headers: { Authorization: `Bearer ${token}` } });
  // fetch resolves even for a 404, so a refusal has to be thrown here for update to sort it by its
  // code.
  if (!response.ok) throw Object.assign(new Error('no record'), { errorCode: response.status });
  const record: DriveRecord = await response.json();
  return { ...record, driveId, parentFolderLink: record.parents?.[0]?.parentLink };
}

/**
 * Passes an empty first line so that the title stays. Code 401 offers to connect, 404 to request
 * access, and a code in none of the lists reads "Google Drive: Not available".
 */
function showError(card: HTMLElement, editor: Editor, code: unknown): void {
  const name = loc.t('Google Drive');
  if (signInCodes.includes(code))
    render(card, editor, '', name, loc.t(isPhone(editor) ? 'Connect' : 'Connect to see more'));
  else if (noAccessCodes.includes(code))
    render(card, editor, '', loc.t(isPhone(editor) ? 'Tap to request access' : 'Click to request access'));
  else
    render(
      card,
      editor,
      '',
      `${name}: ${loc.t(offlineCodes.includes(code) ? 'Not available offline' : 'Not available')}`,
    );
}

/** Shows what is known at once, then what the service says now. */
async function update(card: HTMLElement, editor: Editor, refresh: boolean): Promise<void> {
  const { auth, cache } = editor;
  const { href = '' } = card.dataset;
  // The disk may answer after the service has. This flag then keeps the older record from
  // replacing the new one on the card and in memory.
  let isFresh = false;
  const known = cache?.readMem(href) as DriveRecord | undefined;
  if (known) show(card, editor, known);
  // Not awaited, so a slow disk doesn't hold up the request; its errors are only logged.
  cache?.readDiskAsync(href).then(
    stored => {
      if (!stored || isFresh) return;
      show(card, editor, stored as DriveRecord);
      cache.writeMem(href, stored);
    },
    error => log.warning(String(error)),
  );
  try {
    // Without auth the card stays with what the caches gave.
    if (!auth) return;
    const record = await fetchRecord(href, await auth.getTokenAsync(service, refresh));
    isFresh = true;
    cache?.write(href, record);
    show(card, editor, record);
  } catch (error) {
    // A rejection may be an error with a code or the bare code itself. The retry passes refresh as
    // true, so a second refusal falls through to showError and the calls can't go on for ever.
    const code = (error as { errorCode?: unknown }).errorCode ?? error;
    // A token may only be too old: a new one is asked for once.
    if (signInCodes.includes(code) && !refresh) return update(card, editor, true);
    showError(card, editor, code);
  }
}

/**
 * Opens nothing itself: it sends a link click event, and only for http and https addresses. Others
 * are dropped silently.
 */
function openDoc(href: string | undefined, card: HTMLElement, editor: Editor): void {
  if (!href || !/^https?:/i.test(href)) return;
  const data = { action: 'open', eventType: 'tap', href, module: googledrive.name };
  editor.dispatchEvent(EventType.LINK_CLICK, { target: card, data });
}

/**
 * Lets the host show the menu and acts on its answer. Without a router there is no answer, and
 * nothing happens.
 */
async function showOptions(card: HTMLElement, editor: Editor): Promise<void> {
  const { href, alternateLink, parentFolderLink } = card.dataset;
  const { left, right, top, bottom, height, width } = card.getBoundingClientRect();
  // Connecting is offered only when the last token request failed for want of a sign-in.
  const needsSignIn = signInCodes.includes(editor.auth?.getLastErrorCode(service));
  const optionsArray = [
    { id: 'open', text: loc.t('Open') },
    ...(needsSignIn ? [{ id: 'connect', text: loc.t('Connect Google account') }] : []),
  ];
  const boundingbox = { left, right, top, bottom, height, width };
  const answer = await editor.router?.toHostAsync('showOptions', {
    href,
    module: googledrive.name,
    wjOptions: { elementId: card.id, boundingbox, optionsArray },
  });
  const chosen = answer?.selectedOptionId;
  if (chosen === 'open') openDoc(href || alternateLink, card, editor);
  else if (chosen === 'folder') openDoc(parentFolderLink, card, editor);
  else if (chosen === 'connect') await update(card, editor, true);
}

/**
 * The edges count as inside, and a missing box is never hit.
 */
const isWithin = (box: Box | null, x: number, y: number) =>
  box !== null && x >= box.left && x <= box.left + box.width && y >= box.top && y <= box.top + box.height;

/** Documents of the cloud drive. */
export const googledrive: RichlinkProvider = {
  name: service,
  canDecorate: href => linkPattern.test(href),
  // A minimal link stays the anchor it is; otherwise an image takes its place with all its
  // attributes. The address is later read from data-href, so the anchor has to carry that already.
  decorate(anchor, editor) {
    let card: HTMLElement = anchor;
    if (!isMinimal(anchor)) {
      card = document.createElement('img');
      for (const { name, value } of anchor.attributes) card.setAttribute(name, value);
      anchor.replaceWith(card);
    }
    card.classList.add('vq-richlink');
    if (editor.config.client === 'win') card.setAttribute('draggable', 'false');
    // Drawn before update starts, so the card has a picture while caches and service are still
    // being asked.
    render(card, editor);
    update(card, editor, false).catch(error => log.warning(String(error)));
  },
  undecorate(card) {
    // The new anchor gets only the rev; address and title remain on the card's data attributes,
    // and the caller receives an anchor still without text.
    const anchor = card.ownerDocument.createElement('a');
    const rev = card.getAttribute('rev');
    if (rev) anchor.setAttribute('rev', rev);
    card.replaceWith(anchor);
    return anchor;
  },
  handleClick(card, event, editor) {
    // Returns before preventDefault, so the browser's own handling of the link is left as it is.
    if (isMinimal(card)) return false;
    const { left, top, width } = card.getBoundingClientRect();
    // Turns screen pixels into card pixels. A 380 wide card shown at 190 has a scale of 2, so a
    // click 175 from its left counts as 350, which is past 340 and opens the menu.
    const scale = sizeOf(editor).width / width;
    const [x, y] = [(event.clientX - left) * scale, (event.clientY - top) * scale];
    const { connectBox, href, alternateLink } = card.dataset;
    const warn = (error: unknown) => log.warning(String(error));
    event.preventDefault();
    if (x > sizeOf(editor).width - menuWidth) showOptions(card, editor).catch(warn);
    else if (isWithin(connectBox ? JSON.parse(connectBox) : null, x, y))
      update(card, editor, true).catch(warn);
    else openDoc(href || alternateLink, card, editor);
    return true;
  },
  handleMouseMove(card) {
    card.style.cursor = 'pointer';
    return false;
  },
  handleMouseOut: () => false,
};
