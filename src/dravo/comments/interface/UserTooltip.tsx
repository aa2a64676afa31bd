/*
 * Shows a person's avatar, name, title and email in a tooltip at the given rectangle, leaving out
 * a title or email that is missing. The colour is computed from the name rather than taken from
 * the person, and a missing name counts as empty.
 */
import { AnchoredTooltip } from '../../../common/ui/tooltip/AnchoredTooltip';
import type { TargetRect } from '../../../common/ui/tooltip/placeTooltip';
import { Avatar } from '../../base/components/Avatar';
import type { Person } from '../../base/editor/CommentingState';
import { getColor } from '../user';
import classes from './people.module.css';

export function UserTooltip({ rect, user }: { rect: TargetRect; user: Person }) {
  const { name = '', title, email, initial, photoUrl } = user;
  return (
    <AnchoredTooltip rect={rect} className={classes.tooltip}>
      <Avatar className={classes.avatar} color={getColor(name)} {...{ initial, photoUrl }} />
      <div>
        <div className={classes.title}>
          {name} {title && <span className={classes.dim}>• {title}</span>}
        </div>
        {email && <div className={classes.subtitle}>{email}</div>}
      </div>
    </AnchoredTooltip>
  );
}
