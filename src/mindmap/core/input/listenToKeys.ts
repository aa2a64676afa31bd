import { browserChecks } from '../../../common/dom/browserChecks';
import { inputMethodKey } from '../../../common/dom/inputMethod';
import type { Untie } from '../../../common/note/NoteLife';
import { localStore } from '../../../common/storage/localStore';
import { env } from '../../base/platform';
import { HISTORY_ACTION_TYPE } from '../history/historyTypes';
import { KEY_CODE } from '../layoutConstants';
import type { TreeLayout } from '../TreeLayout';

const arrows: number[] = [KEY_CODE.LEFT, KEY_CODE.UP, KEY_CODE.RIGHT, KEY_CODE.DOWN];
const deleting: number[] = [KEY_CODE.DELETE, KEY_CODE.WINDOWS_DELETE];
const leaving: number[] = [KEY_CODE.TAB, KEY_CODE.ENTER];

/** Apple's keyboards write with it. */
const isAltShortcut = ({ altKey }: KeyboardEvent) =>
  altKey && !browserChecks.isMac && !browserChecks.isWebKit;

/** A key that writes: by itself, as an accent, or through an input method. */
const writes = (event: KeyboardEvent): boolean =>
  (!(event.ctrlKey || event.metaKey || isAltShortcut(event)) || event.getModifierState('AltGraph')) &&
  (event.key?.length === 1 || event.key === 'Process' || event.key === 'Dead');

/** In an open text, these keys are the text's: they write, delete or move the caret. */
const isForText = (event: KeyboardEvent): boolean =>
  writes(event) || deleting.includes(event.keyCode) || (event.keyCode >= 33 && event.keyCode <= 40);

/**
 * A key that changes the tree acts at once, and at most once in half a second while it is the only one
 * pressed. A press that has waited acts only if the user is still where it was pressed.
 */
class KeyThrottle {
  private key?: number;
  private waiting?: () => void;
  private cancel?: Untie;

  constructor(private readonly layout: TreeLayout) {}

  press(key: number, act: () => void): void {
    if (key === this.key) {
      const place = this.place();
      this.waiting = () => place === this.place() && this.press(key, act);
      return;
    }
    this.key = key;
    this.cancel = this.layout.life.setTimeout(() => this.end()?.(), 500);
    act();
  }

  /** Another key is meant for the node that the waiting press adds; a waiting deletion is called off. */
  interrupt(key: number): void {
    if (this.key === undefined || key === this.key) return;
    const wasDeleting = deleting.includes(this.key);
    const waiting = this.end();
    if (!wasDeleting) waiting?.();
    this.end();
  }

  private place(): string {
    const { singleNode, editingNode, clickedNodeIcon, template } = this.layout;
    return [
      singleNode?.data.id,
      Boolean(editingNode),
      Boolean(template.remarkEditorModal),
      clickedNodeIcon,
      template.framedImage,
    ].join();
  }

  private end(): (() => void) | undefined {
    const { waiting } = this;
    this.cancel?.();
    this.key = undefined;
    this.waiting = undefined;
    return waiting;
  }
}

/** The desktop client shows an image over the map: the keys are the image's. */
function onPreview(layout: TreeLayout, event: KeyboardEvent): void {
  const isZoomIn = [107, 187].includes(event.keyCode);
  const isZoomOut = [109, 189].includes(event.keyCode);
  if (!(event.ctrlKey || event.metaKey) || !(isZoomIn || isZoomOut || [61, 173].includes(event.keyCode)))
    return;
  event.preventDefault();
  if (isZoomIn) layout.dispatch('zoomin');
  if (isZoomOut) layout.dispatch('zoomout');
}

export function listenToKeys(layout: TreeLayout): void {
  const { changes, handler, template, life } = layout;
  const throttle = new KeyThrottle(layout);
  const remove = () => {
    const image = template.framedImage;
    if (layout.clickedNodeIcon) changes.handleNodeIconDelete();
    else if (image) {
      template.removeDesktopImageToolbar();
      changes.handleNodeImageDelete(image);
    } else changes.handleNodeDelete();
  };
  const addChild = () => changes.handleNodeAdd({ type: HISTORY_ACTION_TYPE.ADD_CHILD_NODE });

  /**
   * Held down, the space bar that has opened a text would write over it, and the key that has removed a picture or an
   * icon would go on to its node.
   */
  let isDone = false;

  const onKey = (event: KeyboardEvent) => {
    event.stopPropagation();
    isDone &&= event.repeat;
    if (isDone) {
      event.preventDefault();
      return;
    }
    if (template.remarkEditorModal) return;
    if (env.isZentova() && localStore.getItem('userPreviewImage')) return onPreview(layout, event);
    const { keyCode: key } = event;
    const isInBox = event.composedPath().includes(template.textBox.host);
    // The dialogs around the map keep their keys.
    const isInDialog =
      !isInBox && (event.target as Element).closest?.('input, textarea, [contenteditable], #modalRoot');
    if (isInDialog || !layout.canWrite) return;
    // On a selected node such a key begins a word, and opens the text box for it. Safari's engine still calls it
    // composing when the text that it composed in has gone.
    if (
      (event.isComposing && isInBox && key !== KEY_CODE.TAB) ||
      (layout.editingNode && key === inputMethodKey)
    )
      return;
    if (document.getElementById('mindmap__preview-container')) return;
    // On a tablet with a keyboard, a key may come before the tap has selected its node.
    if (!layout.editingNode) layout.taps.settle();

    // These leave a text also when something else has closed it: what comes next is meant for another node.
    const leaves = leaving.includes(key) && !template.textBox.hasInterruptedRemark;
    if (!layout.editingNode && !layout.clickedNode && leaves) template.textBox.goOn();
    const { editingNode, singleNode } = layout;
    const isOnPicture = layout.clickedNodeIcon || template.framedImage;
    const isLine = key === KEY_CODE.ENTER && template.textBox.hasInterruptedRemark;
    if (key === KEY_CODE.TAB) {
      event.preventDefault();
      if (singleNode) throttle.press(key, addChild);
    } else if (editingNode) {
      if (key === KEY_CODE.ESC && !env.isWindows()) template.textBox.finish(event);
      // The box has keys of its own: with Alt or Ctrl, its Enter makes a new line.
      else if (isInBox) return;
      else if (key === KEY_CODE.ENTER && !layout.onPhone) template.textBox.finish(event);
      else if (writes(event)) template.textBox.focus();
    } else if ((isForText(event) || isLine) && !isOnPicture && template.textBox.goOn()) return;
    else if (!singleNode) return;
    else if (deleting.includes(key)) {
      event.preventDefault();
      isDone = Boolean(isOnPicture);
      throttle.press(key, remove);
    } else if (key === KEY_CODE.ENTER) {
      if (!env.isWindows() && !env.isWeb()) return;
      event.preventDefault();
      throttle.press(key, () => layout.enterCallback());
    } else if (key === KEY_CODE.SPACE) {
      event.preventDefault();
      isDone = true;
      handler.handleNodeEditStart(singleNode);
    } else if (arrows.includes(key)) {
      event.preventDefault();
      handler.handleClickedNodeChange(key);
    } else if (writes(event)) {
      // The key goes on into the box, where its character takes the place of the selected text.
      handler.handleNodeEditStart(singleNode);
    }
  };

  life.listen(document, 'keydown', ({ keyCode }) => throttle.interrupt(keyCode), true);
  life.listen(document, 'keydown', onKey);
}
