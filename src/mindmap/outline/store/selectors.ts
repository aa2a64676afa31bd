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
