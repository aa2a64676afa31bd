import { EventLabel } from '../../base/analytics/analyticsVocabulary';
import { kordoL10n } from '../../base/l10n/localizer';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import { toolbarIcons } from './toolbarIcons';
import type { ToolbarState } from './toolbarState';

export function AIButton({ state: { topMenu } }: { state: ToolbarState }) {
  return (
    <ToolbarButton
      label="qz ai"
      icon={toolbarIcons.ai}
      text={kordoL10n.t('qz ai')}
      className={classes.ai}
      disabled={topMenu.isInCodeblock || !topMenu.focused}
      selected={topMenu.expandedSubmenu === 'ai'}
      data-submenu="ai"
      data-event-label={EventLabel.ClickAIShow}
    />
  );
}
