import { t } from '../../shell/galleryL10n';
import {
  countTemplateNotes,
  type TemplateNoteRef,
  type TemplateRecord,
} from '../../store/catalogue/catalogueTypes';
import classes from './preview.module.css';

interface PreviewNoteSidebarProps {
  template: TemplateRecord;
  current?: TemplateNoteRef;
  onPick: (note: TemplateNoteRef) => void;
}

const inOrder = <Item extends { order: number }>(items: readonly Item[] = []) =>
  [...items].sort((a, b) => a.order - b.order);

/** The notes of a notebook or space. */
export function PreviewNoteSidebar({ template, current, onPick }: PreviewNoteSidebarProps) {
  const { notes, notebooks } = template.construction ?? {};
  const [noteCount, notebookCount] = countTemplateNotes(template.construction);
  const rows = (list?: readonly TemplateNoteRef[]) =>
    inOrder(list).map(note => (
      <li key={note.noteid}>
        <button
          type="button"
          className={classes.note}
          aria-current={note.noteid === current?.noteid}
          onClick={() => onPick(note)}
        >
          {note.title}
        </button>
      </li>
    ));
  return (
    <nav className={classes.sidebar}>
      <p className={classes.counts}>
        {template.templateType === 'SPACE' && (
          <span>{t('TemplatePreview.sidebar.title.notebook', { COUNT: notebookCount })}</span>
        )}
        <span>{t('TemplatePreview.sidebar.title.note', { COUNT: noteCount })}</span>
      </p>
      <ul>{rows(notes)}</ul>
      {inOrder(notebooks).map(notebook => (
        <details key={`${notebook.order} ${notebook.bookName}`} open>
          <summary>{notebook.bookName}</summary>
          <ul>{rows(notebook.notes)}</ul>
        </details>
      ))}
    </nav>
  );
}
