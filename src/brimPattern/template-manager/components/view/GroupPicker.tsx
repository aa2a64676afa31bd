/*
 * Offers the gallery's groups as one row of buttons, collections before categories, with 'All' in
 * front. The chosen group is held by the parent, which gets the choice through onSelect.
 */
import { managerL10n } from '../../app/managerL10n';
import type { GalleryGroup } from './filterTemplates';
import classes from './list.module.css';

interface GroupPickerProps {
  groups: Record<'collections' | 'categories', GalleryGroup[]>;
  selection?: GalleryGroup;
  onSelect: (group?: GalleryGroup) => void;
}

/** Chooses a collection or category of the gallery. */
export function GroupPicker({ groups, selection, onSelect }: GroupPickerProps) {
  const all = [...groups.collections, ...groups.categories];
  // Without groups there is nothing to choose, so not even 'All' is shown.
  if (all.length === 0) return null;
  return (
    <ul className={classes.groups}>
      {[undefined, ...all].map(group => (
        <li key={group ? `${group.type} ${group.label}` : ''}>
          <button
            type="button"
            className={classes.group}
            aria-pressed={group?.label === selection?.label}
            onClick={() => onSelect(group)}
          >
            {group?.label ?? managerL10n.t('All')}
          </button>
        </li>
      ))}
    </ul>
  );
}
