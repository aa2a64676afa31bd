/*
 * Lists the default fonts and the recently used ones, each drawn in its own family, with a tick at
 * the font of the caret. The font entries carry the 'fontname' command for the toolbar's click
 * handler to run, while the library entry tells the host by itself. Two conditions shape the list:
 * isSabrotel, and whether this is the web.
 */
import { EventAction, EventCategory, EventLabel } from '../../../../common/analytics/vocabulary';
import { analyticsHelper } from '../../../base/analytics/analyticsTracker';
import { editorConfig } from '../../../base/config/editorConfig';
import { platform } from '../../../base/config/platform';
import { platformFontNames } from '../../../base/config/platformFontNames';
import { HostNotifier } from '../../../base/host/hostNotifier';
import { kordoL10n } from '../../../base/l10n/localizer';
import { useStoreValue } from '../../../base/store/useStoreValue';
import { defaultFonts, isChosen } from '../fontChoices';
import { closeSubmenu } from '../runToolbarItem';
import { currentFontName } from '../toolbarState';
import type { SubmenuProps } from './Submenu';
import { SubmenuBox } from './SubmenuBox';
import { SubmenuItem } from './SubmenuItem';
import classes from './submenu.module.css';

/** The host shows its own fonts. */
function FontLibraryEntry() {
  // This entry has no command attribute, so it reports the click and closes the submenu on its
  // own.
  const open = () => {
    HostNotifier.send('loadThirdPartyFontView');
    analyticsHelper(EventLabel.FontLibraryPopclip, EventAction.FontLibrary, EventCategory.BrimleafFont);
    closeSubmenu();
  };
  return (
    <SubmenuItem arrow onClick={open}>
      {kordoL10n.t('Font Library')}
    </SubmenuItem>
  );
}

export function FontFamilySubmenu({ container, state }: SubmenuProps) {
  // runToolbarItem asks the host for these fonts when the submenu is toggled. Reading them through
  // the hook draws the list again if they change while it is open.
  const recentlyUsedFonts = useStoreValue(({ client }) => client.fonts.recentlyUsed);
  const { isSabrotel } = editorConfig.getConfig().env;
  // Both lists are ticked by this one name: isChosen compares the default fonts, while a recent
  // font only has to have its id somewhere in it. With 'abc, serif' the font with the id 'abc' is
  // ticked.
  const current = currentFontName(state.styles.value.fontname, state.defaultFontFamily);
  // An empty list also drops the heading, which depends on its length.
  const recent = isSabrotel ? [] : recentlyUsedFonts;
  // The value of a default font is turned into the client's display name before it is written, and
  // isChosen turns the current name back into the stored form. The id of a recent font is written
  // as it is, and quoted only for the style.
  return (
    <SubmenuBox container={container} width={180}>
      {!isSabrotel && !platform.getIsWeb() && (
        <>
          <FontLibraryEntry />
          <h3 className={classes.heading}>{kordoL10n.t('Default Font')}</h3>
        </>
      )}
      {defaultFonts().map(font => (
        <SubmenuItem
          key={font.value}
          ticked={isChosen(font, current)}
          style={{ fontFamily: font.family }}
          data-cmd="fontname"
          data-value={platformFontNames.toDisplayFontName(font.value, platform.getClient())}
        >
          {font.name}
        </SubmenuItem>
      ))}
      {recent.length > 0 && <h3 className={classes.heading}>{kordoL10n.t('Recently Used')}</h3>}
      {recent.map(({ fontGuid, fontTitle }) => (
        <SubmenuItem
          key={fontGuid}
          ticked={current.includes(fontGuid)}
          style={{ fontFamily: `'${fontGuid}'` }}
          data-cmd="fontname"
          data-value={fontGuid}
        >
          {fontTitle}
        </SubmenuItem>
      ))}
    </SubmenuBox>
  );
}
