import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../common/dom/inertDocument';
import { parseClipboardHtml } from '../../base/clipboard/parseClipboardHtml';
import { platform } from '../../base/config/platform';
import { kordoL10n } from '../../base/l10n/localizer';
import { ResourceManager, type ResourceRecord } from '../../base/resources/ResourceManager';
import { isResourceUrl } from '../../base/resources/resourceUrls';
import * as actions from '../../base/store/actions';
import { dispatchToStore } from '../../base/store/editorStore';
import { getStyleProperty } from '../../base/vqml/styles';
import type { PasteOptions } from '../pasteOptions';
import { wasCopiedHere } from './pasteRequest';

const imageTag = /<img\b(?:[^"'<>]|"[^"]*"|'[^']*')*>(?:\s*<\/img>)?/gi;

/** Chats and mails draw their emojis as pictures. */
const emoji = /^(?:(?=.?\P{ASCII})[\p{Extended_Pictographic}\p{Emoji_Component}]+|:[\w+-]+:)$/u;

/**
 * Images are pasted as resources of the note: one that the host knows nothing of can't be shown. With
 * `keepsWebPictures` those stay that the page can show by their address.
 */
export function dropUnknownImages(
  html: string,
  resources: readonly ResourceRecord[] = [],
  keepsWebPictures = false,
): string {
  if (!/<img/i.test(html)) return html;
  const known = [...ResourceManager.getResourceMap().values(), ...resources];
  const hashes = new Set(known.map(({ hash }) => hash).filter(Boolean));
  const urls = new Set(known.map(({ url }) => url).filter(Boolean));
  const isOwnCopy = wasCopiedHere(html);
  let dropped = false;
  const kept = html.replace(imageTag, tag => {
    const image = parseInert(tag).querySelector('img');
    const hash = image?.getAttribute('data-hash') ?? image?.id.split(':').pop() ?? '';
    // A formula is drawn by the editor itself, hidden text shows a picture of its own.
    const own =
      getStyleProperty(image?.getAttribute('style'), '--vq-mathblock') ||
      image?.classList.contains('vq-crypt');
    const src = image?.getAttribute('src') ?? '';
    // A picture of the web, or a resource without a record, stood in a note just so.
    const needsNoRecord = isOwnCopy ? !hash || !src : keepsWebPictures && !isResourceUrl(src);
    if (own || needsNoRecord || hashes.has(hash) || urls.has(src)) return tag;
    if (image && emoji.test(image.alt)) return image.alt;
    dropped = true;
    return '';
  });
  if (dropped)
    dispatchToStore(actions.createToast({ type: 'error', messageText: kordoL10n.t('Paste image failed') }));
  return kept;
}

/** The Windows client puts a wrapper around what this editor copied, and moves its marker into a style. */
export function repairWindowsPaste(_view: EditorView, html: string): string {
  if (!platform.getIsWin()) return html;
  const container = parseInert(html);
  const only = container.children.length === 1 ? container.firstElementChild! : null;
  const first = only?.nodeName === 'SPAN' ? only.firstElementChild : null;
  const marker = first && getStyleProperty(first.getAttribute('style'), '--vq-pm-slice');
  if (marker) {
    first.setAttribute('data-pm-slice', marker);
    html = only!.innerHTML;
  }
  return html.replace(/<img(?![^>]*src)[^>]*\/>/g, '').replace(/<vq-media(?![^>]*hash)[^>]*\/>/g, '');
}

/** HTML from outside as content of the note, whether it is pasted or dropped. */
export function readOutsideHtml(
  view: EditorView,
  html: string,
  $context: ResolvedPos,
  { resources, drop }: PasteOptions,
): Slice {
  // The rules tell images from files by their records.
  if (resources) ResourceManager.setResourceList(resources);
  // Before a paste the host makes resources of pictures of the web; of a drop it hears nothing.
  return parseClipboardHtml(
    view,
    repairWindowsPaste(view, dropUnknownImages(html, resources, drop)),
    $context,
  );
}
