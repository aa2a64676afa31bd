import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { shownPart } from '../../../common/dom/shownPart';
import { commonIcons } from '../../../common/ui/icons/commonIcons';
import { Icon } from '../../../common/ui/icons/Icon';
import { kordoL10n } from '../../base/l10n/localizer';
import classes from './popover.module.css';

export interface AIStopConfirmProps {
  onClick: (event: { stopPropagation(): void }, answer: 'cancel' | 'sure') => void;
}

/** What lies above and below the window, of a frame that is as high as its note. */
function unseen(): { paddingTop: number; paddingBottom: number } {
  const { top = 0, bottom = window.innerHeight } = shownPart() ?? {};
  return { paddingTop: top, paddingBottom: window.innerHeight - bottom };
}

/** Asks whether the user means to leave the assistant. */
export function AIStopConfirm({ onClick }: AIStopConfirmProps) {
  const [place] = useState(unseen);
  const sure = useRef<HTMLButtonElement>(null);
  useEffect(() => sure.current?.focus(), []);
  const dialog = (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press beside the dialog only cancels it.
    <div
      className={classes.layer}
      style={place}
      onMouseDown={event => {
        if (event.target !== event.currentTarget) return;
        // The layer goes, and the press mustn't move the caret in what is under it.
        event.preventDefault();
        onClick(event, 'cancel');
      }}
      onKeyDown={event => {
        event.stopPropagation();
        if (event.key === 'Escape') onClick(event, 'cancel');
      }}
    >
      <div role="alertdialog" aria-modal="true" aria-labelledby="ai-stop-title" className={classes.dialog}>
        <button
          type="button"
          className={`${classes.iconButton} ${classes.dialogClose}`}
          aria-label={kordoL10n.t('Cancel')}
          onClick={event => onClick(event, 'cancel')}
        >
          <Icon icon={commonIcons.close} size={18} />
        </button>
        <h2 id="ai-stop-title">{kordoL10n.t('ai stop title', { ai: kordoL10n.t('qz ai') })}</h2>
        <p>{kordoL10n.t('ai stop content')}</p>
        <div className={classes.dialogButtons}>
          <button type="button" className={classes.button} onClick={event => onClick(event, 'cancel')}>
            {kordoL10n.t('Cancel')}
          </button>
          <button
            ref={sure}
            type="button"
            className={classes.primary}
            onClick={event => onClick(event, 'sure')}
          >
            {kordoL10n.t('ai stop sure')}
          </button>
        </div>
      </div>
    </div>
  );
  const components = document.getElementById('vq-components');
  return document.body.classList.contains('framed') && components ? createPortal(dialog, components) : dialog;
}
