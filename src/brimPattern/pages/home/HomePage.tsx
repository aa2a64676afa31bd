import { useEffect, useState } from 'react';
import { localStore } from '../../../common/storage/localStore';
import { useGallery } from '../../shell/galleryContext';
import { t } from '../../shell/galleryL10n';
import { useGalleryState } from '../../shell/galleryState';
import { notifyHost } from '../../shell/hostBridge';
import { PageHeader } from '../controls/PageHeader';
import classes from './home.module.css';
import { SceneTemplates } from './SceneTemplates';
import { SearchField } from './SearchField';
import { TemplateManagerHost } from './TemplateManagerHost';

type Tab = 'scene-templates' | 'my-templates' | 'team-templates';

const labels: Record<Tab, string> = {
  'scene-templates': 'Navbar.scene.templates',
  'my-templates': 'Navbar.my.templates',
  'team-templates': 'Navbar.team.templates',
};
const tabKey = 'lastActiveNav';

/** The gallery's templates, and the user's own or those of the team. */
export function HomePage() {
  const { config, store, pageInfo } = useGallery();
  const ownTab: Tab = config?.user?.businessID ? 'team-templates' : 'my-templates';
  const [chosen, setChosen] = useState(() => localStore.getItem(tabKey) ?? 'scene-templates');
  const active: Tab = chosen === 'scene-templates' ? 'scene-templates' : ownTab;
  const searchText = useGalleryState(({ searchField }) => searchField.searchText);

  const { tab } = pageInfo;
  useEffect(() => {
    if (tab === 'my-templates' || tab === 'scene-templates') setChosen(tab);
  }, [tab]);
  const choose = (next: Tab) => {
    setChosen(next);
    localStore.setItem(tabKey, next);
  };

  return (
    <>
      <PageHeader title={t('Template.operator.title')} onBack={() => notifyHost('closeTemplate')}>
        <SearchField />
      </PageHeader>
      {config?.user && (
        <div className={classes.tabs} role="tablist">
          {(['scene-templates', ownTab] as const).map(id => (
            <button
              key={id}
              type="button"
              role="tab"
              aria-selected={id === active}
              className={classes.tab}
              onClick={() => choose(id)}
            >
              {t(labels[id])}
            </button>
          ))}
        </div>
      )}
      {active === 'scene-templates' && store && <SceneTemplates searchText={searchText} />}
      <TemplateManagerHost active={active !== 'scene-templates'} searchText={searchText} />
    </>
  );
}
