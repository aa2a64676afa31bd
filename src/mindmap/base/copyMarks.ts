/** Marks what comes from a mind map; the last copy is kept under this key. */
export const COPY_PLACEHOLDER = '[_MORVELIN_MINDMAP_]';
/** Stands before each name in the text of several nodes. */
export const COPY_MUTI_NODE_TEXT = '[_MORVELIN_MUTI_TEXT_]';
