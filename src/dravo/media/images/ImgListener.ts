/*
 * Decides what clicks, taps, hovering and keys do with pictures, by a table of handlers for the
 * client. The plugin's event methods pass on to this.client: with a mouse a click selects first
 * and opens next, with fingers a tap opens the picture or places the caret. The selected picture
 * itself is kept by imageSelection; it is set from clicks here and cleared when the native
 * selection moves off it or the note becomes read-only. The IMAGE_SELECTION event then comes back
 * here and shows or clears the popover menu.
 */
import { closest, index } from '../../base/dom/walkNodes';
import { notePoint, noteRect } from '../../base/dom/zoom';
import type { Editor } from '../../base/editor/Editor';
import { draw } from '../../base/field/draw';
import { EventType } from '../../base/field/eventTypes';
import { pageCommands } from '../../base/host/pageCommands';
import { loc } from '../../base/l10n/loc';
import { BasePlugin } from '../../base/plugins/BasePlugin';
import { fromInfo, selectFromInfo } from '../../base/range/rangePoints';
import { linkData } from '../resources/linkData';
import { isResource } from '../resources/resource';
import * as HoverButton from './HoverButton';
import {
  getSelectedImage,
  hideToolsOnScrollIfNeeded,
  IMAGE_SELECTION,
  isSelected,
  layoutResizer,
  preloadTools,
  releaseImage,
  setSelected,
} from './imageSelection';
import { fetchMissing, isImageSlug } from './imageSlug';
import { clearPopoverMenu, presentImagePopoverMenu, setupPopoverMenus } from './popoverMenu';
import { requestOpen } from './preview';
import './images.css';

/** The first click selects a picture, the next one shows it large. */
function selectOrOpen(event: MouseEvent, editor: Editor): boolean {
  const image = event.target as Node;
  if (!isImageSlug(image)) return false;
  // A read-only note opens the picture at the first click. Otherwise, under WKWebview, a selected
  // picture opens by button 0 only: the Mac's right press comes through here too and must leave
  // the selection as it is.
  if (editor.readOnly) {
    event.preventDefault();
    requestOpen(editor, image);
  } else if (getSelectedImage() !== image) setSelected(image, editor);
  else if (event.button === 0 || !editor.config.isWKWebview) requestOpen(editor, image);
  const { url = null, reference = '' } = image.dataset;
  editor.dispatchEvent(EventType.IMAGE_CLICK, { name: '', src: url, tagname: 'img', reference });
  return true;
}

/** Near its edges a tap puts the caret beside the picture; elsewhere the host opens it. */
function openOrPlaceCaret(event: MouseEvent, editor: Editor): boolean {
  const image = event.target as Node;
  if (!isImageSlug(image)) return false;
  const { horizontalThreshold: margin } = editor.config.images;
  const { left, width } = noteRect(image);
  const x = notePoint(event).x - left;
  // With a margin of 20 and a width of 200, x = 10 lands before the picture, 190 after it, and 100
  // opens it. At a width of 60 or less there are no edge zones, so a small picture can still be
  // opened.
  if (width > 3 * margin && (x < margin || x > width - margin)) {
    const place = { container: image.parentNode!, offset: index(image) + (x < margin ? 0 : 1) };
    // In edit mode the caret waits for a later task, by which time the picture may have been
    // removed; hence isConnected.
    if (editor.inEditMode()) editor.life.setTimeout(() => image.isConnected && selectFromInfo(place));
    else editor.enterEditMode({ range: fromInfo(place) });
    return true;
  }
  // An empty or absent href adds no anchorHref key to the data.
  const anchorHref = closest(image, 'a')?.getAttribute('href') ?? undefined;
  const data = { ...linkData(image), ...(anchorHref && { anchorHref }) };
  editor.dispatchEvent(EventType.LINK_CLICK, { target: image, data });
  event.preventDefault();
  return true;
}

/**
 * Returns false unless a picture is selected and the key is a space. The default is prevented
 * because a typed space would replace the selected picture.
 */
function openBySpace(event: KeyboardEvent, editor: Editor, delay: number): boolean {
  const image = getSelectedImage();
  if (!image || event.key !== ' ') return false;
  event.preventDefault();
  // The picture is captured now, so the delayed call opens it even if the selection has changed
  // since.
  if (delay) editor.life.setTimeout(() => requestOpen(editor, image), delay);
  else requestOpen(editor, image);
  return true;
}

/** A picture of a chart that the host can open for editing. */
function isFlowchart({ config }: Editor, target: EventTarget | null): target is HTMLImageElement {
  const { contentClass, sourceApplication } = config.note;
  return (
    target instanceof HTMLImageElement &&
    ['win', 'mac'].includes(config.client) &&
    contentClass === 'morvelin.flowchart' &&
    sourceApplication === 'morvelin.chartNote.web'
  );
}

function handleImgMouseOver({ target }: MouseEvent, editor: Editor): boolean {
  if (!isFlowchart(editor, target) || editor.config.note.shared) return false;
  HoverButton.show(target, [
    {
      icon: 'edit',
      label: loc.t('open url to edit'),
      onClick: () => pageCommands().notify('openFlowchart', {}),
    },
  ]);
  return true;
}

function handleImgMouseOut({ target }: MouseEvent, editor: Editor): boolean {
  if (!isFlowchart(editor, target)) return false;
  HoverButton.hide();
  return true;
}

const hasModifier = ({ metaKey, ctrlKey, altKey, shiftKey }: MouseEvent) =>
  metaKey || ctrlKey || altKey || shiftKey;

const mouse = {
  handleImgResourceClick: selectOrOpen,
  handleImgResourceKeyDown: (event: KeyboardEvent, editor: Editor) => openBySpace(event, editor, 0),
  handleImgMouseOver,
  handleImgMouseOut,
};
const fingers = { handleImgResourceClick: openOrPlaceCaret, handleImgResourceKeyDown: () => false };

const clients = {
  generic: mouse,
  mac: {
    ...mouse,
    // The host's own view opens on the key's way up otherwise, and closes at once.
    handleImgResourceKeyDown: (event: KeyboardEvent, editor: Editor) => openBySpace(event, editor, 250),
    // Runs at mouse down, so a plain right press selects the picture at once. A press with Ctrl
    // held counts as modified and is passed over.
    handleRightMouseDown: (event: MouseEvent, editor: Editor) =>
      event.button === 2 && !hasModifier(event) && selectOrOpen(event, editor),
  },
  ios: fingers,
  android: {
    ...fingers,
    handleLongTouch({ target }: Event, editor: Editor) {
      if (!isResource(target as Node)) return false;
      editor.dispatchEvent(EventType.LINK_CLICK, {
        target,
        data: linkData(target as Element, 'open', 'press'),
      });
      return true;
    },
  },
};

/**
 * What both tables define is required; the rest is optional, which is why the plugin calls it with
 * a fallback.
 */
type EveryClient = Pick<typeof mouse, keyof typeof fingers>;
type ImageClient = EveryClient &
  Partial<Omit<typeof clients.mac & typeof clients.android, keyof EveryClient>>;

/** What the pointer and keys do with pictures. */
export class ImgListener extends BasePlugin<ImageClient> {
  override readonly activeOnUneditableFields = true;

  constructor() {
    super('dravo.listeners.ImgListener', clients);
  }

  override registerFieldObject(editor: Editor): void {
    super.registerFieldObject(editor);
    preloadTools(editor);
    setupPopoverMenus();
    editor.on(EventType.ZOOM_CHANGED, layoutResizer);
    // Neither event bubbles, so the field can hear them from its pictures only in the capture
    // phase.
    for (const type of ['error', 'load'])
      editor.listen(editor.field, type, event => this.markMissing(event), true);
    // The connection is back.
    editor.listen(window, 'online', () => fetchMissing(editor.field.querySelectorAll('img'), editor));
    // The event carries no picture, so it is read afresh; one that has left the document reads as
    // null and clears the menu.
    editor.on(IMAGE_SELECTION, () => {
      const image = getSelectedImage();
      if (image) presentImagePopoverMenu(image, editor);
      else clearPopoverMenu();
    });
  }

  /** What can't be fetched looks like what is still to come. */
  private markMissing({ type, target }: Event): void {
    // A load after an error takes the class off again, as when fetchMissing sets the src once
    // more.
    if (!isResource(target as Node)) return;
    draw(this.editor!, () => (target as Element).classList.toggle('vq-media-missing', type === 'error'));
  }

  override unregisterFieldObject(): void {
    HoverButton.close();
    super.unregisterFieldObject();
  }

  /**
   * A command may have made the note read-only. releaseImage also cancels a resize under way, so
   * that its width isn't written afterwards.
   */
  override handleAfterExecCommand(): void {
    if (this.editor!.readOnly) releaseImage(this.editor!);
  }

  override handleClick(event: MouseEvent): boolean {
    return !hasModifier(event) && this.client.handleImgResourceClick(event, this.editor!);
  }

  override handleMouseDown(event: MouseEvent): boolean {
    return this.client.handleRightMouseDown?.(event, this.editor!) ?? false;
  }

  override handleLongTouch(event: Event): unknown {
    return this.client.handleLongTouch?.(event, this.editor!);
  }

  override handleNativeSelectionChange(): void {
    // setSelected itself selects the picture's node, and isSelected accepts the range that
    // results. Another range, a caret included, drops the picture; no range at all leaves it
    // selected.
    const range = this.editor!.getRange();
    if (range && !isSelected(range)) setSelected(null, this.editor!);
  }

  override handleKeyDown(event: KeyboardEvent): boolean {
    return this.client.handleImgResourceKeyDown(event, this.editor!);
  }

  override handleScroll({ target }: Event): void {
    hideToolsOnScrollIfNeeded(target);
  }

  override handleMouseOver(event: MouseEvent): boolean {
    return this.client.handleImgMouseOver?.(event, this.editor!) ?? false;
  }

  override handleMouseOut(event: MouseEvent): boolean {
    return this.client.handleImgMouseOut?.(event, this.editor!) ?? false;
  }
}
