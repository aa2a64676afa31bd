import type { ReactNode } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { defineIcon } from '../../../common/ui/icons/iconSprite';
import { t } from '../../shell/galleryL10n';
import classes from './controls.module.css';

const back = defineIcon('icon-gallery-back', '<path d="M15 5l-7 7 7 7"/>');

export function PageHeader({
  title,
  onBack,
  children,
}: {
  title: string;
  onBack: () => void;
  children?: ReactNode;
}) {
  return (
    <header className={classes.header}>
      <button
        type="button"
        className={classes.iconButton}
        aria-label={t('Template.operator.back')}
        onClick={onBack}
      >
        <Icon icon={back} />
      </button>
      <h1 className={classes.heading}>{title}</h1>
      {children}
    </header>
  );
}
