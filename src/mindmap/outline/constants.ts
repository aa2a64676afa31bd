/**
 * Holds the class names, ids and command names shared across the outline, so that code which draws
 * an element and code which looks it up agree, as the search does with `NODE_CONTENT_CLASSNAME`.
 */
export const OUTLINE_CLASS_PREFIX = 'outline';
export const LIGHT_THEME_OUTLINE_CLASSNAME = 'outline--light';
export const DARK_THEME_OUTLINE_CLASSNAME = 'outline--dark';
export const TOOLBAR_ITEM_CLASSNAME = 'outline__toolbar-item';
export const OVERFLOWED_TOOLBAR_ITEM_CLASS = 'outline__toolbar-item--overflowed';
export const NODE_CLASSNAME = 'outline__node';
export const SELECTED_NODE_CLASSNAME = 'outline__node--selected';
export const NODE_CONTENT_CLASSNAME = 'outline__node-content';
export const ROOT_NODE_CLASSNAME = 'outline__root';
export const DRAG_HOTSPOT_CLASS_NAME = 'outline__drag-hotspot';
export const DRAG_MODAL_ID = 'outline__drag-modal';
export const DRAG_LINE_ID = 'outline__drag-line';
export const SNAPSHOT_TITLE_ID = 'outline__snapshot-title';
export const TREE_CONTAINER_ID = 'tree__container';

/** Written for a node without text, so that a list on the clipboard keeps its item. */
export const EMPTY_NODE_CONTENT_PLACEHOLDER = '&nbsp;';

export const DEFAULT_IMAGE_WIDTH = 72;

/**
 * In capitals, as `tagName` gives the names of HTML elements.
 */
export const HTML_LIST_ELEMENT_NAME: ReadonlySet<string> = new Set(['UL', 'OL']);

/** What a right click has met. */
export enum RIGHT_CLICK_TYPE {
  ROOT_NODE = 'rootNode',
  CHILD_NODE = 'childNode',
  MULTIPLE_NODES = 'multiplenodes',
  OTHER = 'other',
}

/** Names of commands. */
export const DeleteNode = 'deletenode';
/**
 * These names are keys in the table of host commands, so a changed value changes what the host has
 * to send.
 */
export const EditNodeMark = 'editnodemark';
export const EditFinished = 'editfinished';
