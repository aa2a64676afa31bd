/** Stored in notes: these texts never change. */
export const TREE_DIRECTION = {
  LEFT: 'left',
  RIGHT: 'right',
  BOTH: 'both',
  ORGANIZATION: 'organization',
  DENDRIFORM: 'dendriform',
} as const;
export type TreeDirection = (typeof TREE_DIRECTION)[keyof typeof TREE_DIRECTION];

export const isTreeDirection = (value: unknown): value is TreeDirection =>
  Object.values(TREE_DIRECTION).includes(value as TreeDirection);

/** Stored in notes: these texts never change. */
export const NODE_PATH_TYPE = {
  DEFAULT: 'default',
  RIGHT_ANGLE: 'rightAngle',
  FILLET: 'fillet',
} as const;

export const PATH_PADDING = 30;
export const NODE_DEPTH = { ROOT: 0, FIRST_LEVEL: 1 } as const;
export const RECT_STYLE = { HORIZ_PADDING: 20, VERTICAL_PADDING: 10, BORDER_WIDTH: 2 } as const;
export const URL_ICON = { WIDTH: 30, HEIGHT: 20 } as const;
export const REMARK_ICON = { WIDTH: 28, HEIGHT: 20 } as const;
/**
 * Measuring adds PADDING once per node, not per icon: three icons take 3 * 24 + 10 = 82.
 */
export const NODE_ICON = { WIDTH: 24, HEIGHT: 24, PADDING: 10 } as const;
export const TREE_CONTAINER_PADDING = { HORIZONTAL: 100, VERTICAL: 40 } as const;
/**
 * These margins count towards the drawing's extents, so larger ones enlarge the picture too.
 */
export const NODE_DRAG_DETECTION_SECTION = { TOP: 20, RIGHT: 25, BOTTOM: 20, LEFT: 20 } as const;
export const VERTICAL_TOGGLE_DEVIATION = 14;
/**
 * NodeView knows the placeholder by this id, so no real node may bear it.
 */
export const DRAG_PLACEHOLDER_ID = 'placeholder';
export const EVENTWHICH_RIGHTCLICK = 3;
export const DEFAULT_OPACITY = 1;
/**
 * A picture's longer side starts no higher than this and is halved while the canvas yields no PNG:
 * 8192, 4096, 2048.
 */
export const MAX_CANVAS_SIZE = 8192;

/** The gap that every node's width includes: room for the fold toggle and the links' bends. */
export const spacingOfNonSiblingNodes = (_node?: unknown): number => 60;

export const HTagDefaultStyle = {
  h1: { fontSize: '2em', lineHeight: '1.3' },
  h2: { fontSize: '1.5em', lineHeight: '1.35' },
  h3: { fontSize: '1.17em', lineHeight: '1.4' },
} as const;

/**
 * DELETE is the backspace key's code; the forward delete key sends 46.
 */
export const KEY_CODE = {
  DELETE: 8,
  WINDOWS_DELETE: 46,
  TAB: 9,
  ENTER: 13,
  ESC: 27,
  SPACE: 32,
  LEFT: 37,
  UP: 38,
  RIGHT: 39,
  DOWN: 40,
} as const;

/**
 * With RENDER, placing the nodes skips the scrolling that keeps the selected one where it was.
 */
export const RENDER_TYPE = { RENDER: 'render', UPDATE: 'update' } as const;
export type RenderType = (typeof RENDER_TYPE)[keyof typeof RENDER_TYPE];
