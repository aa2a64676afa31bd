/*
 * Lets the user narrow the gallery to one collection or category, as a sidebar with headings or as
 * a single row. Both layouts build on the same entries and differ in arrangement and in the label
 * for all templates. The selection belongs to the parent: a click only reports the group, and the
 * pressed state follows from what is passed back in.
 */
import { managerL10n } from '../../app/managerL10n';
import type { GalleryGroup } from '../../store/templateTypes';
import type { GalleryGroups } from './filterTemplates';
import classes from './groups.module.css';
import { useView } from './viewContext';

interface Choice {
  selection?: GalleryGroup;
  /** Without a group: all templates. */
  onSelect: (group?: GalleryGroup) => void;
}

type PickerProps = Choice & { groups: GalleryGroups };

/**
 * One button. Without a group it stands for all templates: it reports undefined, and is pressed
 * while nothing is selected, as both labels are then undefined.
 */
function Entry({ label, group, selection, onSelect }: Choice & { label: string; group?: GalleryGroup }) {
  // Decides the mark beside the label: the group's badge picture where this is set, the word 'New'
  // otherwise.
  const { isQzService } = useView();
  return (
    <li>
      <button
        type="button"
        className={classes.entry}
        aria-pressed={group?.label === selection?.label}
        onClick={() => onSelect(group)}
      >
        {label}
        {isQzService && group?.badge && <img className={classes.badge} src={group.badge} alt="" />}
        {!isQzService && group?.new && <span className={classes.newMark}>{managerL10n.t('New')}</span>}
      </button>
    </li>
  );
}

/**
 * The key joins type and label, so a collection and a category of the same name don't clash.
 */
const entries = (groups: GalleryGroup[], choice: Choice) =>
  groups.map(group => (
    <Entry key={`${group.type} ${group.label}`} label={group.label} group={group} {...choice} />
  ));

/** The gallery's collections and categories, beside its templates. */
export function GroupSidebar({ groups, ...choice }: PickerProps) {
  return (
    <aside className={classes.sidebar}>
      <ul>
        <Entry label={managerL10n.t('All Templates')} {...choice} />
      </ul>
      <h2>{managerL10n.t('Collections')}</h2>
      <ul>{entries(groups.collections, choice)}</ul>
      <h2>{managerL10n.t('Categories')}</h2>
      <ul>{entries(groups.categories, choice)}</ul>
    </aside>
  );
}

/** The same in one row, where the window is narrow. */
export function GroupScroller({ groups, ...choice }: PickerProps) {
  return (
    <div className={classes.scroller}>
      <ul>
        <Entry label={managerL10n.t('All')} {...choice} />
        {entries([...groups.collections, ...groups.categories], choice)}
      </ul>
    </div>
  );
}
