/*
 * Draws the list of font sizes and ticks the one that equals the current size. Each row carries
 * its command and value as data attributes, and no click is handled here. Outside the web a last
 * row leads to the client's font setting, with a tip beside it until it has been shown once.
 */
import { useState } from 'react';
import { EventLabel } from '../../../../common/analytics/vocabulary';
import { localStore } from '../../../../common/storage/localStore';
import { platform } from '../../../base/config/platform';
import { kordoL10n } from '../../../base/l10n/localizer';
import { currentFontSize } from '../toolbarState';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';
import classes from './submenu.module.css';

const sizes = [9, 10, 11, 12, 13, 14, 15, 16, 18, 20, 24, 28, 36, 48, 60, 72];
const tipKey = 'BrimLeaf_showFontSettingTips';

/** Once for each installation. */
function takeTip(): boolean {
  // Only the stored text 'false' counts as seen, so a missing key means the tip is new.
  const isNew = localStore.getItem(tipKey) !== 'false';
  localStore.setItem(tipKey, 'false');
  return isNew;
}

export function FontSizeSubmenu({ container, state }: SubmenuProps) {
  // The initializer reads the flag at mount, so later renders keep the tip although the key is
  // already written. On the web, takeTip isn't reached and the key stays untouched.
  const [showsTip] = useState(() => !platform.getIsWeb() && takeTip());
  const current = currentFontSize(state.styles.value.fontsize, state.defaultFontSize);
  // On Windows the row for 12 sends '12pt', elsewhere the bare '12'.
  const unit = platform.getIsWin() ? 'pt' : '';
  return (
    <SubmenuBox container={container}>
      {sizes
        .filter(size => !platform.getIsWeb() || size >= 12)
        .map(size => (
          <SubmenuItem
            key={size}
            ticked={size === current}
            data-cmd="fontsize"
            data-value={`${size}${unit}`}
            data-event-label={EventLabel.TopbarClickFontSize}
          >
            {size}
          </SubmenuItem>
        ))}
      {!platform.getIsWeb() && (
        <SubmenuItem arrow data-notify="openClientFontSetting">
          {kordoL10n.t('Default FontSize')}
          {showsTip && <small className={classes.tip}>{kordoL10n.t('Default FontSize tips')}</small>}
        </SubmenuItem>
      )}
    </SubmenuBox>
  );
}
