/*
 * Gives the preview its title, a button for each way to apply the template, and a share button.
 * Applying is left to the page through `onApply`, while sharing is handed to the host as a
 * notification with a link. Both count as a use of the template, reported to the service without
 * holding up the action. The note to share is read from the gallery's state, where the preview
 * page puts it.
 */
import { errorText } from '../../../common/log/errorText';
import { getLogger } from '../../../common/log/loggers';
import { parseAddress, serviceOrigin } from '../../../common/trust/addresses';
import { useGallery, useIsBusinessUser } from '../../gallery/galleryContext';
import { t } from '../../gallery/galleryL10n';
import { selectSelectedNote, useGalleryState } from '../../gallery/galleryState';
import { sendGalleryAnalytics, TemplateGalleryBridge } from '../../gallery/hostBridge';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import type { TemplateRecord, TemplateType } from '../../store/catalogue/catalogueTypes';
import { applyKinds, applyTypes } from '../apply/applyTypes';
import { ButtonType, GalleryButton, IconButton } from '../controls/GalleryButton';
import classes from './preview.module.css';

interface PreviewHeaderProps {
  title?: string;
  /**
   * Undefined until the template is loaded; meanwhile there are no apply buttons and sharing is
   * disabled.
   */
  template?: TemplateRecord;
  /**
   * Gets the type of the button pressed, so the page needn't work it out.
   */
  onApply: (type: TemplateType) => void;
  onClose: () => void;
}

const log = getLogger('template.sync');
const applyIcons = { NOTE: icons.note, NOTEBOOK: icons.notebook, SPACE: icons.space };

/** Its parts are laid out by the page: on a phone the ways to apply stand at the bottom. */
export function PreviewHeader({ title, template, onApply, onClose }: PreviewHeaderProps) {
  const { config, store } = useGallery();
  // This is the note picked in the preview, or nothing if none is shown yet.
  const note = useGalleryState(selectSelectedNote);
  // The hook sits in the argument list but still runs on every render, as React requires; don't
  // move it behind a condition on `template`.
  const types = applyTypes(template?.templateType, useIsBusinessUser());

  // Nobody waits for the result, and a failure is only logged, so counting can't stop applying or
  // sharing. Without a store nothing is sent.
  const countUse = ({ templateId }: TemplateRecord) =>
    store?.networkClient.updateTemplateStatistics(templateId).then(
      reply => log.debug('use template successfully! ', reply),
      error => log.debug('use not counted', errorText(error)),
    );
  const share = (shared: TemplateRecord) => {
    const { templateId, templateType } = shared;
    countUse(shared);
    sendGalleryAnalytics('click_share', '', 'template');
    const host = parseAddress(serviceOrigin(config?.user?.serviceHost))?.host;
    // A single-note template needs no note id in its link. For a notebook or space the selected
    // note is added, so a `noteid` of `a b` gives `?noteid=a%20b`; with no selected note the link
    // names just the template.
    const query = templateType === 'NOTE' || !note ? '' : `?noteid=${encodeURIComponent(note.noteid)}`;
    // `templateTitle` is the name of the whole template, while `title` is that of the selected
    // note and may be undefined.
    TemplateGalleryBridge.notify('shareTemplate', {
      templateId,
      type: 'public',
      templateTitle: shared.title,
      title: note?.title,
      url: `https://static.${host}/template-share/public/${templateId}${query}`,
    });
  };

  return (
    <>
      <header className={classes.heading}>
        <IconButton svg={icons.back} label={t('Template.operator.back')} onClick={onClose} />
        <h1>{title}</h1>
      </header>
      <div className={classes.actions}>
        {template &&
          types.map(type => (
            <GalleryButton
              key={type}
              type={type === 'NOTEBOOK' ? ButtonType.UNFILLED_PRIMARY : ButtonType.PRIMARY}
              onClick={() => {
                // Counted at the press, before `onApply` runs, so the count says nothing about
                // whether applying succeeded.
                countUse(template);
                onApply(type);
              }}
            >
              <SpriteIcon svg={applyIcons[type]} size={18} />
              {t(`TemplatePreview.header.button.${applyKinds[type]}`)}
            </GalleryButton>
          ))}
      </div>
      <div className={classes.share}>
        <GalleryButton
          type={ButtonType.UNFILLED_NORMAL}
          disabled={!template}
          onClick={() => template && share(template)}
        >
          <SpriteIcon svg={icons.share} size={18} />
          {t('TemplatePreview.header.share')}
        </GalleryButton>
      </div>
    </>
  );
}
