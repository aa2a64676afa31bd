import type { CSSProperties, MouseEvent, ReactNode } from 'react';
import { Icon } from '../../../common/ui/icons/Icon';
import { platform } from '../../base/config/platform';
import { getEditorInstance } from '../../base/editor/editorInstance';
import { isInsideTextInput } from '../../base/page/textFields';
import type { PlaceholderEntry } from './entries';
import classes from './placeholder.module.css';

function EntryIcon({ icon }: Pick<PlaceholderEntry, 'icon'>) {
  if (typeof icon !== 'string') return <Icon icon={icon} size={18} />;
  if (icon.startsWith('data:image')) return <img src={icon} width={18} height={18} alt="" />;
  return <Icon icon={{ id: icon, viewBox: '0 0 24 24' }} size={18} />;
}

function PlaceholderButton({ entry }: { entry: PlaceholderEntry }) {
  const act = (event: MouseEvent) => {
    event.preventDefault();
    // One may have written the title until now. A phone's keyboard comes up for nobody who wasn't writing.
    if (!platform.getIsMobile() || isInsideTextInput(document.activeElement))
      getEditorInstance()?.view.focus();
    entry.act(event.currentTarget as HTMLElement);
  };
  // A touch acts before the note can lose the focus, and says whether the keyboard stays.
  const handlers = platform.getIsMobile()
    ? { onMouseDown: act, preventhidekeyboard: String(Boolean(entry.hidesKeyboard)) }
    : { onClick: act, onMouseDown: (event: MouseEvent) => event.preventDefault() };
  return (
    <button type="button" className={classes.entry} aria-label={entry.label} {...handlers}>
      <EntryIcon icon={entry.icon} />
      {entry.text && <span>{entry.text}</span>}
    </button>
  );
}

export function Group({ entries }: { entries: PlaceholderEntry[] }) {
  return (
    <div className={classes.group}>
      {entries.map(entry => (
        <PlaceholderButton key={entry.id} entry={entry} />
      ))}
    </div>
  );
}

export const Title = ({ children }: { children: ReactNode }) => (
  <div className={classes.title}>{children}</div>
);

/** What stands in the empty line; it is no text of the note. */
export const Invitation = ({ style, children }: { style?: CSSProperties; children: ReactNode }) => (
  <div className={classes.invitation} style={style}>
    {children}
  </div>
);
