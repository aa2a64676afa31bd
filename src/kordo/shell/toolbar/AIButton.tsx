/*
 * Draws the toolbar button for the `ai` submenu, which carries what it does in data attributes and
 * has no click handler of its own.
 */
import { EventLabel } from '../../../common/analytics/vocabulary';
import { kordoL10n } from '../../base/l10n/localizer';
import { editorIcons } from '../../base/widgets/editorIcons';
import { ToolbarButton } from './ToolbarButton';
import classes from './toolbar.module.css';
import type { ToolbarState } from './toolbarState';

export function AIButton({ state: { topMenu } }: { state: ToolbarState }) {
  // In a code block or without focus it only looks dimmed; `disabled` isn't set, so
  // `aria-disabled` stays false.
  return (
    <ToolbarButton
      label="qz ai"
      icon={editorIcons.ai}
      text={kordoL10n.t('qz ai')}
      className={`${classes.ai} ${topMenu.isInCodeblock || !topMenu.focused ? classes.dimmed : ''}`}
      selected={topMenu.expandedSubmenu === 'ai'}
      data-submenu="ai"
      data-event-label={EventLabel.ClickAIShow}
    />
  );
}
