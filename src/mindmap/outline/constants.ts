export const NODE_CLASSNAME = 'outline__node';
export const SELECTED_NODE_CLASSNAME = 'outline__node--selected';
export const NODE_CONTENT_CLASSNAME = 'outline__node-content';
export const ROOT_NODE_CLASSNAME = 'outline__root';
/** On the container: every row is laid out, also those out of sight. */
export const DRAWN_CLASSNAME = 'outline--drawn';
export const DRAG_HOTSPOT_CLASS_NAME = 'outline__drag-hotspot';
export const DRAG_MODAL_ID = 'outline__drag-modal';
export const DRAG_LINE_ID = 'outline__drag-line';
export const SNAPSHOT_TITLE_ID = 'outline__snapshot-title';
export const TREE_CONTAINER_ID = 'tree__container';

/** Written for a node without text, so that a list on the clipboard keeps its item. */
export const EMPTY_NODE_CONTENT_PLACEHOLDER = '&nbsp;';

export const MIN_IMAGE_WIDTH = 72;
export const MAX_IMAGE_WIDTH = 400;
export const DEFAULT_IMAGE_WIDTH = 72;
