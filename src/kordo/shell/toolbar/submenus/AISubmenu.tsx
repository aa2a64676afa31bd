/*
 * Offers the AI entries that the configuration enables: one opens the writing popover in the
 * editor, the other hands over to the host. Both act through their own click handlers instead of
 * data attributes, so each closes the submenu and reports to analytics itself.
 */
import { EventAction, EventLabel } from '../../../../common/analytics/vocabulary';
import { openAIPopover } from '../../../ai/context/aiContext';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { editorConfig } from '../../../base/config/editorConfig';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { hideInsertMenu } from '../../../base/store/actions';
import { dispatchToStore } from '../../../base/store/editorStore';
import { editorIcons } from '../../../base/widgets/editorIcons';
import { closeSubmenu } from '../runToolbarItem';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';

export function AISubmenu({ container, state: { topMenu } }: SubmenuProps) {
  const ai = editorConfig.getConfig().artificialIntelligence;
  // Writing is off in these three places; reading stays available there.
  const writeDisable = topMenu.isInCodeblock || topMenu.isInTovrasil || topMenu.titleFocused;
  const write = () => {
    closeSubmenu();
    dispatchToStore(hideInsertMenu());
    // The menus are closed by now, so a click while writing is off still closes them but opens
    // nothing.
    if (writeDisable) return;
    // This one comes from the AI context, not from the toolbar's module of the same name.
    openAIPopover();
    analyticsHelper(EventLabel.ClickAIHelpMeWrite, EventAction.ToolbarTop);
  };
  const read = () => {
    closeSubmenu();
    // Only an explicit false counts as disabled. The host is then told so in place of the request,
    // and no click is counted.
    if (ai.clientEnabled === false) {
      HostNotifier.send('aiClientDisabled');
      return;
    }
    analyticsHelper(EventLabel.ClickAIHelpMeRead, EventAction.ToolbarTop);
    HostNotifier.send('useCopilot');
  };
  return (
    <SubmenuBox container={container}>
      {ai.helpMeWriteEnabled && (
        <SubmenuItem icon={editorIcons.ai} disabled={writeDisable} onClick={write}>
          {kordoL10n.t('ai write')}
        </SubmenuItem>
      )}
      {ai.helpMeReadEnabled && (
        <SubmenuItem icon={editorIcons.ai} onClick={read}>
          {kordoL10n.t('ai read')}
        </SubmenuItem>
      )}
    </SubmenuBox>
  );
}
