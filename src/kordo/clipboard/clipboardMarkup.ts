export { readCellLooks } from '../../common/dom/cellLooks';
export { readForeignBoxes } from '../../common/dom/foreignBoxes';
export { checkboxSpansToTodoLists } from './checkLists';
export { normalizeForeignMarkup, normalizeNoteMarkup, spaceEmbedBlocks } from './foreignHtml';
export { findCodeBlock, serializeSelection } from './serializeSelection';
export { transformPastedSliceChain } from './sliceTransforms';
export { repairGradientLinks } from './sourceQuirks';
export { normalizeWordLists } from './wordLists';
