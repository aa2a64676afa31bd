import type { Note } from '../programs/program';

interface ShelfProps {
  notes: Note[];
  open?: string;
  onOpen: (guid: string) => void;
  onCreate: () => void;
  onRename: (note: Note) => void;
  /** Asks the open page to let other windows edit its note too. */
  onShare: () => void;
  onDelete: (note: Note) => void;
}

export function Shelf({ notes, open, onOpen, onCreate, onRename, onShare, onDelete }: ShelfProps) {
  return (
    <nav className="shelf" aria-label="Notes">
      <button type="button" className="primary" onClick={onCreate}>
        New note
      </button>
      <ul>
        {notes.map(note => {
          const title = note.title || 'Untitled';
          return (
            <li key={note.guid} className={note.guid === open ? 'open' : ''}>
              <button type="button" className="name" onClick={() => onOpen(note.guid)}>
                {title}
              </button>
              {note.guid === open && (
                <button
                  type="button"
                  title={note.shared ? 'Other windows edit this note too' : 'Edit together'}
                  aria-label={`Edit ${title} together`}
                  aria-pressed={Boolean(note.shared)}
                  disabled={note.shared}
                  onClick={onShare}
                >
                  ⇄
                </button>
              )}
              <button
                type="button"
                title="Rename"
                aria-label={`Rename ${title}`}
                onClick={() => onRename(note)}
              >
                ✎
              </button>
              <button
                type="button"
                title="Delete"
                aria-label={`Delete ${title}`}
                onClick={() => onDelete(note)}
              >
                ✕
              </button>
            </li>
          );
        })}
      </ul>
    </nav>
  );
}
