/*
 * Draws a popover with three actions for a selected picture through one React root, created when
 * first needed and then kept. Presenting another picture renders into the same root, and clearing
 * renders it with a null target.
 */
import { createRoot, type Root } from 'react-dom/client';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { ElementPopover, type PopoverAction } from '../../../common/ui/popover/ElementPopover';
import type { Editor } from '../../base/editor/Editor';
import { loc } from '../../base/l10n/loc';
import { annotate, presentImageContextMenu } from './imageMenu';
import { requestOpen } from './preview';

let root: Root | undefined;

function render(target: Element | null, actions: readonly PopoverAction[]): void {
  if (!root) {
    // With no root yet there is nothing to clear, so no empty container is added.
    if (!target) return;
    const container = document.createElement('vq-popover');
    document.body.append(container);
    root = createRoot(container);
  }
  root.render(<ElementPopover target={target} actions={actions} />);
}

export const clearPopoverMenu = (): void => render(null, []);

/** What can be done with the selected picture, above it. */
export function presentImagePopoverMenu(image: HTMLImageElement, editor: Editor): true | undefined {
  const { images } = editor.config;
  // Without the context's popover menu nothing is drawn, and the caller gets undefined instead of
  // true. The config's `annotate` and `preview` only decide whether their single actions are
  // enabled.
  if (!editor.context.images.popoverMenu) return undefined;
  render(image, [
    {
      id: 'annotate',
      icon: commonIcons.pencil,
      label: loc.t('Edit & Annotate'),
      enabled: images.annotate,
      action: () => annotate(image, editor),
    },
    {
      id: 'fullScreen',
      icon: commonIcons.search,
      label: loc.t('Full Screen Preview'),
      enabled: images.preview,
      action: () => requestOpen(editor, image),
    },
    {
      id: 'moreActions',
      icon: commonIcons.more,
      label: loc.t('More Actions'),
      // The position that the popover reports is passed on, so the context menu can open there.
      action: (_, at) => presentImageContextMenu(image, editor, at),
    },
  ]);
  return true;
}
