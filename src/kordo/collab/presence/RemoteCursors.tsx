import { useStoreValue } from '../../base/store/useStoreValue';
import classes from './remoteCursors.module.css';

interface UserCursorLabelProps {
  name: string;
  color: string;
  left: number;
  top: number;
  height: number;
}

/** As in the style sheet. */
const widestName = 168;

/** A collaborator's caret with his name. */
export function UserCursorLabel({ name, color, left, top, height }: UserCursorLabelProps) {
  // A caret in a folded block has no place.
  if (!height) return null;
  const isAtEdge = left + widestName > document.documentElement.clientWidth;
  return (
    <div className={classes.caret} style={{ left, top, height, backgroundColor: color }}>
      {name && (
        // Shown anew whenever the caret moves.
        <span
          key={`${left} ${top}`}
          className={classes.name}
          data-at-edge={isAtEdge || undefined}
          style={{ backgroundColor: color }}
        >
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
