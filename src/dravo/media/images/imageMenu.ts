/*
 * Builds the context menu of a picture and the actions behind its items. The way to open depends
 * on the client, and most actions just send an event for others to act on; resetting the size
 * changes the note itself. Whether an item is enabled is settled when the menu is built, not when
 * it is pressed.
 */
import type { Editor } from '../../base/editor/Editor';
import { EventType } from '../../base/field/eventTypes';
import { isDarkmodeEnabled } from '../../base/store/dravoStoreSelectors';
import { showMenu } from '../../base/store/uiHelpers';
import { linkData } from '../resources/linkData';
import { referenceFor, urlFor } from '../resources/resource';
import { isNaturalSize, restoreNaturalSize } from './naturalSize';
import { requestOpen } from './preview';

/** How the client opens a picture; phones do that by a tap. */
function opener(image: HTMLImageElement, editor: Editor): (() => void) | undefined {
  // Read once, as the menu is built: a later change of the picture's source doesn't reach the
  // event.
  const [src, reference] = [urlFor(image), referenceFor(image)];
  if (['win', 'mac'].includes(editor.config.client))
    return () =>
      editor.dispatchEvent(EventType.IMAGE_DOUBLECLICK, { tagname: image.tagName, src, reference });
  // With undefined the menu still lists Open, but disabled.
  if (!['pelvane', 'web'].includes(editor.config.client)) return undefined;
  return () => editor.dispatchEvent(EventType.LINK_CLICK, { target: image, data: linkData(image) });
}

export const annotate = (image: HTMLImageElement, editor: Editor): void =>
  editor.dispatchEvent(EventType.IMAGE_ANNOTATE, { module: 'ui-img-buttons', src: urlFor(image) });

export function presentImageContextMenu(
  image: HTMLImageElement,
  editor: Editor,
  { x, y }: { x: number; y: number },
): void {
  const { preview, annotate: canAnnotate } = editor.config.images;
  const open = opener(image, editor);
  const item = (label: string, enabled: boolean, action?: () => void) => ({
    type: 'item',
    label,
    enabled,
    action,
  });
  showMenu({
    xPosition: x,
    yPosition: y,
    darkmodeEnabled: isDarkmodeEnabled(),
    items: [
      item('Full Screen', preview, () => requestOpen(editor, image)),
      item('Annotate', canAnnotate, () => annotate(image, editor)),
      { type: 'divider' },
      item('Open', open !== undefined, open),
      item('Reset Image Size', !isNaturalSize(image), () => {
        // The menu can outlast the right to edit, since its enabled flag was computed on opening.
        // So the press checks again.
        if (editor.readOnly) return;
        editor.dispatchBeforeChange();
        restoreNaturalSize(image, editor);
      }),
    ],
  });
}
