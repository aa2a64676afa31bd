/*
 * Builds the small menu shown at a selected picture and ties its entries to the picture's
 * commands. The definitions are rendered once with translated labels and no target. Presenting
 * then names the definition and passes the target with settings keyed by the same action ids, so
 * an id changed in one place must change in the other.
 */
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { renderPopoverMenu } from '../../base/store/ComponentManager';
import type { PopoverAction } from '../../base/store/slices/popoverMenu';
import { annotate, presentImageContextMenu } from './imageMenu';
import { requestOpen } from './preview';

const imageActions: PopoverAction[] = [
  { id: 'annotate', icon: 'action-edit', label: 'Edit & Annotate' },
  { id: 'fullScreen', icon: 'action-preview', label: 'Full Screen Preview' },
  { id: 'moreActions', icon: 'action-more-options', label: 'More Actions' },
];

/** Each editor defines the popovers anew, in its language. */
export function setupPopoverMenus(): void {
  // Translation happens at the call, not when the module loads, and each action is copied so the
  // shared list keeps its untranslated labels.
  const image = imageActions.map(action => ({ ...action, label: loc.t(action.label) }));
  renderPopoverMenu({ popoverDefinitions: { image }, showPopover: null, targetElement: null, settings: {} });
}

export const clearPopoverMenu = (): void => renderPopoverMenu({ showPopover: null, targetElement: null });

/** What can be done with the selected picture, above it. */
export function presentImagePopoverMenu(image: HTMLImageElement, editor: Editor): true | undefined {
  const { images } = editor.config;
  if (!editor.context.images.popoverMenu) return undefined;
  renderPopoverMenu({
    showPopover: 'image',
    targetElement: image,
    settings: {
      annotate: { enabled: images.annotate, action: () => annotate(image, editor) },
      fullScreen: { enabled: images.preview, action: () => requestOpen(editor, image) },
      moreActions: { action: (_, at) => presentImageContextMenu(image, editor, at) },
    },
  });
  // True tells the caller that the popover was asked for; undefined means that the context has
  // this menu turned off.
  return true;
}
