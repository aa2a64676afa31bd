/*
 * Fills cards for links to Drive documents with what the service knows of the file. Decorating
 * converts the link, draws a first state and starts an update, which shows cached records while it
 * asks for a token and a fresh record. What comes back is stored in the card's data attributes,
 * and redrawing, the menu and clicks later read it from there. Failures end in a text on the card
 * or a line in the log. A click is measured against the picture as drawn and then opens the file,
 * shows the menu or asks for a new token.
 */
import { mayFetch } from '../../../common/trust/addresses';
import { windowRect } from '../../base/dom/zoom';
import type { Editor } from '../../base/editor/Editor';
import { isPhoneClient } from '../../base/editor/env';
import { draw } from '../../base/field/draw';
import { EventType } from '../../base/field/eventTypes';
import { loc } from '../../base/l10n/loc';
import { EditorLogger } from '../../base/log/editorLog';
import { getFileTypeDescription, isThumbnailableMimeType } from '../tiles/fileKinds';
import { DISPLAY_TYPE } from './displayType';
import { type Box, menuWidth } from './drawCard';
import {
  type CardTexts,
  convertAnchorToRichlink,
  convertRichlinkToAnchor,
  drawPictureAsync,
  getMimeType,
  iconOf,
  isMinimal,
  renderRichlinkAsync,
} from './driveCard';
import { fetchAsync, ResponseError } from './fetchAsync';
import type { RichlinkProvider } from './RichlinkProvider';

/**
 * Also the form in which a record is cached, so a field may be absent or null. The last two fields
 * are not read from the answer as they stand: getDataFromProviderAsync adds them.
 */
interface DriveRecord {
  title?: string;
  mimeType?: string;
  modifiedDate?: string;
  parents?: { parentLink?: string }[];
  alternateLink?: string;
  thumbnailLink?: string;
  driveId?: string;
  parentFolderLink?: string;
}

/**
 * Serves twice: as the name in data-provider, by which a card finds its way back to this provider,
 * and as the key under which tokens and their last error are asked for.
 */
const service = 'google-drive';
const filesAddress = 'https://www.googleapis.com/drive/v2/files/';
/**
 * The second group is the file's id: /document/d/1AbCdEfGhIjKlM/edit gives 1AbCdEfGhIjKlM. With no
 * g flag the pattern keeps no position between calls, so test and exec can share it.
 */
const linkPattern = /^https:\/\/(docs|drive)\.google\.com\/(?:[^?#]*\/d\/|open\?id=)([\w-]+)/;
const log = new EditorLogger('dravo.util.richlink.googledrive');

const ERROR_CODE_NO_AUTH = 2001;
const ERROR_CODE_INVALID_AUTH = 2002;
const ERROR_CODE_NETWORK_ERROR = 2003;

/** The service wants a person to sign in, or to sign in again. */
const signInCodes: unknown[] = [ERROR_CODE_NO_AUTH, ERROR_CODE_INVALID_AUTH, 401];
const offlineCodes: unknown[] = [ERROR_CODE_NETWORK_ERROR, 0];
const noAccessCodes: unknown[] = [403, 404];

const warn = (error: unknown) => log.warning(error);
const needsSignIn = ({ auth }: Editor) => signInCodes.includes(auth?.getLastErrorCode(service));

const render = (card: HTMLElement, editor: Editor, texts?: CardTexts) =>
  void renderRichlinkAsync(card, editor, texts).catch(warn);

function parseGoogleDate(text?: string | null): Date | undefined {
  // new Date(null) would be the start of 1970, so null is read as '', which gives an invalid date
  // and so undefined.
  const date = new Date(text ?? '');
  return Number.isNaN(date.getTime()) ? undefined : date;
}

/** Only a small card tells more of the file than its title. */
function injectData(card: HTMLElement, editor: Editor, record: DriveRecord): void {
  const { title, mimeType, modifiedDate, alternateLink, parentFolderLink, thumbnailLink } = record;
  draw(editor, () => {
    // Empty values are skipped, so an answer without a title leaves the card the one it has. This
    // has to come before the type and icon are worked out below, as both are read from the
    // dataset.
    for (const [name, value] of Object.entries({ title, type: mimeType, alternateLink, parentFolderLink }))
      if (value) card.dataset[name] = value;
  });
  if (card.getAttribute('rev') !== DISPLAY_TYPE.SMALL) {
    render(card, editor, { line1: title });
    return;
  }
  const mime = getMimeType(card);
  const date = parseGoogleDate(modifiedDate);
  // Without a readable date the second line is the file type alone, "Document" and not "Document:
  // Modified …".
  const modified = date ? `: ${loc.t('Modified')} ${date.toLocaleDateString()}` : '';
  render(card, editor, {
    icon: iconOf(card),
    line1: title,
    line2: (getFileTypeDescription(mime) ?? loc.t('Google Drive')) + modified,
    thumbnail: isThumbnailableMimeType(mime) ? thumbnailLink : undefined,
  });
}

async function getDataFromProviderAsync(
  href: string,
  token: string,
  signal: AbortSignal,
): Promise<DriveRecord> {
  // The href must match the pattern, or exec gives null and this rejects. Cards meet that, since
  // decorate in richlink.ts stores only an href that canDecorate accepted.
  const driveId = linkPattern.exec(href)![2];
  const response = await fetchAsync(filesAddress + driveId, {
    headers: { Authorization: `Bearer ${token}` },
    signal,
  });
  const record: DriveRecord = await response.json();
  return { ...record, driveId, parentFolderLink: record.parents?.[0]?.parentLink };
}

/**
 * A number where there is one: 404 from an answer, 2001 from an error with that errorCode, 2003
 * when the bare number was thrown. Anything else comes back itself, matches none of the lists and
 * is shown as "Not available".
 */
const errorCodeOf = (error: unknown) =>
  error instanceof ResponseError
    ? error.response.status
    : ((error as { errorCode?: unknown } | null)?.errorCode ?? error);

/**
 * Only the sign-in case sets connectText; for the others renderRichlinkAsync empties it, and with
 * it goes the box that can be clicked.
 */
function errorTexts(editor: Editor, code: unknown): CardTexts {
  const name = loc.t('Google Drive');
  if (signInCodes.includes(code))
    return {
      line2: name,
      connectText: loc.t(isPhoneClient(editor.config.client) ? 'Connect' : 'Connect to see more'),
    };
  if (noAccessCodes.includes(code))
    return {
      line2: loc.t(isPhoneClient(editor.config.client) ? 'Tap to request access' : 'Click to request access'),
    };
  return {
    line2: `${name}: ${loc.t(offlineCodes.includes(code) ? 'Not available offline' : 'Not available')}`,
  };
}

/** Shows what is known at once, then what the service says now. */
async function updateRichlinkAsync(card: HTMLElement, editor: Editor, refresh: boolean): Promise<void> {
  const { auth, cache, life } = editor;
  const { href = '' } = card.dataset;
  // The disk is read alongside the request and may finish last. Once this is true, a stored record
  // no longer replaces the newer one.
  let isFresh = false;
  const known = cache?.readMem(href) as DriveRecord | undefined;
  if (known) injectData(card, editor, known);
  if (cache)
    life.inTime(cache.readDiskAsync(href)).then(stored => {
      if (!stored || isFresh) return;
      injectData(card, editor, stored as DriveRecord);
      // Lets the next card for the same link find the record in memory, without a wait.
      cache.writeMem(href, stored);
    }, warn);
  if (!auth) return;
  try {
    const token = await life.inTime(auth.getTokenAsync(service, refresh));
    const record = await life.inTime(getDataFromProviderAsync(href, token, life.signal));
    isFresh = true;
    cache?.write(href, record);
    injectData(card, editor, record);
  } catch (error) {
    // With a first failure of 2001 and no earlier refusal, the update runs again with refresh
    // true. If that fails too, refresh stops a third round and the text is drawn.
    const code = errorCodeOf(error);
    // A token may only be too old: a new one is asked for once, unless the host has refused before.
    if (signInCodes.includes(code) && !refresh && !needsSignIn(editor))
      return updateRichlinkAsync(card, editor, true);
    // No line1 is given, so the title already shown stays. Spreading false adds nothing, which
    // leaves a minimal card with the icon only.
    render(card, editor, { icon: iconOf(card), ...(!isMinimal(card) && errorTexts(editor, code)) });
  }
}

function openDoc(href: string | undefined, card: HTMLElement, editor: Editor): void {
  // Also stops an undefined href, as for a card without a parent folder. The opening itself is
  // left to whoever listens for the event.
  if (!mayFetch(href)) return;
  const data = { action: 'open', eventType: 'tap', href, module: googledrive.name };
  editor.dispatchEvent(EventType.LINK_CLICK, { target: card, data });
}

async function showOptions(card: HTMLElement, editor: Editor): Promise<void> {
  const { href, alternateLink, parentFolderLink } = card.dataset;
  const { left, right, top, bottom, height, width } = windowRect(card);
  const optionsArray = [
    { id: 'open', text: loc.t('Open') },
    ...(needsSignIn(editor) ? [{ id: 'connect', text: loc.t('Connect Google account') }] : []),
  ];
  const boundingbox = { left, right, top, bottom, height, width };
  const request = editor.router?.toHostAsync('showOptions', {
    href,
    module: googledrive.name,
    wjOptions: { elementId: card.id, boundingbox, optionsArray },
  });
  // Without a router, or when nothing was chosen, this is undefined and no branch below runs.
  const chosen = request && (await editor.life.inTime(request))?.selectedOptionId;
  if (chosen === 'open') openDoc(href || alternateLink, card, editor);
  else if (chosen === 'folder') openDoc(parentFolderLink, card, editor);
  else if (chosen === 'connect') await updateRichlinkAsync(card, editor, true);
}

/** Where the pointer is on the card as it was drawn. */
function pointOn(card: HTMLElement, { clientX, clientY }: MouseEvent): { x: number; y: number } {
  const { left, top, width } = windowRect(card);
  // The picture may be shown at another size than it was drawn. A card drawn 380 wide and shown
  // 190 wide has scale 2, so a pointer 100 from its left edge is at x 200.
  const scale = Number(card.getAttribute('width')) / width;
  return { x: (clientX - left) * scale, y: (clientY - top) * scale };
}

const isOverMenu = (card: HTMLElement, event: MouseEvent) =>
  pointOn(card, event).x > Number(card.getAttribute('width')) - menuWidth;

function isOverConnectText(card: HTMLElement, event: MouseEvent): boolean {
  // renderSmall stores '' when there is nothing to connect, and JSON.parse would throw on that.
  if (!card.dataset.connectBox) return false;
  const { left, top, width, height }: Box = JSON.parse(card.dataset.connectBox);
  const { x, y } = pointOn(card, event);
  return x >= left && x <= left + width && y >= top && y <= top + height;
}

/** Documents of the cloud drive. */
export const googledrive: RichlinkProvider = {
  name: service,
  canDecorate: href => linkPattern.test(href),
  decorate(anchor, editor) {
    // For all but minimal cards this is a new img and the anchor has left the page, so everything
    // after it must use the returned element.
    const card = convertAnchorToRichlink(anchor, editor);
    render(card, editor);
    updateRichlinkAsync(card, editor, false).catch(warn);
  },
  undecorate: convertRichlinkToAnchor,
  redraw(card, editor) {
    if (!isMinimal(card)) drawPictureAsync(card, editor).catch(warn);
  },
  handleClick(card, event, editor) {
    // A minimal card is still a link in running text, so its click is left to others.
    if (isMinimal(card)) return false;
    event.preventDefault();
    if (isOverMenu(card, event)) showOptions(card, editor).catch(warn);
    else if (isOverConnectText(card, event)) updateRichlinkAsync(card, editor, true).catch(warn);
    // Two clicks open it once.
    else if (event.detail < 2) openDoc(card.dataset.href || card.dataset.alternateLink, card, editor);
    return true;
  },
  // The style sheet shows that a card can be clicked.
  handleMouseMove: () => false,
  handleMouseOut: () => false,
};
