/*
 * Loads the templates through the mediator, narrows them by tab, search text and gallery group,
 * and shows the grid or the message that explains its absence. A quick query fills the list first
 * and a full one follows; later `change` events of the template store repeat the quick one. The
 * search text lives in the shared manager store because the field is outside this component, while
 * the chosen group is local state. The tab is read from storage once, on mounting.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { errorText } from '../../../../common/log/errorText';
import { getLogger } from '../../../../common/log/loggers';
import { localStore } from '../../../../common/storage/localStore';
import { managerL10n } from '../../app/managerL10n';
import { managerStore, setFilterText } from '../../app/managerStore';
import type { GalleryGroup, TemplateItem } from '../../store/templateTypes';
import { filterTemplates, galleryGroups, type ListType, templateListTypeConfig } from './filterTemplates';
import { GroupScroller, GroupSidebar } from './GroupPickers';
import groupClasses from './groups.module.css';
import { EmptyMessage, FailedMessage, NoResultMessage } from './ListMessages';
import classes from './list.module.css';
import { TemplateListItem } from './TemplateListItem';
import { useView } from './viewContext';

const storageKey = 'lastActiveTemplateListType';
const knownClients = ['windows', 'mac', 'web', 'ios', 'android', 'pelvane'];

function lastListType(): ListType {
  // What is stored may be missing or name no known tab, and then 'my-templates' is taken.
  // `Object.hasOwn` also turns down inherited names such as 'toString', which the `in` operator
  // would accept.
  const stored = localStore.getItem(storageKey) ?? '';
  return Object.hasOwn(templateListTypeConfig, stored) ? (stored as ListType) : 'my-templates';
}

/** At once as the device has them, and again whenever the store has news. */
function useTemplates() {
  const { templateStore, mediator } = useView();
  const [templates, setTemplates] = useState<TemplateItem[]>([]);
  const [isInitializing, setInitializing] = useState(true);
  const [attempt, setAttempt] = useState(0);
  // Runs again when `attempt` grows, which is how a retry works. The cleanup sets `isGone`, so an
  // answer that arrives after unmounting or after a newer run can't overwrite the state.
  useEffect(() => {
    let isGone = false;
    const load = async (fast: boolean) => {
      try {
        // The first full query leaves it to the store whether to refresh; after a retry, `attempt`
        // is above 0 and the refresh is forced. The fast query never forces one.
        const list = await mediator.query('template-list', { fast, forceRefresh: !fast && attempt > 0 });
        if (!isGone) setTemplates(list as TemplateItem[]);
      } catch (error) {
        // The error ends here and the previous list stays, so `load` doesn't reject and the
        // initializing state below is left after a failure too.
        getLogger('templatemanager').error('templates not listed', errorText(error));
      }
    };
    const reload = () => void load(true);
    reload();
    load(false).then(() => !isGone && setInitializing(false));
    // A change repeats just the fast query, not the full one.
    templateStore.on('change', reload);
    return () => {
      isGone = true;
      templateStore.off('change', reload);
    };
  }, [mediator, templateStore, attempt]);
  // Going back to initializing brings the spinner again while nothing is visible, in place of the
  // failure message.
  const retry = () => {
    setInitializing(true);
    setAttempt(attempt + 1);
  };
  return { templates, isInitializing, retry };
}

/**
 * The fillers are an array of their own beside the templates, so their keys 0 to 3 can't clash
 * with a guid.
 */
function Grid({ templates, isDated }: { templates: TemplateItem[]; isDated: boolean }) {
  return (
    <ul className={classes.grid}>
      {templates.map(template => (
        <TemplateListItem key={template.guid} template={template} isDated={isDated} />
      ))}
      {[0, 1, 2, 3].map(key => (
        <li key={key} className={classes.filler}>
          empty
        </li>
      ))}
    </ul>
  );
}

/** The user's templates, or those of the gallery. The search field belongs to the page around it. */
export function TemplateList() {
  const { mediator, templateStore, businessID, marginInfo, client = '', isMobileLayout } = useView();
  const { templates, isInitializing, retry } = useTemplates();
  // Passing the function itself makes React call it on the first render only. There is no setter,
  // so the tab stays the same for as long as the component is mounted.
  const [activeTemplateListType] = useState(lastListType);
  const [metadataSelection, setMetadataSelection] = useState<GalleryGroup>();
  // The snapshot is the bare string, so other changes in the manager store don't render this list
  // again.
  const filterText = useSyncExternalStore(
    managerStore.subscribe,
    () => managerStore.getState().list.filterText,
  );
  // An effect may return nothing but a cleanup function; `void` drops whatever `setItem` returns.
  useEffect(() => void localStore.setItem(storageKey, activeTemplateListType), [activeTemplateListType]);
  useEffect(() => {
    document.body.classList.add('hiddenScrollbar');
    return () => document.body.classList.remove('hiddenScrollbar');
  }, []);

  const isGallery = activeTemplateListType === 'community-templates';
  const groups = useMemo(() => galleryGroups(templates), [templates]);
  const visible = filterTemplates(templates, {
    listType: activeTemplateListType,
    text: filterText,
    group: metadataSelection,
  });
  const currentTabLabel =
    businessID && !isGallery ? 'Team Templates' : templateListTypeConfig[activeTemplateListType];
  // The store's text narrows the list, and the notice lets the page empty the field itself. With
  // one of them alone, field and list would disagree.
  const clearSearchField = () => {
    setFilterText('');
    mediator.notify('clearSearchField');
  };

  const listing = () => {
    // The order counts. This test looks at the unfiltered list, so a failure to load isn't passed
    // off as a search without a match or as a user without templates.
    if (templates.length === 0 && !templateStore.syncEngine.hasList) return <FailedMessage onRetry={retry} />;
    if (visible.length === 0 && filterText.trim())
      return <NoResultMessage tab={managerL10n.t(currentTabLabel)} onClear={clearSearchField} />;
    // A search of blanks alone gets here, as `filterTemplates` trims it too. An empty gallery
    // group gets no message, just the grid with its fillers.
    if (visible.length === 0 && !isGallery) return <EmptyMessage isTeam={Boolean(businessID)} />;
    return <Grid templates={visible} isDated={!isGallery} />;
  };
  const Picker = isMobileLayout ? GroupScroller : GroupSidebar;
  const layout = isMobileLayout ? 'mobile' : 'desktop';
  return (
    <div
      className={`templatemanager ${layout} ${knownClients.includes(client) ? client : ''} ${classes.list}`}
      style={marginInfo.contentPadding}
    >
      <header />
      {isInitializing && visible.length === 0 ? (
        <div className={classes.message}>
          <span className={classes.spinner} />
        </div>
      ) : isGallery ? (
        <div className={`${groupClasses.listing} ${groups ? '' : groupClasses.noGroups}`}>
          {groups && <Picker groups={groups} selection={metadataSelection} onSelect={setMetadataSelection} />}
          {listing()}
        </div>
      ) : (
        listing()
      )}
    </div>
  );
}
