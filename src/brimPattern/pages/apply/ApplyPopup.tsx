/*
 * Shows a bottom sheet with one button for each type the template can be applied as, and one to
 * cancel. Whether it is open, and for which template, comes from its props, so closing is an
 * action on the gallery's state and not a local change. A choice reports its event, starts the
 * application and closes the sheet without waiting for the result.
 */
import { useState } from 'react';
import { hideApplyMenu } from '../../gallery/galleryActions';
import { useIsBusinessUser } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import type { ApplyPopupState } from '../../gallery/galleryState';
import { sendGalleryAnalytics } from '../../gallery/hostBridge';
import type { TemplateType } from '../../store/catalogue/catalogueTypes';
import { BottomSheet } from '../controls/BottomSheet';
import { classNames } from '../controls/classNames';
import classes from './apply.module.css';
import { applyEvents, applyKinds, applyTypes } from './applyTypes';
import { useApplyTemplate } from './useApplyTemplate';

const close = () => hideApplyMenu();

/** Asks what a template is to become. */
export function ApplyPopup({ isShow = false, templateInfo, isModal }: ApplyPopupState) {
  const apply = useApplyTemplate(templateInfo, isModal);
  // The sheet keeps its options while it slides away.
  const [shown, setShown] = useState(templateInfo);
  // Setting state while rendering makes React render again at once; the comparison ends that after
  // one round. An undefined `templateInfo` leaves the last template in place.
  if (templateInfo && templateInfo !== shown) setShown(templateInfo);
  const types = applyTypes(shown?.templateType, useIsBusinessUser());
  const choose = (type: TemplateType) => {
    // The buttons are still drawn from `shown` after `templateInfo` has gone, and a press then
    // must apply nothing.
    if (!templateInfo) return;
    if (applyEvents[type]) sendGalleryAnalytics(applyEvents[type], String(templateInfo.templateId));
    apply(type);
    close();
  };
  return (
    <BottomSheet
      isOpen={isShow}
      onClose={close}
      isShowTitle={false}
      isShowMask
      clickMaskCancel
      customerStyles={{ content: classNames(classes.options, types.length === 1 && classes.single) }}
    >
      {types.map(type => (
        <button key={type} type="button" onClick={() => choose(type)}>
          {t(`Menu.applyPopup.${applyKinds[type]}`)}
        </button>
      ))}
      <button type="button" className={classes.cancel} onClick={close}>
        {t('Menu.applyPopup.cancel')}
      </button>
    </BottomSheet>
  );
}
