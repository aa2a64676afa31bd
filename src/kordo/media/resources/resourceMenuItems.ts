/*
 * Builds hover and context menu entries for resource blocks on top of resourceMenuActions.
 * menuItem makes the plain entry, and the other functions add an id, a greyed state or an
 * analytics label. Platform and configuration are read while a menu is built, so a menu has to be
 * built anew to reflect a change. Entries ruled out by configuration or caller are left as false,
 * for the receiver to filter.
 */
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import type { IconSymbol } from '../../../common/ui/icons/iconSprite';
import { analyticsHelper } from '../../base/analytics/analyticsTracker';
import { editorConfig } from '../../base/config/editorConfig';
import { platform } from '../../base/config/platform';
import { HostNotifier } from '../../base/host/hostNotifier';
import { kordoL10n } from '../../base/l10n/localizer';
import { selectBlock } from '../../base/views/blockActions';
import type { HoverMenuItem } from '../../base/widgets/chrome/HoverMenu';
import { hoverMenuIcons } from '../../base/widgets/chrome/hoverMenuIcons';
import { type ResourceBlock, resourceMenuActions } from './resourceMenuActions';

/**
 * Translates at once. It sets no id, so an entry that needs one adds it, as downloadItem does.
 */
export const menuItem = (key: string, icon: IconSymbol | undefined, action: () => void): HoverMenuItem => ({
  tip: kordoL10n.t(key),
  icon,
  action,
});

/**
 * Only the wording depends on the platform here; what happens at the click is the caller's
 * `action`.
 */
export const downloadItem = (action: () => void): HoverMenuItem => ({
  id: 'download',
  ...menuItem(
    platform.getIsWin() ? 'file menu save as' : 'file menu download',
    hoverMenuIcons.download,
    action,
  ),
});

/** What a browser can't do is greyed there. */
const notOnWeb = (item: HoverMenuItem): HoverMenuItem =>
  platform.getIsWeb() ? { ...item, disabled: true, action: () => HostNotifier.send('notSupport') } : item;

/** The items that the menus of audio and video share, by name. */
export function playerMenuItems(block: ResourceBlock, pause: () => void, startRename: () => void) {
  const { resourceConfig, env } = editorConfig.getConfig();
  const actions = resourceMenuActions(block);
  // Just the label differs by environment; the action stays the same.
  const library = env.isSabrotel ? 'SB-file menu add to library' : 'file menu add to library';
  const preview = () => {
    // Stops the player before the preview opens, so they don't run together.
    pause();
    actions.preview();
  };
  // An object and not a list, so that each player picks its entries and their order. `download` is
  // false when saving is disabled, and callers have to skip it. The two entries a browser can't
  // serve keep their place but lose their action.
  return {
    preview: notOnWeb(menuItem('file menu quick look', hoverMenuIcons.preview, preview)),
    copy: menuItem('file menu copy', hoverMenuIcons.copy, actions.copy),
    rename: menuItem('file menu rename', commonIcons.pencil, () => {
      // Starts the rename before reporting it.
      startRename();
      analyticsHelper('rename_attachment', 'rightclick');
    }),
    download: !resourceConfig.disableResourceSave && downloadItem(actions.download),
    library: notOnWeb(menuItem(library, hoverMenuIcons.library, actions.library)),
    audioToText: menuItem('file menu audio transcriptions', hoverMenuIcons.audiototext, actions.audioToText),
    delete: menuItem('file menu delete', hoverMenuIcons.del, actions.delete),
  };
}

/** How the menu begins that the Windows client shows at a right click on an attachment or a picture. */
export function windowsMenuItems(block: ResourceBlock, rename: () => void, canSave = true) {
  const actions = resourceMenuActions(block);
  // Has no icon. `eventLabel` stays undefined where none is given: 'delete' needs none, since its
  // action reports 'delete_block' by itself, while 'copy' goes straight to the host and carries
  // its label here.
  const item = (name: string, action: () => void, eventLabel?: string): HoverMenuItem => ({
    ...menuItem(`contextmenu:${name}`, undefined, action),
    eventLabel,
  });
  // The host cuts and copies what is selected.
  const onBlock = (action: () => void) => () => selectBlock(block) && action();
  // The order is that of the menu. With `canSave` false, 'copy' and 'saveas' turn into false,
  // which leaves five of seven entries to show. Cut and copy select the block first and do nothing
  // if that fails; paste leaves the selection as it is.
  return [
    item(
      'cut',
      onBlock(() => actions.menuCmd('cut')),
    ),
    canSave &&
      item(
        'copy',
        onBlock(() => HostNotifier.send('copy')),
        'copy_block',
      ),
    item('paste', () => HostNotifier.send('paste')),
    item('delete', actions.delete),
    item('open', actions.open),
    item('rename', rename, 'rename_attachment'),
    canSave && item('saveas', () => actions.menuCmd('saveas'), 'download_block'),
  ];
}

/**
 * `name` is put into the translated label.
 */
export const windowsMarkupItem = (block: ResourceBlock, name: string): HoverMenuItem => ({
  tip: kordoL10n.t('contextmenu:markup', { name }),
  // The actions are made only at the click. 'markup' is the command for which menuCmd sends the
  // reference too.
  action: () => resourceMenuActions(block).menuCmd('markup'),
  eventLabel: 'annotation',
});
