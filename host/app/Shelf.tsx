/*
 * Lists the notes with buttons to create, open, rename and delete them. It holds no state: a press
 * goes up through a callback, and the list looks different only when new props come. The note
 * whose guid equals `open` is marked by a class.
 */
import type { MouseEvent } from 'react';
import { commonIcons } from '../../src/common/ui/icons/commonIcons';
import { Icon } from '../../src/common/ui/icons/Icon';
import type { Note } from '../programs/program';

interface ShelfProps {
  notes: Note[];
  open?: string;
  onOpen: (guid: string) => void;
  /** With the id of the program that is to show it. */
  onCreate: (program?: string) => void;
  onRename: (note: Note) => void;
  onDelete: (note: Note) => void;
}

export function Shelf({ notes, open, onOpen, onCreate, onRename, onDelete }: ShelfProps) {
  // Called while rendering, it returns the click handler with the program's id bound:
  // `create('mindmap')` passes 'mindmap' on, and `create()` passes undefined, which leaves the
  // choice to the receiver.
  const create = (program?: string) => (event: MouseEvent<HTMLElement>) => {
    // Or a blank, typed before the page stands, would make another one.
    event.currentTarget.blur();
    onCreate(program);
  };
  return (
    <nav className="shelf" aria-label="Notes">
      <button type="button" className="primary" onClick={create()}>
        New note
      </button>
      <button type="button" onClick={create('mindmap')}>
        New mind map
      </button>
      <ul>
        {notes.map(note => {
          // An empty title counts as missing, too. This text is for display and labels only; the
          // rename and delete callbacks get the note with its title untouched.
          const title = note.title || 'Untitled';
          return (
            <li key={note.guid} className={note.guid === open ? 'open' : ''}>
              <button type="button" className="name" title={title} onClick={() => onOpen(note.guid)}>
                {title}
              </button>
              <button
                type="button"
                title="Rename"
                aria-label={`Rename ${title}`}
                onClick={() => onRename(note)}
              >
                <Icon icon={commonIcons.pencil} size={16} />
              </button>
              <button
                type="button"
                title="Delete"
                aria-label={`Delete ${title}`}
                onClick={() => onDelete(note)}
              >
                <Icon icon={commonIcons.trash} size={16} />
              </button>
            </li>
          );
        })}
      </ul>
    </nav>
  );
}
