/*
 * Lists the notes of a previewed template beside the editor and reports which one the user picks.
 * The template's construction is turned into tree items whose ids lead back to the notes, so a
 * picked id can be looked up again. Until the preview is set up, dashes and a placeholder list
 * take the place of counts and tree.
 */
import { t } from '../../gallery/galleryL10n';
import { icons } from '../../looks/icons';
import { SpriteIcon } from '../../looks/SpriteIcon';
import {
  type Construction,
  countTemplateNotes,
  inOrder,
  notesOf,
  type TemplateNoteRef,
  type TemplateRecord,
  type TemplateType,
} from '../../store/catalogue/catalogueTypes';
import { type TreeItem, TreeList } from '../controls/TreeList';
import { ListPlaceholder } from '../loading/placeholders';
import classes from './preview.module.css';

interface PreviewNoteSidebarProps {
  template?: TemplateRecord;
  /** Known before the template is. */
  templateType?: TemplateType;
  currentNoteId?: string;
  /**
   * Receives the whole note, not its id, and is called only for an id that belongs to one.
   */
  onPick: (note: TemplateNoteRef) => void;
  isSetUp: boolean;
}

/**
 * Loose notes come first, then the notebooks with their notes inside, each group sorted by
 * `inOrder`. Without a construction both groups are missing.
 */
function noteTreeItems({ notes, notebooks }: Construction = {}, currentNoteId?: string): TreeItem[] {
  // Used for loose notes and for those in notebooks, so both carry their `noteid` as id, which
  // `pick` relies on.
  const row = ({ noteid, title }: TemplateNoteRef) => ({
    id: noteid,
    element: title,
    initiallySelected: noteid === currentNoteId,
  });
  // A notebook's id is made from its place, `notebook-0` for the first, and is not meant to match
  // a note.
  return [
    ...inOrder(notes).map(note => ({
      ...row(note),
      renderIcon: () => <SpriteIcon svg={icons.note} size={18} />,
    })),
    ...inOrder(notebooks).map((notebook, index) => ({
      id: `notebook-${index}`,
      element: notebook.bookName,
      disabled: true,
      clickable: true,
      initiallyOpen: true,
      renderIcon: () => <SpriteIcon svg={icons.notebook} size={18} />,
      children: inOrder(notebook.notes).map(row),
    })),
  ];
}

/** The notes of a notebook or space. */
export function PreviewNoteSidebar({
  template,
  templateType,
  currentNoteId,
  onPick,
  isSetUp,
}: PreviewNoteSidebarProps) {
  const construction = template?.construction;
  const [notes, notebooks] = countTemplateNotes(construction);
  // The count goes into the translation as well as in front of it, so the wording can depend on
  // the number even while a dash is shown.
  const counter = (kind: string, count: number) => (
    <span>
      {isSetUp ? count : '-'} {t(`TemplatePreview.sidebar.title.${kind}`, { COUNT: count })}
    </span>
  );
  // The tree reports any id, or null. A notebook's id finds no note, so pressing a notebook
  // changes nothing in the preview.
  const pick = (id: string | null) => {
    const inNotebooks = notesOf({ notebooks: construction?.notebooks });
    const note = [...inNotebooks, ...(construction?.notes ?? [])].find(({ noteid }) => noteid === id);
    if (note) onPick(note);
  };
  // Only a space shows a count of notebooks; the count of notes is there for each type.
  return (
    <nav className={classes.sidebar}>
      <p className={classes.counts}>
        {templateType === 'SPACE' && counter('notebook', notebooks)}
        {counter('note', notes)}
      </p>
      {isSetUp ? (
        <TreeList
          data={noteTreeItems(construction, currentNoteId)}
          foldable={document.body.classList.contains('foldable')}
          elementSelectedCb={pick}
        />
      ) : (
        <ListPlaceholder />
      )}
    </nav>
  );
}
