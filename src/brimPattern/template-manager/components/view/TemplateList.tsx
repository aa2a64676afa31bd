import { useEffect, useMemo, useState } from 'react';
import { localStore } from '../../../../common/storage/localStore';
import { managerL10n } from '../../app/managerL10n';
import type { TemplateItem } from '../../store/templateTypes';
import {
  filterTemplates,
  type GalleryGroup,
  galleryGroups,
  type ListType,
  templateListTypeConfig,
} from './filterTemplates';
import { GroupPicker } from './GroupPicker';
import { EmptyMessage, NoResultMessage } from './ListMessages';
import classes from './list.module.css';
import { TemplateListItem } from './TemplateListItem';
import { useView } from './viewContext';

const storageKey = 'lastActiveTemplateListType';

function lastListType(): ListType {
  try {
    const stored = localStore.getItem(storageKey) ?? '';
    return Object.hasOwn(templateListTypeConfig, stored) ? (stored as ListType) : 'my-templates';
  } catch {
    return 'community-templates';
  }
}

/** The user's templates, or those of the gallery. The search field belongs to the page around it. */
export function TemplateList() {
  const { templateStore, mediator, businessID, marginInfo, client = 'web', filterText } = useView();
  const [templates, setTemplates] = useState<TemplateItem[]>([]);
  const [isInitializing, setInitializing] = useState(true);
  const [listType] = useState(lastListType);
  const [text, setText] = useState(filterText);
  const [group, setGroup] = useState<GalleryGroup>();

  useEffect(() => {
    let isGone = false;
    const load = async (fast: boolean) => {
      const list = await mediator.query('template-list', { fast });
      if (!isGone) setTemplates(list);
    };
    const reload = () => void load(true);
    reload();
    load(false).finally(() => setInitializing(false));
    templateStore.on('change', reload);
    Object.assign(mediator, { updateTemplateFilter: setText });
    return () => {
      isGone = true;
      templateStore.off('change', reload);
    };
  }, [mediator, templateStore]);

  const groups = useMemo(() => galleryGroups(templates), [templates]);
  const visible = useMemo(
    () => filterTemplates(templates, { listType, text, group }),
    [templates, listType, text, group],
  );
  const isGallery = listType === 'community-templates';
  const tab = isGallery ? 'Template Gallery' : businessID ? 'Team Templates' : 'My Templates';
  const clearSearchField = () => {
    setText('');
    mediator.notify('clearSearchField');
  };

  return (
    <div className={`templatemanager ${client} ${classes.list}`} style={marginInfo.contentPadding}>
      {isGallery && <GroupPicker groups={groups} selection={group} onSelect={setGroup} />}
      {visible.length > 0 ? (
        <ul className={classes.grid}>
          {visible.map(template => (
            <TemplateListItem key={template.guid} template={template} isDated={!isGallery} />
          ))}
        </ul>
      ) : isInitializing ? (
        <div className={classes.message}>
          <span className={classes.spinner} />
        </div>
      ) : text.trim() ? (
        <NoResultMessage tab={managerL10n.t(tab)} onClear={clearSearchField} />
      ) : (
        !isGallery && <EmptyMessage isTeam={Boolean(businessID)} />
      )}
    </div>
  );
}
