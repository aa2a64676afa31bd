/*
 * Builds the entries for audio and video menus, keyed by name so that each menu can choose and
 * order its own. Labels, icons and platform limits are settled while the items are built, the
 * actions run at the click. asContextMenu turns a chosen list into the smaller shape of a
 * right-click menu.
 */
import { analyticsHelper } from '../../base/analytics/analyticsPlugin';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { openResource } from '../../base/resources/openResource';
import type { NodeViewRecord } from '../../base/views/BaseNodeView';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { resourceIcons } from './resourceIcons';
import { resourceMenuActions } from './resourceMenuActions';

type Block = Pick<NodeViewRecord, 'view' | 'node' | 'getPos'>;
/**
 * Makes `id`, `tip` and `action` certain, so asContextMenu can copy them without checks.
 */
type Item = HoverMenuItem & { id: string; tip: string; action: () => void };

/** The items that the menus of audio and video share, by name. */
export function mediaMenuItems({ view, node, getPos }: Block, pause: () => void, startRename: () => void) {
  const t = (key: string) => kordoL10n.t(key);
  const { resourceConfig, env, mode } = editorConfig.getConfig();
  const actions = resourceMenuActions(view, node, getPos);
  const isWeb = platform.getIsWeb();
  // In a browser the host is told 'notSupport' and the action doesn't run. The wrapper is needed
  // besides `disabled`, because asContextMenu drops that flag and its entries would otherwise go
  // through.
  const onWeb = (action: () => void) => () => (isWeb ? HostNotifier.send('notSupport') : action());
  // The label is translated right here, so an item keeps the language it was built with.
  const item = (
    id: string,
    key: string,
    icon: HoverMenuItem['icon'],
    action: () => void,
    disabled = false,
  ): Item => ({
    id,
    tip: t(key),
    icon,
    action,
    disabled,
  });
  // `download` is null when the configuration disables saving, so a caller must filter before
  // reading it. In a browser it opens the resource, except in 'h5' mode.
  return {
    preview: item(
      'preview',
      'file menu quick look',
      hoverMenuIcons.preview,
      onWeb(() => {
        // Playback is halted before the preview is asked for, so the two don't run side by side.
        pause();
        actions.preview();
      }),
      isWeb,
    ),
    copy: item('copy', 'file menu copy', hoverMenuIcons.copy, actions.copy),
    rename: item('rename', 'file menu rename', resourceIcons.edit, () => {
      // The rename begins first, and the report to analytics follows.
      startRename();
      analyticsHelper('rename_attachment', 'rightclick');
    }),
    download: resourceConfig.disableResourceSave
      ? null
      : item(
          'download',
          platform.getIsWin() ? 'file menu save as' : 'file menu download',
          hoverMenuIcons.download,
          () => (isWeb && mode !== 'h5' ? openResource(view, node, 'tap') : actions.download()),
        ),
    library: item(
      'library',
      env.isSabrotel ? 'SB-file menu add to library' : 'file menu add to library',
      hoverMenuIcons.library,
      onWeb(actions.library),
      isWeb,
    ),
    audioToText: item(
      'audioToText',
      'file menu audio transcriptions',
      hoverMenuIcons.audiototext,
      actions.audioToText,
    ),
    delete: item('delete', 'file menu delete', hoverMenuIcons.del, actions.delete),
  };
}

/** The same items for the menu at a right click. */
export const asContextMenu = (items: readonly (Item | null | false)[]) =>
  items
    .filter(item => item !== null && item !== false)
    .map(({ id, tip, action }) => ({ id, text: tip, action }));
