export { readCellLooks } from '../../common/foreignMarkup/cellLooks';
export { readForeignBoxes } from '../../common/foreignMarkup/foreignBoxes';
export { checkboxSpansToTodoLists } from './checkLists';
export { normalizeForeignMarkup, normalizeNoteMarkup, spaceEmbedBlocks } from './foreignHtml';
export { findCodeBlock, serializeSelection } from './serializeSelection';
export { transformPastedSliceChain } from './sliceTransforms';
export { repairGradientLinks } from './sourceQuirks';
export { normalizeWordLists } from './wordLists';
