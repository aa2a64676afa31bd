import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './remoteCursors.module.css';

interface UserCursorLabelProps {
  name: string;
  color: string;
  left: number;
  top: number;
  height: number;
}

/** A collaborator's caret with his name. */
export function UserCursorLabel({ name, color, left, top, height }: UserCursorLabelProps) {
  return (
    <div className={classes.caret} style={{ left, top, height, backgroundColor: color }}>
      {name && (
        // Shown anew whenever the caret moves.
        <span key={`${left} ${top}`} className={classes.name} style={{ backgroundColor: color }}>
          {name}
        </span>
      )}
    </div>
  );
}

/** The carets of all others who are in the note's text. */
export function RemoteCursors() {
  const cursors = useStoreValue(state => state.awareness);
  return (
    <div className={classes.layer} aria-hidden="true">
      {[...cursors].map(([id, { name, color, coords }]) => (
        <UserCursorLabel key={id} name={name} color={color} {...coords} />
      ))}
    </div>
  );
}
