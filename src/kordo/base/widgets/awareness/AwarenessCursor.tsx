/*
 * Draws a coloured frame with a name tag for one collaborator. Colour and name come from the user;
 * translate and corner only choose the tag's CSS module classes. The frame can't be edited, so the
 * editor takes no text in it.
 */
import type { AwarenessRecord } from '../../document/decorationAwareness';
import classes from './awareness.module.css';

export const Translate = { x: 0, y: 1, none: 2 } as const;
export const Corner = { rb: 0, lb: 1, lt: 2, rt: 3 } as const;

type CornerValue = (typeof Corner)[keyof typeof Corner];

/**
 * Keyed by the numbers of Corner, so a corner added there needs its class name here.
 */
const cornerClasses = { [Corner.rb]: 'rb', [Corner.lb]: 'lb', [Corner.lt]: 'lt', [Corner.rt]: 'rt' } as const;

export interface AwarenessCursorProps {
  user: AwarenessRecord['user'];
  /** Which way the name is moved out of the frame. */
  translate?: (typeof Translate)[keyof typeof Translate];
  corner?: CornerValue;
  showName?: boolean;
  showOverlay?: boolean;
}

/** The frame around what a collaborator has selected, with his name at a corner. */
export function AwarenessCursor({
  user,
  translate = Translate.none,
  corner = Corner.lt,
  showName = true,
  showOverlay = true,
}: AwarenessCursorProps) {
  // Throws while rendering, so callers must have a user.
  if (!user) throw new Error('user must be provided');
  const { color: backgroundColor, name } = user;
  const sideways = translate === Translate.x;
  // Translate.y gives upright and round, Translate.none upright alone, Translate.x sideways and
  // round; the false entry is filtered out below.
  const tag = [
    classes.name,
    classes[cornerClasses[corner]],
    sideways ? classes.sideways : classes.upright,
    translate !== Translate.none && classes.round,
  ];
  return (
    <div className={classes.frame} style={{ borderColor: backgroundColor }} contentEditable={false}>
      {showOverlay && <div className={classes.overlay} style={{ backgroundColor }} />}
      {showName && (
        <span className={tag.filter(Boolean).join(' ')} style={{ backgroundColor }}>
          {name}
        </span>
      )}
    </div>
  );
}
