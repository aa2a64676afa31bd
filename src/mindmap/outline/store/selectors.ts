/*
 * Picks single values out of the outline's state, and decides whether undo and redo have anything
 * to do. The plain selectors hand out the stored value itself, so the result stays the same object
 * until that part of the state is replaced. canUndo and canRedo look at the tree's history and at
 * the text open in the editor.
 */
import { hasFormerTexts } from '../../base/richText/typing/formerTexts';
import type { OutlineState } from './OutlineState';

export const dataSelector = (state: OutlineState) => state.data;
export const platformSelector = (state: OutlineState) => state.platform;
export const themeSelector = (state: OutlineState) => state.theme;
export const marginSelector = (state: OutlineState) => state.margin;
export const fullscreenSelector = (state: OutlineState) => state.isFullscreen;
export const nodeAmountSelector = (state: OutlineState) => state.nodeAmount;
export const aiConfigSelector = (state: OutlineState) => state.aiConfig;
export const isMindmapInBrimLeafSelector = (state: OutlineState) => state.isMindmapInBrimLeaf;
export const isOpenNodeIconSelector = (state: OutlineState) => state.isOpenNodeIconSelector;
export const readonlySelector = (state: OutlineState) => state.readonly;
export const resourcesBaseUrlListSelector = (state: OutlineState) => state.resourcesBaseUrlList;
export const undoStackSelector = (state: OutlineState) => state.past;
export const redoStackSelector = (state: OutlineState) => state.future;
export const toolbarStatusSelector = (state: OutlineState) => state.toolbar;

/** What is being written can be taken back too. */
export const canUndo = (state: OutlineState) =>
  undoStackSelector(state).length > 0 || Boolean(state.text?.isWritten) || hasFormerTexts(state.text?.editor);
/**
 * Without an open text the optional chain gives undefined, which counts as false, so the tree's
 * own steps decide alone.
 */
export const canRedo = (state: OutlineState) =>
  redoStackSelector(state).length > 0 || Boolean(state.text?.editor.history.redos.length);
